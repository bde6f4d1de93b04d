/*
 * Runs the whole console state against a mocked service. Before each test a new console is loaded
 * with two schools, `a` and `b`, of one class each, and it starts at `a`. The tests fill the forms
 * of the desks, run their actions and then look at what the service was asked, or at the message,
 * question or form that is left. Actions that need a confirmation only set `desk.question`, so a
 * test has to call its `run` before anything is sent.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import * as education from '#api/education.ts';
import { Failure } from '#api/failure.ts';
import { nextEducationDesk } from '#console/desks.ts';
import { EducationConsoleState } from '#console/educationConsole.svelte.ts';

// The service is asked, and agrees; what it is asked is what counts here.
vi.mock('#api/education.ts', async (original) => {
  // The real module is read only for the names of its exports. Each becomes a function that
  // answers with an empty object, so a new call is mocked without being listed here.
  const calls = Object.keys(await original<object>());
  return Object.fromEntries(calls.map((name) => [name, vi.fn(async () => ({}))]));
});

/**
 * Its days and class differ from what an untouched form holds, so anything carried over from it
 * would show.
 */
const rule: education.EducationTimeRule = {
  id: 'r1',
  name: 'Evenings',
  type: 'weekly',
  class_id: 'a1',
  schedule: { weekly: [{ days: [6, 7], time_ranges: [{ start: '18:00', end: '20:00' }] }] },
};

let desk: EducationConsoleState;
beforeEach(async () => {
  // Forgets the calls of the test before, because many tests read the first call or count them.
  vi.clearAllMocks();
  vi.mocked(education.getTarnisEducationOrganizationTree).mockResolvedValue({
    groups: ['a', 'b'].map((id) => ({
      school: { id, name: id },
      classes: [{ id: `${id}1`, name: 'Class 1' }],
    })),
  });
  // The profile names a class but no school, so the choice falls to the first school of the tree.
  desk = new EducationConsoleState(() => ({ profiles: [{ school_class_id: 'a1' }] }));
  await desk.loadConsole();
});

// "elsewhere" is not in the tree, so it is passed over: with `b` behind it the choice is `b`, and
// alone it gives way to `a`, the first of the tree.
test.each([
  [['elsewhere', 'b'], 'b'],
  [['elsewhere'], 'a'],
])('whoever is at %j begins with %s, where they may do something', async (schools, first) => {
  const profiles = schools.map((school_id) => ({ school_id }));
  const own = new EducationConsoleState(() => ({ profiles }));
  await own.loadConsole();
  expect(own.selectedSchoolId).toBe(first);
});

// The class is chosen on the accounts desk, and neither the rule nor the import may pick it up.
// The rule must lack the key altogether, while the import is checked for an undefined class.
test('what is set for the whole school names no class, whatever class was chosen elsewhere', async () => {
  desk.accounts.accountForm.school_class_id = 'a1';
  desk.schedule.timeRuleForm.name = 'Everybody';
  await desk.schedule.createTimeRule();
  await desk.accounts.commitAccountImport();

  const [[made]] = vi.mocked(education.createTarnisEducationTimeRule).mock.calls;
  expect(made).toMatchObject({ school_id: 'a', name: 'Everybody' });
  expect(made).not.toHaveProperty('class_id');
  const [[list]] = vi.mocked(education.commitTarnisEducationAccountImport).mock.calls;
  expect(list).toMatchObject({ school_id: 'a', school_class_id: undefined });
});

test('of a list, every row with something to mend is named, and four others', async () => {
  // Odd rows get an error, which makes six of twelve. They come first, then the first four good
  // rows, 0, 2, 4 and 6: ten in all.
  const items = Array.from({ length: 12 }, (_, row) => ({ row, errors: row % 2 ? ['?'] : [] }));
  vi.mocked(education.previewTarnisEducationAccountImport).mockResolvedValueOnce({ items });
  await desk.accounts.previewAccountImport();
  const rows = desk.accounts.accountImportItems.map(({ row }) => row);
  expect(rows).toEqual([1, 3, 5, 7, 9, 11, 0, 2, 4, 6]);
});

