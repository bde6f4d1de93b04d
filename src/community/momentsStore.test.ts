/*
 * Drives the one shared store through sign-in, paging, drafts, likes and deletions, with the
 * service's answers lined up beforehand. The answers stand in the order in which the store asks: a
 * full opening takes the person, the feed and then the notices. As the store outlives each test,
 * every one begins with fresh storage, an emptied store and Anna signed in.
 */
import { get } from 'svelte/store';
import { beforeEach, expect, test, vi } from 'vitest';
import { fakeService, fakeStorage } from '#api/fakeService.ts';
import type { Moment } from '#api/moments.ts';
import { NOTICES_CHANGED } from '#api/notificationSummary.ts';
import { user } from '#app/stores.ts';
import { momentsStore } from '#community/momentsStore.ts';

const momentOf = (id: string, createdAt = 1): Moment => ({
  id,
  userId: 'anna',
  content: id,
  images: [],
  createdAt,
  likes: [],
  comments: [],
});
const pageOf = (...items: Moment[]) => ({ items, nextCursor: 'next', hasMore: true });
const bootstrap = (id = 'anna') => ({ currentUser: { id, nickname: id } });
const noNews = { items: [], hasMore: false, unreadCount: 0 };
const state = () => get(momentsStore);
/**
 * The store needs the token for its calls, while the change of `user` is what makes it forget a
 * different person.
 */
const signIn = (id: string) => {
  localStorage.setItem('tarnis.session.v1', `token of ${id}`);
  user.set({ id } as never);
};

beforeEach(() => {
  fakeStorage('localStorage');
  fakeStorage('sessionStorage');
  user.set(null);
  momentsStore.reset();
  signIn('anna');
});

test('a visitor who signs in finds the community, which all pages load once', async () => {
  // Without a token the run fails before anything is sent. A failed run is forgotten, so the next
  // `hydrate` starts over.
  localStorage.clear();
  const calls = fakeService(bootstrap(), pageOf(momentOf('m1')), noNews);
  expect(await momentsStore.hydrate()).toBe(false);
  expect(state()).toMatchObject({ authenticated: false, initialized: true });
  expect(calls).toHaveLength(0);

  signIn('anna');
  // Both calls share one run, and the later one gets its finished promise, so three requests serve
  // all three.
  expect(await Promise.all([momentsStore.hydrate(), momentsStore.hydrate()])).toEqual([true, true]);
  expect(await momentsStore.hydrate()).toBe(true);
  expect(calls.map(({ url }) => url)).toEqual([
    '/learning/moments/bootstrap',
    '/learning/moments/feed?limit=10',
    '/learning/moments/notifications?limit=20',
  ]);
  expect(state()).toMatchObject({ authenticated: true, moments: [{ id: 'm1' }] });
});

test('a visit brings what is new, and whoever reads further down keeps what is there', async () => {
  vi.useFakeTimers();
  const feed = (...days: number[]) => pageOf(...days.map((day) => momentOf(`m${day}`, day)));
  const shown = () => state().moments.map(({ id }) => id);
  fakeService(bootstrap(), feed(3, 2, 1), noNews);
  await momentsStore.hydrate();
  // The first page has only just been read, and within ten seconds nobody asks again.
  expect(await momentsStore.readNews()).toBeUndefined();

  vi.advanceTimersByTime(60_000);
  // `readNews` asks for the notices before the feed, so the answers are the other way round than
  // at opening.
  fakeService(noNews, feed(4, 2));
  (await momentsStore.readNews())!({ mayBeginAnew: false });
  // The page spans 4 to 2 without m3, which therefore counts as deleted; m1 is older than the page
  // and stays.
  expect(shown()).toEqual(['m4', 'm2', 'm1']);

  // Somebody has thought better of their newest one.
  vi.advanceTimersByTime(60_000);
  fakeService(noNews, feed(2, 1));
  (await momentsStore.readNews())!({ mayBeginAnew: false });
  // m4 is newer than all of the page but was known before the question, so it has gone and did not
  // just arrive.
  expect(shown()).toEqual(['m2', 'm1']);

  vi.advanceTimersByTime(60_000);
  fakeService(noNews, feed(9, 8));
  const take = (await momentsStore.readNews())!;
  // No id is shared with the list, so there may be a gap between them. The page is taken only when
  // the feed may begin anew.
  take({ mayBeginAnew: false });
  expect(shown()).toEqual(['m2', 'm1']);
  take({ mayBeginAnew: true });
  expect(shown()).toEqual(['m9', 'm8']);
  vi.useRealTimers();
});

