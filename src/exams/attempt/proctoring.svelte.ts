import { createExamProctorEvents } from '#api/learning/exams.ts';
import type { ServiceClock } from '#base/serviceClock.svelte.ts';
import type { ExamSitting } from '#exams/attempt/examSitting.svelte.ts';
import { proctorSeverity } from '#exams/record/rules.ts';

/** Tells the service what happens while somebody sits an exam, as long as this page lives. */
export class Proctoring {
  warningCount = $state(0);
  readonly #clock: ServiceClock;
  readonly #sentAt = new Map<string, number>();

  constructor(clock: ServiceClock) {
    this.#clock = clock;
  }

  /** Nobody waits for it: an event that can't be sent is forgotten. */
  record(sitting: ExamSitting | undefined, type: string, message: string, payload = {}) {
    if (!sitting?.isInProgress) return;
    const severity = proctorSeverity(type);
    const occurred_at = Math.floor(this.#clock.now());
    if (severity === 'warning') this.warningCount += 1;
    // One thing that happened is often told twice.
    if ((this.#sentAt.get(type) ?? 0) > occurred_at - 2) return;
    this.#sentAt.set(type, occurred_at);
    const event = { type, severity, message, payload, occurred_at };
    createExamProctorEvents(sitting.exam.id, sitting.attempt.id, [event]).catch(() => {});
  }
}
