/*
 * Checks the stores that pass their values through code of their own: the chat list, which is
 * copied to session storage per user, and the toolbar context, which has an owner. Both tests work
 * on the module's shared stores, so the order of the steps within each one matters.
 */
import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import type { ChatListItem } from '#api/conversations.ts';
import type { SessionUser } from '#api/session.ts';
import {
  chats,
  claimWindowToolbarContext,
  readChatListCache,
  releaseWindowToolbarContext,
  user,
  windowToolbarContext,
} from '#app/stores.ts';

test('the chat list is copied for its user, at most 300 rows of it', () => {
  const stored = new Map<string, string>();
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
  const rows = Array.from({ length: 301 }, (_, i) => ({ id: `c${i}`, updated_at: i }));

  // The user store is still undefined here, so the list is set but no copy is written.
  chats.set(rows as ChatListItem[]);
  expect(stored.size).toBe(0);

  user.set({ id: 'u1' } as SessionUser);
  chats.set(rows as ChatListItem[]);
  expect(get(chats)).toHaveLength(301);
  expect(readChatListCache('u1')).toHaveLength(300);
  expect(readChatListCache('u1')?.[0]).toEqual({ id: 'c0', title: '', updated_at: 0 });

  // A valid JSON value that isn't an array counts as no cache.
  stored.set('tarnis.chats.cache.v1:u2', '{"not":"a list"}');
  expect(readChatListCache('u2')).toBeNull();
});

test('a page that leaves late does not blank the toolbar of the next one', () => {
  const [chat, control] = [{}, {}];
  claimWindowToolbarContext(chat, { kind: 'model' });
  claimWindowToolbarContext(control, { kind: 'title', label: 'Users' });
  // The owner is compared by identity, so this late release finds the second object as owner and
  // returns early.
  releaseWindowToolbarContext(chat);
  expect(get(windowToolbarContext)).toEqual({ kind: 'title', label: 'Users' });
  releaseWindowToolbarContext(control);
  expect(get(windowToolbarContext)).toBeNull();
});
