import {
  type EffectivePermissionProfile,
  getTarnisEffectiveUserPermissions,
  type PermissionSimulationResult,
  simulateTarnisPermission,
} from '#api/learning/permissions.ts';
import { textKey } from '#base/textKey.ts';
import { Answer } from '#school/answer.svelte.ts';
import { parseUserIdentifier } from '#school/people.ts';
import type { SchoolWorkspace } from '#school/schoolWorkspace.svelte.ts';

/** What somebody may do in the chosen school and class, and why. Asking changes nothing. */
export class PermissionCheck {
  effectiveUser = $state('');
  readonly profile = new Answer<EffectivePermissionProfile>(
    textKey('Failed to load effective permissions'),
  );
  simulatedUser = $state('');
  action = $state('school.view');
  studentId = $state('');
  readonly simulation = new Answer<PermissionSimulationResult>(
    textKey('Failed to run permission simulation'),
  );

  readonly #workspace: SchoolWorkspace;

  constructor(workspace: SchoolWorkspace) {
    this.#workspace = workspace;
  }

  /** The step that the verdict is told by. */
  get headline() {
    const steps = this.simulation.value?.explanations ?? [];
    return steps.find(({ key }) => key === 'final_decision') ?? steps.at(-1);
  }

  async loadProfile() {
    if (!this.effectiveUser.trim()) return;
    const filter = { ...this.#workspace.scope, ...parseUserIdentifier(this.effectiveUser) };
    await this.profile.load(() => getTarnisEffectiveUserPermissions(filter));
  }

  async simulate() {
    const { action } = this;
    if (!this.simulatedUser.trim() || !action) return;
    const student = this.studentId.trim();
    const question = {
      ...parseUserIdentifier(this.simulatedUser),
      action,
      ...this.#workspace.scope,
      ...(student && { student_user_id: student, subject_user_id: student }),
    };
    await this.simulation.load(() => simulateTarnisPermission(question));
  }
}
