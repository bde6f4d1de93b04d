/*
 * Starts the import of 1,501 rows and breaks into it halfway, once by deleting the class and once
 * by closing the service. beginImport sends the request, waits until the first new person is
 * stored and hands back the request still pending, so that a test can interfere. What is stored
 * before and after is then compared, and nothing of the list may be left.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import type { Platform } from './platform.ts';
import { startService } from './testService.ts';

// A long list comes in part by part, so that others go on working, and whole or not at all.

const data = mkdtempSync(join(tmpdir(), 'tarnis-'));
// The directory has to outlive both services of the last test, so it goes only once all tests are
// done.
afterAll(() => rmSync(data, { recursive: true }));

const CLASS = '/learning/permissions/schools/yunshan/classes/yunshan-8-1';
const names = Array.from({ length: 1500 }, (_, index) => `生${index},p${index}@long.example,`);
// The first one is there already, and gets another number.
const csv_text = ['name,email,student_no', 'Emma,new@tarnis.local,77', ...names].join('\n');

/** Who is where, and what schools keep of them. */
const placesIn = ({ memberships, people, schoolLogs, schoolProfiles }: Platform) => ({
  people: people.all().map(({ id }) => id),
  places: [memberships.all(), schoolProfiles.all(), schoolLogs.all()],
});

async function beginImport(service: Awaited<ReturnType<typeof startService>>) {
  const admin = service.as(await service.signIn('admin'));
  const imported = admin.send('POST', `${CLASS}/students/import/commit`, { csv_text });
  const find = (index: number) => service.platform.people.find({ email: `p${index}@long.example` });
  // Asks every millisecond, since a longer pause could miss the time in which the list is only
  // partly in.
  await vi.waitFor(() => expect(find(0)).toBeDefined(), { interval: 1 });
  // Somebody else is answered before the list is through.
  await admin.read('GET', '/identity/me');
  // The last row is still absent, which proves that the import is running when the test
  // interferes.
  expect(find(1499)).toBeUndefined();
  // Wrapped in an object, because an async function that returned the bare promise would wait for
  // the import to end.
  return { imported };
}

test('a class that is deleted meanwhile takes the whole list along', async () => {
  const service = await startService();
  const { platform } = service;
  const before = placesIn(platform).people;
  const { imported } = await beginImport(service);
  platform.schoolClasses.delete('yunshan-8-1');
  expect((await imported).status).toBe(409);
  expect(placesIn(platform).people).toEqual(before);
  const known = new Set(before);
  // No membership may point to a person who came with the list.
  expect(platform.memberships.all().filter(({ user_id }) => !known.has(user_id))).toEqual([]);
  expect(platform.memberships.all({ class_id: 'yunshan-8-1' })).toEqual([]);
});

test('a service that ends meanwhile begins again as it was before', async () => {
  const service = await startService({ data });
  const before = placesIn(service.platform);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { imported } = await beginImport(service);
  // The request may break off as the service closes, and its rejection must not fail the test.
  await Promise.all([imported.catch(() => {}), service.close()]);
  // Reads the same directory again, so this sees what was really kept on disk.
  const { platform } = await startService({ data });
  expect(placesIn(platform)).toEqual(before);
});