test('how something went on one desk is not told on the next', async () => {
  await desk.accounts.previewAccountImport();
  expect(desk.actions.message).not.toBe('');
  desk.onSelectDesk('safety');
  expect(desk.actions.message).toBe('');
});

test('a teacher is offered what the school has handed to them, in the classes that it is for', async () => {
  // The right is handed over for class `a1` of school `a` alone.
  const handed = { school_id: 'a', class_id: 'a1', permissions: ['set_time_rule'] };
  const own = new EducationConsoleState(() => ({
    permission_snapshot: { delegations: [handed] },
  }));
  await own.loadConsole();
  // A function, because the same six answers are asked for again after the school changes. Leaving
  // the class out asks whether the right is held at all; `null` is a different question and is
  // refused here, as is the class `a2`.
  const may = () => [
    own.runsSchool,
    own.may('freeze_student'),
    own.may('set_time_rule'),
    own.may('set_time_rule', 'a1'),
    own.may('set_time_rule', 'a2'),
    own.may('set_time_rule', null),
  ];
  expect(may()).toEqual([false, false, true, true, false, false]);
  await own.onSelectSchool('b');
  expect(may()).not.toContain(true);
});

test('a rule that gets another name keeps its hours', async () => {
  desk.schedule.startEditTimeRule(rule);
  desk.schedule.timeRuleForm.name = 'Weekends';
  await desk.schedule.createTimeRule();
  // The exact argument matters: had the unchanged days 6 and 7 or their hours been sent too, this
  // would fail.
  expect(education.updateTarnisEducationTimeRule).toHaveBeenCalledWith('r1', { name: 'Weekends' });
});

// The cases are functions because `desk` does not exist yet when this table is built.
// `deleteTimeRule` only asks, so the first case also runs the question.
test.each([
  ['it is deleted', () => (desk.schedule.deleteTimeRule(rule), desk.question!.run())],
  ['the school changes', () => desk.onSelectSchool('b')],
])('the next rule is a new one after %s', async (_, happen) => {
  desk.schedule.startEditTimeRule(rule);
  await happen();
  await desk.schedule.createTimeRule();
  expect(education.updateTarnisEducationTimeRule).not.toHaveBeenCalled();
  const [[made]] = vi.mocked(education.createTarnisEducationTimeRule).mock.calls;
  // The edited rule was for `a1`, but its class never enters the form, so the new rule has none.
  expect(made).not.toHaveProperty('class_id');
});

// Times are compared as text, which works for "HH:MM": "09:30" sorts before "10:00" and is
// refused, and so is an empty end. Equal times pass, because the end need only not be earlier than
// the start.
test.each([
  ['Select at least one weekday.', [], '08:00', '09:00'],
  ['Set a valid start and end time for each range.', [1], '10:00', '09:30'],
  ['Set a valid start and end time for each range.', [1], '10:00', ''],
  ['', [1], '09:00', '09:00'],
])('"%s" for the days %j from %s to %s', async (fault, days, start, end) => {
  desk.schedule.timeRuleSelectedDays = days;
  desk.schedule.timeRuleRanges = [{ id: 1, start, end }];
  await desk.schedule.createTimeRule();
  expect(desk.schedule.timeRuleScheduleError).toBe(fault);
  expect(education.createTarnisEducationTimeRule).toHaveBeenCalledTimes(fault ? 0 : 1);
});

test('what was asked about one student does not reach the next', async () => {
  desk.people.selectProfile({ user: { id: 'first', name: 'Li' } });
  desk.people.askToFreeze();
  // Another student is chosen while the question is still open. It must go on to freeze the one it
  // named, not the one now selected.
  desk.people.selectProfile({ user_id: 'second' });
  expect(desk.question).toMatchObject({ about: 'Li' });
  await desk.question!.run();
  expect(vi.mocked(education.freezeTarnisEducationAiChat).mock.calls[0][0]).toBe('first');
});

