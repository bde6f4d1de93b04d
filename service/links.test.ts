/*
 * Checks the links that collections declare between their records: fields that hold the id of
 * another record must be declared, and a deletion must leave no declared link without its target.
 * `textsIn` lays a record out as paths and texts, and `lost` holds these against the declarations.
 * The tests share one service and really delete, so each starts from what those before it left,
 * and `lost` then looks through all collections again.
 */
import { expect, test, vi } from 'vitest';
import { isRecord } from './base/http.ts';
import { Collection, type Identified } from './base/store.ts';
import { startService } from './testService.ts';

const { as, platform, signIn } = await startService();
/**
 * The keys are the property names on the platform. The targets of a link use the same names, which
 * is how `lost` finds the collection to look in.
 */
const collections = new Map(
  Object.entries(platform).filter(
    (entry): entry is [string, Collection<Identified>] => entry[1] instanceof Collection,
  ),
);

/** All texts in a record, each with its path: `comments[].user_id`. */
function textsIn(value: unknown, path = ''): [string, string][] {
  if (typeof value === 'string') return [[path, value]];
  // Positions are left out, so one declared path covers a list of any length: `{ comments: [{
  // user_id: 'a' }] }` gives `comments[].user_id` with `a`.
  if (Array.isArray(value)) return value.flatMap((entry) => textsIn(entry, `${path}[]`));
  // Numbers, booleans and null give nothing: only ids stored as text are found.
  if (!isRecord(value)) return [];
  return Object.entries(value).flatMap(([key, inner]) =>
    textsIn(inner, path ? `${path}.${key}` : key),
  );
}

/** Ids at the end of declared links where nothing stands any more. */
const lost = () =>
  [...collections].flatMap(([name, records]) =>
    records.all().flatMap((record) =>
      textsIn(record)
        .filter(([path, id]) => {
          const link = id && records.links.find((known) => known.path === path);
          // A link may have several targets, and one that still has the id is enough. A target
          // that names no collection throws here and so fails the test.
          return link && !link.targets.some((target) => collections.get(target)!.get(id));
        })
        .map(([path, id]) => `${name} ${path} ${id}`),
    ),
  );

test('each field that names another record says what becomes of it without that one', () => {
  const ids = new Set([...collections.values()].flatMap((all) => all.all().map(({ id }) => id)));
  // A field is noticed if its path ends like `owner`, `user_id` or `file_ids[]` and its value is
  // the id of an existing record. A new link is thus checked only if some record at the start uses
  // it.
  const undeclared = [...collections].flatMap(([name, records]) =>
    records
      .all()
      .flatMap((record) => textsIn(record))
      .filter(([path, id]) => /(^|\.)owner$|_ids?(\[\])?$/.test(path) && ids.has(id))
      .filter(([path]) => !records.links.some((link) => link.path === path))
      .map(([path]) => `${name} ${path}`),
  );
  expect([...new Set(undeclared)]).toEqual([]);
  expect(lost()).toEqual([]);
});

test('whatever names a person is found by an index, lists apart', () => {
  const { database } = platform.store;
  // The spy lets each call through, so the person is really deleted while the statements are
  // collected.
  const prepare = vi.spyOn(database, 'prepare');
  platform.people.delete('renew');
  const asked = new Set(prepare.mock.calls.map(([sql]) => sql));
  prepare.mockRestore();
  // The plan tells how SQLite would run a statement, without running it. `SCAN records` reads the
  // whole table, and an index used by `collection` alone still reads a whole collection.
  // Statements with `json_tree` look inside lists and are left out.
  const slow = [...asked]
    .filter((sql) => !sql.includes('json_tree'))
    .filter((sql) =>
      database
        .prepare(`EXPLAIN QUERY PLAN ${sql}`)
        .all()
        .some(({ detail }) => /SCAN records|\(collection=\?\)/.test(String(detail))),
    );
  expect(slow).toEqual([]);
  expect(lost()).toEqual([]);
});

