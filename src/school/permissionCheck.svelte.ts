/*
 * Asks the service what a person may do and whether one action would be allowed, in the school and
 * class of the workspace. Both questions are built when they are asked, from the fields and the
 * scope of that moment, and loading stops early when no person is typed.
 */
import {
  type EffectivePermissionProfile,
  getTarnisEffectiveUserPermissions,
  type PermissionSimulationResult,
  simulateTarnisPermission,
} from '#api/learning/permissions.ts';
import { Answer } from '#base/answer.svelte.ts';
import { parseUserIdentifier } from '#school/people.ts';
import type { SchoolWorkspace } from '#school/schoolWorkspace.svelte.ts';

/** What somebody may do in the chosen school and class, and why. Asking changes nothing. */
export class PermissionCheck {
  effectiveUser = $state('');
  readonly profile = new Answer<EffectivePermissionProfile>(() =>
    getTarnisEffectiveUserPermissions({
      ...this.#workspace.scope,
      ...parseUserIdentifier(this.effectiveUser),
    }),
  );
  simulatedUser = $state('');
  action = $state('school.view');
  studentId = $state('');
  readonly simulation = new Answer<PermissionSimulationResult>(() => {
    // Left empty, it is false in the spread below and adds no student to the request.
    const student = this.studentId.trim();
    return simulateTarnisPermission({
      ...parseUserIdentifier(this.simulatedUser),
      action: this.action,
      ...this.#workspace.scope,
      ...(student && { student_user_id: student, subject_user_id: student }),
    });
  });

  readonly #workspace: SchoolWorkspace;

  constructor(workspace: SchoolWorkspace) {
    this.#workspace = workspace;
    // Selecting another school or class clears what is registered here, so no verdict stands under
    // the wrong one.
    workspace.findings.push(this.profile, this.simulation);
  }

  /** The step that the verdict is told by. */
  get headline() {
    const steps = this.simulation.value?.explanations ?? [];
    // Without a final decision the last step is told, and without steps there is none.
    return steps.find(({ key }) => key === 'final_decision') ?? steps.at(-1);
  }

  async loadProfile() {
    if (this.effectiveUser.trim()) await this.profile.reset();
  }

  async simulate() {
    if (this.simulatedUser.trim() && this.action) await this.simulation.reset();
  }
}