test('what is changed about a student counts, though another was still being saved', async () => {
  const { people } = desk;
  people.selectProfile({ user_id: 'first', student_no: '1' });
  people.profileEditForm.student_no = '2';
  // Not awaited, so the second student is selected while the first is still being saved. Both go
  // from number 1 to 2: if the finished save set the second form's starting point to 2, the real
  // change would look like none.
  const saving = people.saveProfileEdit();
  people.selectProfile({ user_id: 'second', student_no: '1' });
  await saving;
  people.profileEditForm.student_no = '2';
  await people.saveProfileEdit();
  expect(education.upsertTarnisEducationProfile).toHaveBeenLastCalledWith(
    expect.objectContaining({ user_id: 'second', student_no: '2' }),
  );
});

test('who was graduated by mistake is in their class again once that is taken back', async () => {
  const { people } = desk;
  people.selectProfile({ user_id: 'li', school_class_id: 'a1' });
  people.askToGraduate();
  await desk.question!.run();
  expect(people.profileEditForm.school_class_id).toBe('');
  // Perhaps they are looked up again in the list.
  people.selectProfile({ user_id: 'li' });
  // The profile just selected carries no class, so `a1` can only come from what was remembered at
  // graduation.
  people.askToUnfreeze();
  await desk.question!.run();
  expect(education.upsertTarnisEducationProfile).toHaveBeenCalledWith({
    user_id: 'li',
    school_id: 'a',
    school_class_id: 'a1',
  });
  expect(people.profileEditForm.school_class_id).toBe('a1');
});

test('another desk or school begins with the first page', async () => {
  desk.nextOpsPage();
  desk.onSelectDesk('safety');
  // Looked at without waiting: the request goes out during `onSelectDesk` itself.
  expect(education.listTarnisEducationAlerts).toHaveBeenLastCalledWith(
    expect.objectContaining({ offset: 0 }),
  );
  desk.onSelectDesk('org');
  // Forgets earlier reads, so that going from `org` to `accounts` is seen to read the profiles
  // just once.
  vi.mocked(education.listTarnisEducationProfiles).mockClear();
  desk.onSelectDesk('accounts');
  expect(education.listTarnisEducationProfiles).toHaveBeenCalledOnce();
  desk.nextOpsPage();
  await desk.onSelectSchool('b');
  expect(education.listTarnisEducationProfiles).toHaveBeenLastCalledWith(
    expect.objectContaining({ school_id: 'b', offset: 0 }),
  );
});

// The keys go round in a ring, from `people` on to `accounts` and back again. `org` lies outside
// that ring but still leads into it, and a key that is not for moving gives `undefined`.
test.each([
  ['people', 'ArrowRight', 'accounts'],
  ['accounts', 'ArrowUp', 'people'],
  ['safety', 'End', 'people'],
  // Nobody is shut in.
  ['org', 'ArrowRight', 'accounts'],
  ['safety', 'a', undefined],
] as const)('from %s %s leads to %s', (from, key, to) => {
  expect(nextEducationDesk(from, key)).toBe(to);
});

test('what a colleague has deleted leaves the lists of whoever tries to change it', async () => {
  // Only the next update fails, with the status for something that no longer exists.
  vi.mocked(education.updateTarnisEducationTimeRule).mockRejectedValueOnce(
    new Failure('Gone', 404),
  );
  // The read made in `beforeEach` is dropped, so the one counted below comes from the failed
  // action.
  vi.mocked(education.listTarnisEducationTimeRules).mockClear();
  desk.schedule.startEditTimeRule(rule);
  desk.schedule.timeRuleForm.name = 'Weekends';
  await desk.schedule.createTimeRule();
  expect(desk.actions.error).toBe('Gone');
  expect(education.listTarnisEducationTimeRules).toHaveBeenCalledOnce();
  // Its class may have gone with it.
  expect(education.getTarnisEducationOrganizationTree).toHaveBeenCalledTimes(2);
});
