/*
 * Checks which pictures are fetched with the session and shown from memory, and which keep their
 * plain address. The service is a mocked fetch that replies with whatever answer makes at that
 * moment, so a test can change the reply midway. One test runs as in a browser, the other within a
 * scripted shell with the image handling installed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeStorage } from '#api/fakeService.ts';
import { resolveNativeImageSource } from '#app/imageSources.ts';
import { scriptShell } from '#app/native/scriptedShell.ts';
import { installNativeImageSources } from '#app/nativeImages.ts';

const AVATAR = '/tarnis/platform/v2/people/u1/profile/image';
const MOMENT = '/tarnis/platform/v2/learning/moments/images/m1/content';

let answer: () => Response;
const service = vi.fn(async () => answer());

beforeEach(() => {
  fakeStorage('localStorage', { 'tarnis.session.v1': 'ticket' });
  vi.stubGlobal('fetch', service.mockClear());
  // Makes a new response for each call, because a body can be read only once.
  answer = () =>
    new Response('<svg xmlns="http://www.w3.org/2000/svg" width="1" height="1"/>', {
      headers: { 'content-type': 'image/svg+xml' },
    });
});
afterEach(() => vi.unstubAllGlobals());

test('in a browser only moment images are fetched, once for each session', async () => {
  expect(await resolveNativeImageSource(AVATAR)).toBe(location.origin + AVATAR);
  expect(service).not.toHaveBeenCalled();

  // Both calls start before the reply is there. The second gets the promise kept by the first,
  // hence one fetch and one blob address.
  const twice = [resolveNativeImageSource(MOMENT), resolveNativeImageSource(MOMENT)];
  const [first, second] = await Promise.all(twice);
  expect(first).toMatch(/^blob:/);
  expect(second).toBe(first);
  expect(service).toHaveBeenCalledOnce();

  // Another session token drops the pictures kept so far, so the same address is fetched again and
  // gets a new blob address.
  localStorage.setItem('tarnis.session.v1', 'another');
  expect(await resolveNativeImageSource(MOMENT)).not.toBe(first);
  localStorage.setItem('tarnis.session.v1', '');
  expect(await resolveNativeImageSource(MOMENT)).toBe(location.origin + MOMENT);
});

test('the shell shows protected pictures, and a stand-in for a broken one', async () => {
  scriptShell({});
  const image = document.createElement('img');
  document.body.append(image);
  const uninstall = installNativeImageSources();

  // The browser's own try, without the session, fails first.
  const failed = new Promise((done) => document.addEventListener('error', done, true));
  // Holds back the first reply until the error event has fired. That event doesn't bubble, so the
  // document hears it only while capturing.
  service.mockImplementationOnce(async () => {
    await failed;
    return answer();
  });
  const giveUp = vi.fn();
  image.onerror = giveUp;
  image.src = AVATAR;
  await expect.poll(() => image.src).toMatch(/^blob:/);
  expect(giveUp).not.toHaveBeenCalled();
  answer = () => new Response(null, { status: 404 });
  // Another person's address, so the picture already fetched can't answer for the 404.
  image.src = AVATAR.replace('u1', 'u2');
  await expect.poll(() => image.src).toMatch(/tarnis-default-avatar/);

  uninstall();
  image.remove();
});
