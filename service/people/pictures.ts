import type { Context } from 'hono';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';

/** Pale grounds with their ink, in the tones of the client. */
const TONES = [
  ['#e0f4e8', '#0a7540'],
  ['#e5edfd', '#1d4ed8'],
  ['#ebf4da', '#3f6212'],
  ['#fbeedb', '#92400e'],
  ['#fae5eb', '#9f1239'],
  ['#eee7fd', '#6d28d9'],
];

/** What a picture is, its first bytes say; its person could say anything. */
const SIGNS: [string, RegExp][] = [
  ['image/png', /^\x89PNG/],
  ['image/jpeg', /^\xff\xd8\xff/],
  ['image/gif', /^GIF8/],
  ['image/webp', /^RIFF.{4}WEBP/s],
  ['image/avif', /^.{4}ftypavi/s],
  ['image/heic', /^.{4}ftyp(hei|mif)/s],
];

/** Whoever sees a name reads the address of its picture, too. */
const LONGEST_ADDRESS = 2000;

/** Where a person's picture is served, whatever it is. */
export const picturePath = (personId: string) =>
  `/tarnis/platform/v2/people/${encodeURIComponent(personId)}/profile/image`;

/** The address of somebody's picture. One that is drawn changes it with the name: pages keep what they have loaded. */
export const pictureOf = ({ id, name, avatar }: Person) =>
  avatar || drawnPath(id) + encodeURIComponent(name);
const drawnPath = (personId: string) => `${picturePath(personId)}?name=`;

/**
 * Takes over a profile picture and answers its address. Pictures sent inside the text are stored,
 * so that records stay small; addresses are kept as they are.
 */
export function keepPicture(platform: Platform, personId: string, picture: string) {
  const [, type, data] = /^data:(image\/[\w.+-]+);base64,(.+)$/s.exec(picture) ?? [];
  if (data) return storePicture(platform, personId, type, Buffer.from(data, 'base64'));
  const isAddress = picture.length <= LONGEST_ADDRESS && /^(https?:\/\/|\/(?!\/))/.test(picture);
  const address = isAddress && !picture.includes(drawnPath(personId)) ? picture : '';
  // A photo that its person has taken away is gone.
  if (!address.includes(picturePath(personId))) platform.contents.delete(`picture:${personId}`);
  return address;
}

export function storePicture(
  platform: Platform,
  personId: string,
  type: string,
  bytes: Uint8Array,
) {
  platform.contents.put(`picture:${personId}`, bytes);
  return `${picturePath(personId)}?type=${encodeURIComponent(type)}&at=${Date.now()}`;
}

/** The picture of an account that takes over another one: its own, if it has one. */
export function movePicture({ contents }: Platform, from: Person, to: Person) {
  const bytes = contents.get(`picture:${from.id}`);
  contents.delete(`picture:${from.id}`);
  if (to.avatar) return to.avatar;
  if (!bytes) return from.avatar;
  contents.put(`picture:${to.id}`, bytes);
  return from.avatar.replace(picturePath(from.id), picturePath(to.id));
}

/** The person's own picture, wherever it is; without one, the name on a coloured ground. */
export function servePicture(c: Context, platform: Platform, personId: string) {
  const person = platform.people.get(personId);
  const address = URL.parse(person?.avatar ?? '', 'http://localhost');
  if (person?.avatar && address && !address.pathname.endsWith('/profile/image')) {
    return c.redirect(person.avatar);
  }
  const id = `picture:${personId}`;
  const start = address?.searchParams.get('type') && platform.contents.get(id, 0, 12);
  const signs = start && Buffer.from(start).toString('latin1');
  const type = signs && SIGNS.find(([, sign]) => sign.test(signs))?.[0];
  const stored = signs && platform.contents.serve(c, id, type ?? 'image/svg+xml');
  return stored || drawnPicture(c, person?.name ?? '');
}

export function drawnPicture(c: Context, name: string) {
  const sum = [...name].reduce((hash, letter) => (hash * 31 + letter.charCodeAt(0)) % 9973, 7);
  const [ground, ink] = TONES[sum % TONES.length];
  c.header('Content-Type', 'image/svg+xml');
  c.header('Cache-Control', 'private, no-cache');
  return c.body(
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 96 96"><rect width="96" height="96" fill="${ground}"/><text x="48" y="60" fill="${ink}" font-family="system-ui, sans-serif" font-size="34" font-weight="600" text-anchor="middle">${initialsOf(name)}</text></svg>`,
  );
}

/** The given name of a Chinese name, the first letters of any other. */
function initialsOf(name: string) {
  if (/\p{Script=Han}/u.test(name))
    return [...name.replace(/[^\p{Script=Han}]/gu, '')].slice(-2).join('');
  const letters = name.match(/\p{L}[\p{L}\p{M}]*/gu) ?? [];
  return letters
    .map((word) => word[0].toUpperCase())
    .slice(0, 2)
    .join('');
}