/**
 * The table below is built while the file loads, so the folder's id is read here, before any row
 * deletes something.
 */
const archive = platform.notebooks.get('7')!.folder_id!;
const SCHOOL = '/learning/permissions/schools/yunshan';
// Ties a mistake to the exam, so that deleting the exam has a record outside it that must let go.
platform.mistakes.change('math-variance', { meta: { exam_id: 'exam-pythagoras' } });

// Each row gives who deletes, what, the collections that lose records and those whose remaining
// records change; a collection can be in both. Rows build on each other: the parts of the school
// go before the school, and `teacher` and `student` go last because earlier rows sign in as them.
test.each([
  [
    'student',
    '/conversations/75bd5125-db54-435f-9802-db897f041728',
    'chatContents chats',
    'mistakes',
  ],
  ['student', `/collections/${archive}`, 'folders', 'chats notebooks'],
  ['student', '/portfolios/project-homework', 'folders projects', 'chats submissions'],
  [
    'teacher',
    '/learning/exams/exam-pythagoras',
    'classroomTasks examAttempts exams proctorEvents',
    'mistakes',
  ],
  ['student', '/corrections/7', 'mistakes notebooks variants', ''],
  ['liu', '/library/physics-8/delete', 'knowledgeBases resources', 'models quizzes'],
  ['admin', '/learning/moments/bean-1', 'moments notices', ''],
  [
    'teacher',
    '/learning/classrooms/yunshan-8-3',
    'assignmentSubmissions assignments classroomLogs classroomMembers classroomNotices classroomTasks classrooms notices',
    'exams',
  ],
  ['admin', `${SCHOOL}/campuses/yunshan-east`, 'campuses', 'gradeDepartments schoolClasses'],
  ['admin', `${SCHOOL}/grade-departments/yunshan-grade-8`, 'gradeDepartments', 'schoolClasses'],
  [
    'admin',
    `${SCHOOL}/classes/yunshan-7-2`,
    'memberships schoolClasses sensitiveWords',
    'auditEntries classroomMembers classrooms safetyAlerts',
  ],
  [
    'admin',
    SCHOOL,
    'auditEntries campuses gradeDepartments memberships safetyAlerts schoolClasses schoolLogs schoolProfiles schools sensitiveWords',
    'classrooms',
  ],
  [
    'admin',
    '/people/teacher',
    'chatContents chats classroomMembers classrooms exams folders models moments notices people projects quizzes sessions',
    'assignments classroomTasks knowledgeBases mistakes models moments resources submissions',
  ],
  [
    'admin',
    '/people/student',
    'chatContents chats examAttempts folders invitations knowledgeBases mistakes models moments notebooks notices parentBindings people projects resources sessions sharedChats submissions variants',
    'knowledgeBases models moments',
  ],
])('%s deletes %s: %s goes too, %s lets go', async (who, address, goes, letsGo) => {
  const person = as(await signIn(who));
  // Whatever signing in and a first request store is in the snapshot this way, and does not count
  // as an effect of the deletion.
  await person.read('GET', '/identity/me');
  // Kept as text, so that a later change to a record cannot change the snapshot too.
  const before = new Map(
    [...collections].map(([name, records]) => [
      name,
      records.all().map((record) => [record.id, JSON.stringify(record)] as const),
    ]),
  );
  await person.read('DELETE', address);
  const gone: string[] = [];
  const changed: string[] = [];
  // Goes through the records from before only: what the deletion adds, such as a new log entry, is
  // not reported.
  for (const [name, records] of before) {
    const after = records.map(([id, text]) => [collections.get(name)!.get(id), text] as const);
    if (after.some(([record]) => !record)) gone.push(name);
    if (after.some(([record, text]) => record && JSON.stringify(record) !== text))
      changed.push(name);
  }
  expect({ goes: gone.toSorted().join(' '), letsGo: changed.toSorted().join(' ') }).toEqual({
    goes,
    letsGo,
  });
  expect(lost()).toEqual([]);
});
