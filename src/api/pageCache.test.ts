import { beforeEach, expect, test } from 'vitest';
import { fakeStorage } from '#api/fakeService.ts';
import { clearPageCache, loadPageCache, readPageCache, writePageCache } from '#api/pageCache.ts';

let stored: Record<string, string>;
beforeEach(() => {
  stored = fakeStorage('sessionStorage', { 'tn.draft': 'kept', 'tn.pagecache.old': 'null' });
  clearPageCache();
});

test('finds what this tab stored, and forgets only that', () => {
  stored['tn.pagecache.home'] = '{"classes":2}';
  stored['tn.pagecache.bad'] = '{';
  expect(readPageCache('home')).toEqual({ classes: 2 });
  expect(readPageCache('bad')).toBeUndefined();
  clearPageCache();
  expect(readPageCache('home')).toBeUndefined();
  expect({ ...stored }).toEqual({ 'tn.draft': 'kept' });
});

test('shares one load, and tries again after a failure', async () => {
  let loads = 0;
  const load = async () => {
    if (++loads === 1) throw 'Offline';
    return loads;
  };
  const both = [loadPageCache('home', load), loadPageCache('home', load)];
  await expect(both[0]).rejects.toBe('Offline');
  await expect(both[1]).rejects.toBe('Offline');
  expect(await loadPageCache('home', load)).toBe(2);
  expect(readPageCache('home')).toBe(2);
});

test('the next user never sees what was still loading for the last one', async () => {
  const load = loadPageCache('home', async () => 'first user');
  clearPageCache();
  writePageCache('home', 'second user');
  await load;
  expect(readPageCache('home')).toBe('second user');
});
