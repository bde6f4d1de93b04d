import type { ExamAnswers, ExamAttempt, WrittenAnswers } from '#api/learning/exams.ts';
import { storeOf } from '#app/personalStore.ts';
import { asRecord, parseJson } from '#base/records.ts';

/** An answer, and when it was written, in seconds of the service's time. */
export interface WrittenAnswer {
  text: string;
  at: number;
}
export type Written = Record<string, WrittenAnswer>;

export const PREFIX = 'exam-answers-';

/** What this device has written of an attempt and the service doesn't have yet. Nobody else finds it. */
export class UnsentAnswers {
  readonly #store: ReturnType<typeof storeOf>;
  readonly #name: string;

  constructor(personId: string | undefined, examId: string, attemptId: string) {
    this.#store = storeOf(personId);
    this.#name = `${PREFIX}${examId}/${attemptId}`;
  }

  read(): Written {
    return asRecord(parseJson(this.#store.read(this.#name) ?? '', null)) as Written;
  }

  /** Two tabs of one browser may write in one attempt. */
  keep(questionId: string, answer: WrittenAnswer) {
    this.#write({ ...this.read(), [questionId]: answer });
  }

  /** The service has these now, apart from what was changed meanwhile. */
  forget(sent: Written) {
    this.#write(without(this.read(), sent));
  }

  clear() {
    this.#store.remove(this.#name);
  }

  #write(answers: Written) {
    if (Object.keys(answers).length) this.#store.write(this.#name, JSON.stringify(answers));
    else this.clear();
  }
}

/** Words that a paper no longer took: those the service has kept, and those still on this device. */
export function lateAnswers(
  personId: string | undefined,
  examId: string,
  { id, answers = {}, late_answers = {} }: ExamAttempt,
): ExamAnswers {
  const unsent = asSent(new UnsentAnswers(personId, examId, id).read()).answers;
  const late = Object.entries({ ...late_answers, ...unsent });
  return Object.fromEntries(late.filter(([question, text]) => text && text !== answers[question]));
}

export const without = (answers: Written, sent: Written): Written =>
  Object.fromEntries(
    Object.entries(answers).filter(([id, { text, at }]) => {
      const same = sent[id];
      return same?.text !== text || same.at < at;
    }),
  );

export const asSent = (answers: Written): WrittenAnswers => ({
  answers: Object.fromEntries(Object.entries(answers).map(([id, { text }]) => [id, text])),
  written_at: Object.fromEntries(Object.entries(answers).map(([id, { at }]) => [id, at])),
});