test('who changes their name has it in the community, too', async () => {
  user.set({ id: 'anna', name: 'Anna' } as never);
  fakeService(bootstrap(), pageOf(), noNews);
  await momentsStore.hydrate();
  fakeService({ currentUser: { id: 'anna', nickname: 'Annika' } });
  // The same id with another name makes the store read the person again. Its answer must be ready
  // before, as the call starts at once.
  user.set({ id: 'anna', name: 'Annika' } as never);
  await vi.waitFor(() => expect(state().currentUser.nickname).toBe('Annika'));
});

test('a new notice joins those that somebody has read down to', async () => {
  const notice = (createdAt: number) => ({
    id: `n${createdAt}`,
    type: 'like',
    fromUser: { id: 'ben', nickname: 'Ben' },
    momentId: 'm1',
    isRead: false,
    createdAt,
  });
  const page = (hasMore: boolean, ...days: number[]) => ({
    items: days.map(notice),
    nextCursor: hasMore ? `n${days.at(-1)}` : null,
    hasMore,
    unreadCount: 1,
  });
  // The store listens on `window` for the event, and a bare target is enough to send it one.
  const target = new EventTarget();
  vi.stubGlobal('window', target);
  const stop = momentsStore.followNotifications();
  const shown = () => state().notifications.map(({ id }) => id);
  const renew = async (answer: object, then: string[]) => {
    fakeService(answer);
    target.dispatchEvent(new Event(NOTICES_CHANGED));
    // The event starts a call that nobody can await, so the list is watched until it changes.
    await vi.waitFor(() => expect(shown()).toEqual(then));
  };
  fakeService(bootstrap(), pageOf(), page(true, 4, 3), page(false, 2, 1));
  await momentsStore.hydrate();
  await momentsStore.loadMoreNotifications();
  // The new page shares n4 with the list and has more behind it, so what is older than n4 stays.
  await renew(page(true, 5, 4), ['n5', 'n4', 'n3', 'n2', 'n1']);
  // The page itself says there is more, but this list has already been read to its end and keeps
  // its own place.
  expect(state().notificationHasMore).toBe(false);
  // What has gone elsewhere goes here.
  await renew(page(false, 5, 4), ['n5', 'n4']);
  stop();
  vi.unstubAllGlobals();
});

test('the next person sees nothing of the last one, not even what was still on its way', async () => {
  let answer: (response: Response) => void = () => {};
  fakeService(bootstrap(), pageOf(momentOf('secret')), noNews);
  await momentsStore.hydrate();
  momentsStore.updateDraft({ content: 'Only for me', visibility: 'private' });
  // This call hangs until `answer` is called, which lets the person change while it is under way.
  vi.stubGlobal('fetch', () => new Promise<Response>((resolve) => (answer = resolve)));
  void momentsStore.loadMore();

  // Another id empties the store at once, and the late page then belongs to nobody: the promise of
  // `loadMore` never settles.
  signIn('ben');
  answer(Response.json(pageOf(momentOf('late'))));
  // A timer runs after the waiting promise callbacks, so a page let through by mistake would show
  // by now.
  await new Promise((resolve) => setTimeout(resolve));
  expect(state()).toMatchObject({ moments: [], currentUser: { id: '' }, loading: false });

  fakeService(bootstrap('ben'));
  await momentsStore.hydrateBootstrap();
  expect(state().draft.content).toBe('');
  momentsStore.updateDraft({ content: 'Mine' });

  // Drafts are stored by person, so Ben's text has not replaced Anna's.
  signIn('anna');
  fakeService(bootstrap());
  await momentsStore.hydrateBootstrap();
  expect(state().draft).toMatchObject({ content: 'Only for me', visibility: 'private' });
});

