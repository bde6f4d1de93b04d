/*
 * Checks which addresses may carry the session and what is left of an address once it is cleaned.
 * The first table runs each address through `getResourceContentAuth`, `scopeAuthHeaders` and
 * `isProtectedImageUrl`, so that the rules for files and for pictures are seen side by side. The
 * rest covers `sanitizeProtectedUrl` and a download with a stubbed `fetch`.
 */
import { afterEach, expect, test, vi } from 'vitest';
import {
  getResourceContentAuth,
  isMomentImageUrl,
  isProtectedImageUrl,
  loadProtectedImage,
  sanitizeProtectedUrl,
  scopeAuthHeaders,
} from '#api/protectedResources.ts';

// A fixed origin makes the absolute addresses in the tables count as the service's own or as
// foreign.
vi.mock('#api/origin.ts', () => ({ API_ORIGIN: 'https://school.example' }));
afterEach(() => vi.unstubAllGlobals());

const PLATFORM = '/tarnis/platform/v2';
const FILE = `${PLATFORM}/resources/f1/content`;

test.each([
  [FILE, true, true],
  [`https://school.example${FILE}/`, true, false],
  [`https://elsewhere.example${FILE}`, false, false],
  [`//elsewhere.example${FILE}`, false, false],
  [`ftp://school.example${FILE}`, false, false],
  [`${PLATFORM}/resources/f1/../../people/content`, false, false],
  [`${PLATFORM}/people/u1/profile/image`, false, true],
  ['https://[', false, false],
])('%s: a file %s, a picture %s', (url, isFile, isPicture) => {
  expect(getResourceContentAuth(url, 't1')).toEqual({
    authorized: isFile,
    credentials: isFile ? 'include' : 'omit',
    headers: isFile ? { Authorization: 'Bearer t1' } : undefined,
  });
  expect(scopeAuthHeaders(url, { authorization: 'Bearer t1' })).toEqual(
    isFile ? { authorization: 'Bearer t1' } : undefined,
  );
  expect(isProtectedImageUrl(url)).toBe(isPicture);
});

// In `access%255Ftoken` the underscore is encoded twice: parsing the query gives `access%5Ftoken`,
// and one more decoding gives `access_token`.
test.each([
  ['/a?b=1&Access_Token=x&c=2#d', '/a?b=1&c=2#d'],
  ['https://me:pw@x.example/a?access%255Ftoken=x', 'https://x.example/a'],
  ['/a#access_token=x&view=2', '/a#view=2'],
  ['/a#access_token=x', '/a'],
  ['/a#section', '/a#section'],
  ['data:image/png;base64,access_token=', 'data:image/png;base64,access_token='],
  ['http://me@[bad/a?access_token=x', 'http://[bad/a'],
])('%s is safe as %s', (url, safe) => {
  expect(sanitizeProtectedUrl(url)).toBe(safe);
});

test('a picture is a picture', async () => {
  const url = `${PLATFORM}/learning/moments/images/i1/content`;
  // Status 200 with an HTML body: only the check of the content type can turn this answer down.
  const answer = vi.fn(
    async () => new Response('Sign in', { headers: { 'content-type': 'text/html' } }),
  );
  vi.stubGlobal('fetch', answer);
  expect(isMomentImageUrl(url)).toBe(true);
  await expect(loadProtectedImage(url, 't1')).rejects.toThrow('content type text/html');
  expect(answer).toHaveBeenCalledWith(
    `https://school.example${url}`,
    expect.objectContaining({ credentials: 'include' }),
  );
});
