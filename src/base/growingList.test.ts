/*
 * Checks GrowingList against small in-memory services whose rows can change, fail or answer late
 * between two calls. Most tests get theirs from a helper that returns the service, the list and a
 * reader of the shown ids, then alternate between changing the service and asking for pages. Two
 * tests bring their own read function, to control the order of answers or to follow cursors.
 */
import { expect, test } from 'vitest';
import { GrowingList, type ListPage, type PageWanted } from '#base/growingList.svelte.ts';

interface Row {
  id: string;
  text?: string;
}
const PAGE = 3;

/** A service whose rows are letters, three on a page. */
function open(letters: string, shape: (page: Row[], all: Row[]) => ListPage<Row> = (page) => page) {
  const service = {
    letters,
    asked: 0,
    down: false,
    // The list calls this function detached from its object, so the state is reached through
    // `service` and not `this`.
    async read({ page, filter }: PageWanted<string>) {
      service.asked += 1;
      if (service.down) throw 'Offline';
      const all = [...service.letters].filter((id) => id !== filter).map((id) => ({ id }));
      return shape(all.slice((page - 1) * PAGE, page * PAGE), all);
    },
  };
  const list = new GrowingList(service.read, '');
  const shown = () => list.rows.map(({ id }) => id).join('');
  return { service, list, shown };
}

// With "h" left, pages 2 and 3 come back empty, so page 1 is read too; its h goes behind the six
// rows already shown. With four new on top, page 2 is "uab" and holds known rows, so page 1 is not
// read again and x, y, z stay out.
test.each([
  ['nothing', 'abcdefgh', 'abcdefgh'],
  ['rows went away above', 'bdefgh', 'abcdefgh'],
  ['more than a page went away', 'h', 'abcdefh'],
  ['rows came on top', 'xyzuabcdefgh', 'uabcdefgh'],
  ['one came, two went', 'xcdefgh', 'abcdefgh'],
  ['everything went', '', 'abcdef'],
])('%s while two pages were shown: each row comes once', async (_event, now, expected) => {
  const { service, list, shown } = open('abcdefgh');
  await list.more();
  await list.more();
  expect(shown()).toBe('abcdef');
  service.letters = now;
  for (let page = 0; page < 9; page += 1) await list.more();
  expect([shown(), list.complete]).toEqual([expected, true]);
});

test('rows removed here draw none past the border, and a late answer does not bring them back', async () => {
  const { list, shown, service } = open('abcdef');
  await list.more();
  // The read takes its letters at once, so this answer still holds b although the service drops it
  // before the await.
  const reload = list.reload();
  list.remove('b');
  service.letters = 'acdef';
  await reload;
  expect(shown()).toBe('ac');
  // Page 2 is now "ef"; d is found only because page 1 is read again.
  await list.more();
  expect(shown()).toBe('acdef');
});

test('a page that fails waits, and loses nothing', async () => {
  const { list, shown, service } = open('abcde');
  await list.more();
  service.down = true;
  await list.more();
  expect([list.failure, list.loading, shown()]).toEqual(['Offline', false, 'abc']);
  await list.reload();
  expect([list.failure, shown()]).toEqual(['Offline', 'abc']);
  service.down = false;
  service.letters = 'xabcde';
  // The failed reload still stands, so this asks for page 1 and replaces "abc" instead of
  // appending.
  await list.more();
  expect([list.failure, shown()]).toEqual([undefined, 'xab']);
});

test('the newest filter wins, whichever answer comes last', async () => {
  const answers = new Map<string, (rows: Row[]) => void>();
  const list = new GrowingList(
    ({ filter }) => new Promise<Row[]>((resolve) => void answers.set(filter, resolve)),
    'a',
  );
  const first = list.more();
  const second = list.reset('ab');
  answers.get('ab')!([{ id: 'new' }]);
  await second;
  answers.get('a')!([{ id: 'old' }]);
  await first;
  expect(list.rows).toEqual([{ id: 'new' }]);

  const late = list.reload();
  list.clear();
  answers.get('ab')!([{ id: 'of the last person' }]);
  await late;
  expect([list.rows, list.loading]).toEqual([[], false]);
});

// The first call reads one page, later ones two: the flag ends it at 1 + 2, the empty third page
// at 1 + 2 + 2.
test.each<[string, number, (page: Row[], all: Row[]) => ListPage<Row>]>([
  ['an empty page', 5, (page) => page],
  ['the flag', 3, (items, all) => ({ items, hasMore: items.at(-1) !== all.at(-1) })],
  ['the same rows again', 3, (_page, all) => all],
])('%s is the end', async (_sign, requests, shape) => {
  const { list, shown, service } = open('abcde', shape);
  for (let page = 0; page < 9; page += 1) await list.more();
  expect([shown(), list.complete, service.asked]).toEqual(['abcde', true, requests]);
});

test('a total that the first page holds saves looking for a second; it follows what is removed', async () => {
  const { list, service } = open('ab', (items, all) => ({ items, total: all.length }));
  await list.more();
  expect([list.complete, list.total, service.asked]).toEqual([true, 2, 1]);
  list.remove('a');
  list.replace({ id: 'b', text: 'changed' });
  expect([list.total, list.rows]).toEqual([1, [{ id: 'b', text: 'changed' }]]);
});

test('cursors are followed one by one, over pages without rows too', async () => {
  const pages: Record<string, ListPage<Row>> = {
    start: { items: [{ id: 'a' }], nextCursor: 'second', hasMore: true },
    second: { items: [], nextCursor: 'third', hasMore: true },
    third: { items: [{ id: 'b' }], nextCursor: null, hasMore: false },
  };
  const asked: string[] = [];
  // The first request carries no cursor, hence the default.
  const list = new GrowingList<Row>(async ({ cursor = 'start' }) => {
    asked.push(cursor);
    return pages[cursor];
  });
  for (let page = 0; page < 9; page += 1) await list.more();
  expect([asked, list.rows]).toEqual([
    ['start', 'second', 'third'],
    [{ id: 'a' }, { id: 'b' }],
  ]);
});