test('a post that got no answer keeps its name until it is accepted or changed, over a reload too', async () => {
  const nonces: string[] = [];
  const offline = new TypeError('Failed to fetch');
  const publish = async (...answers: unknown[]) => {
    const calls = fakeService(...answers);
    await momentsStore.addMoment(state().draft).catch(() => {});
    nonces.push(JSON.parse(String(calls[0].body)).client_nonce);
  };
  momentsStore.updateDraft({ content: 'Hello', images: ['blob:1'], imageFileIds: ['f1'] });
  await publish(offline);
  await publish(offline);
  // Acts like a reload: the nonce leaves memory and comes back with the stored draft.
  momentsStore.reset();
  fakeService(bootstrap());
  await momentsStore.hydrateBootstrap();
  // The picture was shown from the memory of the page.
  expect(state().draft.images).toEqual([expect.stringContaining('/resources/f1/content')]);
  await publish(offline);
  expect(new Set(nonces).size).toBe(1);

  momentsStore.updateDraft({ content: 'Hello!' });
  await publish(momentOf('m1'));
  // The changed text is a different post, so it is sent under a second nonce.
  expect(new Set(nonces).size).toBe(2);
  expect(state()).toMatchObject({ draft: { content: '' }, lastInsertedMomentId: 'm1' });
});

test('"Retry" repeats the load that failed', async () => {
  fakeService(bootstrap(), pageOf(momentOf('m1', 1)), noNews);
  await momentsStore.hydrate();

  // A refresh brings the first page, not the next one.
  fakeService(bootstrap(), new Response(null, { status: 502 }), noNews);
  // The feed's failure rejects the whole refresh. What is remembered for "Retry" is a load of the
  // first page, hence no cursor in the address below.
  await momentsStore.refresh().catch(() => {});
  expect(state().feedError).not.toBe('');
  let calls = fakeService(pageOf(momentOf('m2', 2)));
  await momentsStore.retryFeed();
  expect(calls[0].url).toBe('/learning/moments/feed?limit=10');
  expect(state()).toMatchObject({ feedError: '', moments: [{ id: 'm2' }] });

  fakeService(new Response(null, { status: 502 }));
  await momentsStore.loadMore().catch(() => {});
  calls = fakeService(pageOf(momentOf('m1', 1)));
  await momentsStore.retryFeed();
  // This time the next page had failed, so the cursor is sent again and m1 joins m2.
  expect(calls[0].url).toBe('/learning/moments/feed?limit=10&cursor=next');
  expect(state().moments.map(({ id }) => id)).toEqual(['m2', 'm1']);
});

test('what is gone leaves the lists, except where somebody has written something', async () => {
  // Made anew for each use, since the body of a response can be read only once.
  const gone = () => Response.json({ detail: 'Gone' }, { status: 404 });
  const open = async (...answers: unknown[]) => {
    fakeService(bootstrap(), pageOf(momentOf('m1')), noNews, ...answers);
    // Forced, because the finished run of an earlier opening would otherwise be returned without
    // loading m1 again.
    await momentsStore.hydrate(true);
  };
  const known = () => state().moments.length;

  // A failed comment does not look the moment up, so one answer is enough and the moment stays
  // with what was typed.
  await open(gone());
  await expect(momentsStore.addComment('m1', 'Nice')).rejects.toThrow('Gone');
  expect(known()).toBe(1);
  // After the failed like the store asks for the moment itself; the second 404 is what removes it.
  await open(gone(), gone());
  await expect(momentsStore.toggleLike('m1')).rejects.toThrow('Gone');
  expect(known()).toBe(0);
  // Deleted in another window, it is as gone as it should be.
  await open(gone(), gone());
  await momentsStore.deleteMoment('m1');
  expect(known()).toBe(0);
  // Here the moment is still found, so the failure is passed on and the moment stays.
  await open(gone(), momentOf('m1'));
  await expect(momentsStore.deleteMoment('m1')).rejects.toThrow('Gone');
  expect(known()).toBe(1);
});

test('a tab that the browser brings back shows nothing of its last person to the next', async () => {
  // Who is there, only the answers tell.
  user.set(null);
  // With no `user` set, the change of person shows only when the answer names somebody other than
  // the store does.
  fakeService(bootstrap(), pageOf(momentOf('secret')), noNews);
  await momentsStore.hydrate();
  momentsStore.updateDraft({ content: 'Only for me' });

  fakeService(bootstrap('ben'));
  await momentsStore.hydrateBootstrap(true);
  expect(state()).toMatchObject({
    moments: [],
    currentUser: { id: 'ben' },
    draft: { content: '' },
  });
  // The people met by the last person are gone as well.
  expect(state().users.map(({ id }) => id)).toEqual(['ben']);
});
