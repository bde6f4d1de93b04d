/** One answer on its way, from the question being sent to the last word. */
export interface AnswerRun {
  /** Empty for a task that was running when the chat was opened and whose answer can't be told. */
  answerId: string;
  /** The filters that were switched on for the question. */
  filterIds: string[];
  /** What stood there already, where an answer goes on. */
  begun?: string;
  /** This is the model that names a new chat. */
  leads?: boolean;
  /** The service's task that writes it. */
  taskId?: string;
  /** Another window has asked, and looks after the answer. */
  elsewhere?: boolean;
  /** Ends a stream that this page reads itself. */
  abort?: () => void;
  /** Set once it is over: complete or failed, stopped by the person, given up after a long silence. */
  end?: 'done' | 'stopped' | 'stalled';
}

/** The answers on their way in one chat. Each ends by itself; none takes another one along. */
export class AnswerRuns {
  #runs = $state.raw<AnswerRun[]>([]);
  readonly any: boolean = $derived(this.#runs.length > 0);
  readonly taskIds: string[] = $derived(this.#runs.flatMap(({ taskId }) => taskId ?? []));
  #stopped = new Set<string>();
  /** Tasks that are over for this page, though the service may still list them. */
  readonly endedTasks = new Set<string>();

  get all(): readonly AnswerRun[] {
    return this.#runs;
  }

  of(answerId: string): AnswerRun | undefined {
    return this.#runs.find((run) => run.answerId === answerId);
  }

  /** The person has ended this answer; what still arrives for it comes too late. */
  wasStopped(answerId: string): boolean {
    return this.#stopped.has(answerId);
  }

  /** The service has stopped, too: what arrives from now on is new. */
  forgetStop(answerId: string) {
    this.#stopped.delete(answerId);
  }

  start(answerId: string, filterIds: string[]): AnswerRun {
    const run: AnswerRun = { answerId, filterIds };
    this.#stopped.delete(answerId);
    this.#runs = [...this.#runs, run];
    return run;
  }

  setTask(run: AnswerRun, taskId: string) {
    run.taskId = taskId;
    if (run.end) this.endedTasks.add(taskId);
    this.#runs = [...this.#runs];
  }

  end(run: AnswerRun, end: NonNullable<AnswerRun['end']>) {
    run.end = end;
    if (run.taskId) this.endedTasks.add(run.taskId);
    if (end === 'stopped') this.#stopped.add(run.answerId);
    run.abort?.();
    this.#runs = this.#runs.filter((other) => other !== run);
  }
}
