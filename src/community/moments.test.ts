/*
 * Checks the community's pure helpers: times, picture columns, contact groups, stored drafts and
 * the addresses in service answers. Nothing is fetched, and the clock and the translator are
 * passed in, so the texts depend neither on the hour of the run nor on a language.
 */
import { expect, test } from 'vitest';
import { normalizeMomentUrls } from '#api/moments.ts';
import { normalizeMomentDraft } from '#community/draft.ts';
import { formatMomentTime, getImageGridColumns, groupUsersByInitial } from '#community/moments.ts';

/**
 * Months count from 0, so this is noon on 23 December.
 */
const now = new Date(2026, 11, 23, 12, 0);
/**
 * Puts the values behind the key, so "59" in an expected text is the count that was passed.
 */
const t = (key: string, values?: object) => [key, ...Object.values(values ?? {})].join(' ');

// The first row lies five minutes ahead of `now` and still counts as just now. The one of
// yesterday is 29 hours and 55 minutes old, the next one over 48 hours, which brings the date.
test.each([
  [new Date(2026, 11, 23, 12, 5), 'Moments - Just now'],
  [new Date(2026, 11, 23, 11, 1), 'Moments - Minutes ago 59'],
  [new Date(2026, 11, 22, 13, 0), 'Moments - Hours ago 23'],
  [new Date(2026, 11, 22, 6, 5), 'Moments - Yesterday at 06:05'],
  [new Date(2026, 11, 21, 9, 30), '12-21 09:30'],
  [new Date(2025, 0, 2), '2025-01-02'],
  ['soon', ''],
])('a moment of %s came at "%s"', (date, text) => {
  expect(formatMomentTime(date, t, now)).toBe(text);
});

test('pictures stand in one column, two or three', () => {
  expect([1, 2, 3, 4, 5, 9].map(getImageGridColumns)).toEqual([1, 2, 3, 2, 3, 3]);
});

test('contacts stand under the first Latin letter of their name', () => {
  const users = ['zoe', '李安', 'Ben', '安娜', 'ada', 'B'].map((nickname) => ({
    id: nickname,
    nickname,
  }));
  const groups = groupUsersByInitial(users).map(({ letter, users }) => [
    letter,
    ...users.map(({ nickname }) => nickname),
  ]);
  // The ids equal the nicknames, so none is in the table of known letters and names without a
  // Latin letter fall under "#".
  expect(groups).toEqual([
    ['#', '安娜', '李安'],
    ['A', 'ada'],
    ['B', 'B', 'Ben'],
    ['Z', 'zoe'],
  ]);
});

test('whatever was stored becomes a valid draft', () => {
  const empty = normalizeMomentDraft(null);
  expect(empty).toMatchObject({ content: '', visibility: 'public', mentions: [] });
  const damaged = { images: ['a', '', 3], visibility: 'all', location: '', content: 7 };
  expect(normalizeMomentDraft(damaged)).toEqual({ ...empty, images: ['a'] });
});

test('pictures in an answer get addresses that load, without a token; texts stay', () => {
  const answer = {
    content: '/not/an/address',
    images: ['/images/1', 'https://x.test/2?access_token=secret&a=1'],
    imageItems: [{ url: '/images/1', thumbnail: 'data:image/png;base64,AA' }],
    author: { avatar: '/people/1' },
  };
  // Only the token leaves the query, and the data address stays as it is.
  expect(normalizeMomentUrls(answer, '', 'https://tarnis.test/')).toEqual({
    content: '/not/an/address',
    images: ['https://tarnis.test/images/1', 'https://x.test/2?a=1'],
    imageItems: [{ url: 'https://tarnis.test/images/1', thumbnail: 'data:image/png;base64,AA' }],
    author: { avatar: 'https://tarnis.test/people/1' },
  });
});
