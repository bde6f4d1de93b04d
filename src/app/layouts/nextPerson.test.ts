/*
 * Lets two people use the same page one after the other, against a fake service whose rows carry
 * the name of whoever asked. The shared stores are turned into one text and searched for the first
 * person's name, once after her late answers have come in and once after the second person's page
 * has loaded. What the second person saves is checked last.
 */
import { get } from 'svelte/store';
import { afterEach, expect, test, vi } from 'vitest';
import { fakeStorage } from '#api/fakeService.ts';
import { notificationSummary, refreshNotificationSummary } from '#api/notificationSummary.ts';
import type { SessionUser } from '#api/session.ts';
import { loadAhead } from '#app/layouts/sharedLoads.ts';
import { banners, chats, models, pinnedChats, settings, tags, user } from '#app/stores.ts';
import { initChatList } from '#conversations/chatLists.ts';
import { loadFamilyChildrenCount } from '#family/childrenCount.ts';
import { saveSettings } from '#settings/userSettings.ts';

const person = (id: string) => ({ id, name: id, role: 'user', access: {} }) as SessionUser;

/** Answers each request with something that bears the name of who is signed in. */
function playService(saved: Record<string, unknown>) {
  const held: (() => void)[] = [];
  // Taking the waiting answers out with splice means that a second release can't answer them
  // again.
  const service = { hold: false, release: () => held.splice(0).forEach((answer) => answer()) };
  vi.stubGlobal('fetch', async (url: string, { body = '{}' }: { body?: string }) => {
    // Read when the request comes in, not when it is answered: a request of anna's that is held
    // until ben is there still brings her name.
    const name = get(user)?.id ?? '';
    const row = { id: `${url} ${name}`, title: name, updated_at: 1 };
    // The first pattern that fits wins, so the one that fits everything has to stay last.
    const answers: [RegExp, unknown][] = [
      [/settings\/update/, (saved[name] = JSON.parse(body).ui)],
      [/user\/settings/, { ui: saved[name] ?? {} }],
      [/catalog/, { data: [row] }],
      [/summary/, { total_unread: 1, of: name }],
      [/children/, { count: name.length }],
      [/./, [row]],
    ];
    if (service.hold) await new Promise<void>((resolve) => held.push(resolve));
    return Response.json(answers.find(([path]) => path.test(url))![1]);
  });
  return service;
}

afterEach(() => user.set(null));

const shown = () =>
  JSON.stringify(
    [banners, chats, models, notificationSummary, pinnedChats, settings, tags].map((store) =>
      get<unknown>(store),
    ),
  );

test('who takes the place of another on the same page finds and saves nothing of theirs', async () => {
  fakeStorage('localStorage', { 'tn.settings': '{"system":"anna\'s"}' });
  vi.stubGlobal('window', new EventTarget());
  const saved: Record<string, unknown> = {
    anna: { system: "anna's", params: { stop: ['anna'] }, pinnedModels: ['anna'] },
  };
  const service = playService(saved);
  const openPage = () => {
    loadAhead('/');
    return Promise.all([initChatList(), refreshNotificationSummary(), loadFamilyChildrenCount()]);
  };

  user.set(person('anna'));
  await openPage();
  // Shows that the stores are really filled with her data. Without it, the later searches for her
  // name would also pass on stores that had stayed empty.
  await vi.waitFor(() => expect(shown().match(/anna/g)!.length).toBeGreaterThan(10));

  // Some of her answers are still on their way.
  service.hold = true;
  // Not awaited, since what it asks while answers are held can't finish before the release below.
  void openPage();
  user.set(person('ben'));
  // Lowered before the release, so that requests made for ben from here on are answered without
  // waiting.
  service.hold = false;
  service.release();
  await vi.waitFor(() => expect(shown()).not.toContain('anna'));

  // The service counts the letters of the name: 3 for ben, where a count kept from anna would be
  // 4.
  expect((await openPage())[2]).toBe('ben'.length);
  await vi.waitFor(() => expect(get(models)[0]).toMatchObject({ title: 'ben' }));
  await saveSettings({ chatBubble: false });
  expect(shown()).not.toContain('anna');
  // An exact comparison: a single key carried over from her settings would fail it.
  expect(saved.ben).toEqual({ chatBubble: false });
});
