/*
 * Stores the exams, the attempts at them and the proctor events from two JSON files. Attempts are
 * tied to people already stored, so those must be seeded first.
 */
import type { Platform } from '../platform.ts';
import type { Exam, ExamAttempt, ExamMark, ProctorEvent } from '../records.ts';
import { world } from './world.ts';

type PaperRecord = Omit<Exam, 'owner' | 'created_at'> & { created_by: string };
interface AttemptsWorld {
  attempts: (Omit<ExamAttempt, 'marks' | 'is_trial' | 'submitted_at'> & {
    user_name: string;
    submitted_at?: number;
    result?: { items: ExamMark[] };
  })[];
  proctor_events: ProctorEvent[];
}

/** The exams of the demo class, with the papers that were handed in. */
export function seedExams({ exams, examAttempts, people, proctorEvents }: Platform) {
  for (const { created_by: owner, ...exam } of world<{ exams: PaperRecord[] }>('exams').exams) {
    // The data has no creation time, so the last update stands for both.
    exams.put({ ...exam, owner, created_at: exam.updated_at });
  }
  const { attempts, proctor_events } = world<AttemptsWorld>('attempts');
  // Looks for the id first, then the name. When neither is found the given id stays, so no attempt
  // is dropped.
  const idOf = (id: string, name: string) => people.get(id)?.id ?? people.find({ name })?.id ?? id;
  for (const { user_name, result, submitted_at = null, ...attempt } of attempts) {
    examAttempts.put({
      ...attempt,
      user_id: idOf(attempt.user_id, user_name),
      is_trial: false,
      marks: result?.items ?? [],
      submitted_at,
    });
  }
  for (const event of proctor_events) {
    // The name is taken off so that it isn't stored with the event.
    const { user_name: _name, ...fields } = event as ProctorEvent & { user_name?: string };
    proctorEvents.put(fields);
  }
}
