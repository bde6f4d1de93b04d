/*
 * Holds what is typed for weekly time rules and single-day exceptions, and turns it into calls to
 * the service. One form serves both new and changed rules: `editingTimeRuleId` decides which call
 * `createTimeRule` makes. Hours are checked before the service is asked, and each call goes
 * through the console's `runConsoleAction`. Deleting first puts a question on the console, and the
 * call is made only when that question is run.
 */
import {
  createTarnisEducationTimeException,
  createTarnisEducationTimeRule,
  deleteTarnisEducationTimeException,
  deleteTarnisEducationTimeRule,
  updateTarnisEducationTimeRule,
  type EducationTimeException,
  type EducationTimeRule,
} from '#api/education.ts';
import { changesIn } from '#base/records.ts';
import { textKey } from '#base/textKey.ts';
import type { ConsoleLists } from '#console/consoleLists.svelte.ts';
import { filled, toggleListValue } from '#console/deskFields.ts';
import {
  buildWeeklySchedule,
  validateTimeRuleSchedule,
  type TimeRuleRange,
} from '#console/weeklyHours.ts';

/** Sets when students may chat with AI: week by week, and on single days. */
export class ScheduleActions {
  /**
   * An empty `class_id` means the rule is for the whole school.
   */
  timeRuleForm = $state({ name: '', class_id: '' });
  /**
   * Raw state is noticed only when the array is replaced, so days are never pushed into it.
   */
  timeRuleSelectedDays = $state.raw([1, 2, 3, 4, 5]);
  timeRuleRanges = $state<TimeRuleRange[]>([{ id: 1, start: '08:00', end: '21:00' }]);
  timeRuleScheduleError = $state('');
  /** The rule that the form changes; empty while it makes a new one. */
  editingTimeRuleId = $state('');
  /**
   * What `#typed` gave when editing began; an update sends only what differs from it.
   */
  #unedited = {};
  timeExceptionForm = $state({ exception_date: '', class_id: '', type: 'closed', reason: '' });
  /**
   * Starts at 2 because the first range already has id 1. The ids serve the form alone and are not
   * sent.
   */
  #nextRangeId = 2;
  readonly #console: ConsoleLists;

  constructor(owner: ConsoleLists) {
    this.#console = owner;
  }

  leaveSchool() {
    // The days and hours stay; class ids belong to one school and must go.
    this.stopEditing();
    this.timeRuleForm.class_id = this.timeExceptionForm.class_id = '';
  }

  toggleTimeRuleDay = (day: number) => {
    // The default sort compares as text, which is right here because weekdays are single digits
    // from 1 to 7.
    this.timeRuleSelectedDays = toggleListValue(this.timeRuleSelectedDays, day).toSorted();
    if (this.timeRuleSelectedDays.length) this.timeRuleScheduleError = '';
  };
  addTimeRuleRange = () => {
    this.timeRuleRanges.push({ id: this.#nextRangeId++, start: '', end: '' });
    this.timeRuleScheduleError = '';
  };
  removeTimeRuleRange = (id: number) => {
    // The last range cannot be removed, so the form keeps a row to type in.
    if (this.timeRuleRanges.length === 1) return;
    this.timeRuleRanges = this.timeRuleRanges.filter((range) => range.id !== id);
    this.timeRuleScheduleError = '';
  };

  createTimeRule = async () => {
    const [days, ranges] = [this.timeRuleSelectedDays, this.timeRuleRanges];
    this.timeRuleScheduleError = validateTimeRuleSchedule(days, ranges);
    // The message of an earlier action goes, so that it does not stand beside the new fault.
    if (this.timeRuleScheduleError) return this.#console.actions.clear();

    // Read before the call, so that typing during the save does not change what is sent.
    const { class_id } = this.timeRuleForm;
    const rule = this.#typed();
    const editing = this.editingTimeRuleId;
    await this.#console.runConsoleAction(async () => {
      if (editing) await updateTarnisEducationTimeRule(editing, changesIn(rule, this.#unedited));
      else
        await createTarnisEducationTimeRule({
          school_id: this.#console.selectedSchoolId,
          ...filled({ class_id }),
          type: 'weekly',
          ...rule,
        });
      // Reached only when the service agreed; after a failure the form keeps its text.
      this.stopEditing();
    }, textKey('Education time rule created'));
  };

  #typed = () => ({
    name: this.timeRuleForm.name.trim(),
    schedule: buildWeeklySchedule(this.timeRuleSelectedDays, this.timeRuleRanges),
  });

  /** Whoever changes the name of a rule alone leaves its hours as they are by now. */
  startEditTimeRule = ({ id, name, schedule }: EducationTimeRule) => {
    const { weekly } = schedule;
    this.editingTimeRuleId = id;
    // The class that is chosen there is that of the next new rule.
    this.timeRuleForm.name = name;
    // The fields must be filled before `#typed` takes its snapshot below, or unchanged hours would
    // count as changes.
    this.timeRuleSelectedDays = weekly[0].days;
    this.timeRuleRanges = weekly[0].time_ranges.map((range) => ({
      ...range,
      id: this.#nextRangeId++,
    }));
    this.#unedited = this.#typed();
    this.timeRuleScheduleError = '';
  };
  stopEditing = () => {
    this.editingTimeRuleId = '';
    this.timeRuleForm.name = '';
  };

  deleteTimeRule = ({ id, name }: EducationTimeRule) =>
    this.#askToDelete('删除后该时间规则立即失效。确认删除？', name, async () => {
      await deleteTarnisEducationTimeRule(id);
      // Otherwise the next save would update a rule that is gone.
      if (this.editingTimeRuleId === id) this.stopEditing();
    });

  createTimeException = () =>
    this.#console.runConsoleAction(async () => {
      await createTarnisEducationTimeException({
        school_id: this.#console.selectedSchoolId,
        ...(filled(this.timeExceptionForm) as Partial<EducationTimeException>),
      });
      // Class and type stay, ready for another date.
      Object.assign(this.timeExceptionForm, { exception_date: '', reason: '' });
    }, textKey('Education time exception created'));
  deleteTimeException = ({ id, exception_date }: EducationTimeException) =>
    this.#askToDelete('删除后该例外日期恢复常规时段。确认删除？', exception_date, () =>
      deleteTarnisEducationTimeException(id),
    );

  #askToDelete(message: string, about: string, remove: () => Promise<unknown>) {
    this.#console.question = {
      title: textKey('Delete'),
      message,
      confirmLabel: textKey('Delete'),
      variant: 'danger',
      about,
      run: () => this.#console.runConsoleAction(remove, textKey('Education time rule deleted')),
    };
  }
}
