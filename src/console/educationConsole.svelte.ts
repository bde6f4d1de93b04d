import { ConsoleLists } from '#console/consoleLists.svelte.ts';
import { AccountActions } from '#console/desks/accountActions.svelte.ts';
import { PeopleActions } from '#console/desks/peopleActions.svelte.ts';
import { SafetyActions } from '#console/desks/safetyActions.svelte.ts';
import { ScheduleActions } from '#console/desks/scheduleActions.svelte.ts';

/**
 * All that the school console holds: its lists, and for each desk what is typed and done there. In `desks/`
 * a desk is a component made of `DeskForm` and `DeskList`, and a class whose actions `runConsoleAction` runs.
 */
export class EducationConsoleState extends ConsoleLists {
  readonly accounts = new AccountActions(this);
  readonly safety = new SafetyActions(this);
  readonly schedule = new ScheduleActions(this);
  readonly people = new PeopleActions(this);

  /** Nothing that is about the last school stays on screen or in a form. */
  onSelectSchool = (id: string) => {
    this.selectedSchoolId = id;
    this.opsOffset = 0;
    this.opsQuery = '';
    for (const list of Object.values(this.lists)) list.clear();
    this.question = undefined;
    this.actions.clear();
    for (const desk of [this.accounts, this.safety, this.schedule, this.people]) desk.leaveSchool();
    return this.loadConsole();
  };
}
