import { isGone } from '#api/failure.ts';
import {
  getClassroom,
  type ClassroomMember,
  type ClassroomPermissions,
} from '#api/learning/classrooms.ts';
import type { Assignment, ClassroomTask } from '#api/learning/classroomTasks.ts';
import { Answer } from '#base/answer.svelte.ts';
import { latest } from '#base/latest.ts';
import { ServiceClock } from '#base/serviceClock.svelte.ts';
import { textKey } from '#base/textKey.ts';
import { PageActions } from '#components/common/pageActions.svelte.ts';

const OUT = textKey(
  'You are no longer in this classroom, or it was deleted. Copy what you still need from here.',
);

/** One classroom as its page shows it; every tab reads it here, and asks it to read itself again. */
export class ClassroomDesk {
  readonly id: string;
  readonly actions = new PageActions();
  /** All that the service tells of it. */
  readonly answer = new Answer(() => this.#read());
  readonly clock = new ServiceClock();
  /** Grows with each reading: tabs with lists of their own read them again. */
  workspaceRevision = $state(0);
  /** A task that another tab wants to see. */
  focusTask = $state.raw<ClassroomTask>();
  /** The classroom was deleted, or the person has been taken out of it, while its page was open. */
  isOut = $state(false);

  readonly #readAgain = latest(() => this.#read());

  readonly workspace = $derived(this.answer.value);
  readonly classroom = $derived(this.workspace?.classroom);
  readonly members: ClassroomMember[] = $derived(this.workspace?.members ?? []);
  readonly students = $derived(this.members.filter(({ role }) => role === 'student'));
  readonly tasks: ClassroomTask[] = $derived(this.workspace?.tasks ?? []);
  readonly assignments: Assignment[] = $derived(this.workspace?.assignments ?? []);
  readonly dashboard = $derived(this.workspace?.dashboard ?? {});
  readonly may: ClassroomPermissions = $derived(this.workspace?.permissions ?? {});
  readonly canManage = $derived(this.workspace?.can_manage === true);

  constructor(id: string) {
    this.id = id;
    this.actions.onGone = this.renew;
  }

  async #read() {
    const workspace = await getClassroom(this.id);
    this.clock.set(workspace.server_time);
    return workspace;
  }

  /** What others have changed meanwhile. Whoever is out of the whole classroom keeps what they have typed before them. */
  renew = async () => {
    const revision = this.workspaceRevision;
    const workspace = await this.#readAgain().catch((failure) => {
      this.isOut = isGone(failure);
      if (this.isOut) this.actions.fail(OUT);
    });
    // After what was done here meanwhile, it is read again anyway.
    if (!workspace || this.answer.loading || revision !== this.workspaceRevision) return;
    this.isOut = false;
    this.answer.value = workspace;
    this.workspaceRevision += 1;
  };

  refresh = async () => {
    if (await this.answer.load()) this.workspaceRevision += 1;
  };

  async load() {
    this.actions.clear();
    await this.refresh();
  }

  /**
   * What a tab does: one thing of a name at a time, a failure is told in the line above, and the workspace
   * is read again after a success. Answers whether it succeeded.
   */
  async runTabAction(
    name: string,
    action: () => Promise<unknown>,
    fallback: string,
    { reload = true } = {},
  ): Promise<boolean> {
    return this.actions.run(
      name,
      async () => {
        await action();
        if (reload) await this.refresh();
      },
      fallback,
    );
  }
}
