/*
 * Works out what pages show of moments: times, columns, likes, contact groups and the choices for
 * place and visibility. The functions keep no state and leave their arguments unchanged. The
 * choices stand in fixed tables of text keys, which the getters translate at each call, so a new
 * language needs a new call.
 */
import type { Moment, MomentUser, MomentVisibility } from '#api/moments.ts';
import { textKey } from '#base/textKey.ts';
import type { Translator } from '#locales/translator.ts';

type Translate = Translator['t'];

const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

const twoDigits = (value: number) => String(value).padStart(2, '0');

/** When a moment or a notice came. */
export function formatMomentTime(
  value: string | number | Date,
  t?: Translate,
  now: number | Date = Date.now(),
): string {
  const date = new Date(value);
  const age = Number(now) - date.getTime();
  // Without this an unreadable date would fail each comparison below and come out as
  // "NaN-NaN-NaN".
  if (Number.isNaN(age)) return '';
  const clock = [date.getHours(), date.getMinutes()].map(twoDigits).join(':');
  // A time ahead of `now`, as from a clock that runs fast, has a negative age and ends here too.
  if (age < MINUTE) return t?.('Moments - Just now') || 'Just now';
  if (age < HOUR) {
    // Rounded down: 59 minutes and 59 seconds are still 59 minutes.
    const count = Math.floor(age / MINUTE);
    return t?.('Moments - Minutes ago', { count }) || `${count}m ago`;
  }
  if (age < DAY) {
    const count = Math.floor(age / HOUR);
    return t?.('Moments - Hours ago', { count }) || `${count}h ago`;
  }
  if (age < 2 * DAY) return t?.('Moments - Yesterday at', { time: clock }) || `Yesterday ${clock}`;
  // `getMonth` counts from 0, so December is 11 and needs the one added.
  const day = [date.getMonth() + 1, date.getDate()].map(twoDigits).join('-');
  // The clock is shown only within the current year: "12-21 09:30", but "2025-01-02".
  return date.getFullYear() === new Date(now).getFullYear()
    ? `${day} ${clock}`
    : `${date.getFullYear()}-${day}`;
}

/** How many pictures stand side by side. */
export const getImageGridColumns = (count: number) => ({ 1: 1, 2: 2, 4: 2 })[count] ?? 3;

export const hasLikedMoment = ({ likes }: Moment, userId: string) =>
  likes.some((like) => like.userId === userId);

/**
 * An empty list gives undefined, which becomes null just as a missing moment does.
 */
export const getFirstMomentImage = (moment?: Moment | null) => moment?.images[0] ?? null;

/** Somebody who can be shown, chosen and visited. */
export const isKnownMomentUser = (user?: MomentUser | null): user is MomentUser =>
  Boolean(user?.id) && user!.id !== 'unknown' && user!.nickname !== '未知用户';

/** People of the first community, by whose ids their letters are known. */
const LETTERS: Record<string, string> = {
  u1: 'X',
  u2: 'L',
  u3: 'M',
  u4: 'S',
  u5: 'C',
  u6: 'L',
  u7: 'M',
};

/** Contacts as a phone lists them. */
export function groupUsersByInitial(users: MomentUser[]) {
  // The first Latin letter counts wherever it stands, so "李Tom" goes under T. Only a name without
  // one is looked up by id, and "#" takes the rest.
  const letterOf = ({ id, nickname }: MomentUser) =>
    /[a-z]/i.exec(nickname)?.[0].toUpperCase() ?? LETTERS[id] ?? '#';
  // Groups come in the order in which their letters were met, so they are sorted here, and the
  // names within each by Chinese rules.
  return Object.entries(Object.groupBy(users, letterOf))
    .toSorted(([one], [other]) => one.localeCompare(other))
    .map(([letter, group = []]) => ({
      letter,
      users: group.toSorted((one, other) => one.nickname.localeCompare(other.nickname, 'zh-CN')),
    }));
}

export interface MomentLocationOption {
  id: string;
  /**
   * A text key in the table below, but words for the reader once `getLocationOptions` has given it
   * out.
   */
  label: string;
  /** What the moment then shows. */
  value?: string;
}

/**
 * This option alone has no `value`, so its id is what tells it from the places.
 */
export const HIDDEN_LOCATION_ID = 'hidden';

/**
 * The values are finished text and stay Chinese in every language; only the labels are translated.
 */
const LOCATIONS: MomentLocationOption[] = [
  {
    id: 'beijing-chaoyang',
    label: textKey('Moments - Location Beijing Chaoyang'),
    value: '北京·朝阳区',
  },
  {
    id: 'shanghai-jingan',
    label: textKey('Moments - Location Shanghai Jingan'),
    value: '上海·静安区',
  },
  {
    id: 'shenzhen-nanshan',
    label: textKey('Moments - Location Shenzhen Nanshan'),
    value: '深圳·南山区',
  },
  {
    id: 'hangzhou-westlake',
    label: textKey('Moments - Location Hangzhou West Lake'),
    value: '杭州·西湖区',
  },
  {
    id: 'chengdu-jinjiang',
    label: textKey('Moments - Location Chengdu Jinjiang'),
    value: '成都·锦江区',
  },
  { id: HIDDEN_LOCATION_ID, label: textKey('Moments - Hide location') },
];

/**
 * Each entry is copied. Translating the shared table in place would hand finished words to `t` as
 * keys at the next call.
 */
export const getLocationOptions = (t: Translate) =>
  LOCATIONS.map((location) => ({ ...location, label: t(location.label) }));

export interface MomentVisibilityOption {
  value: MomentVisibility;
  label: string;
  desc: string;
}

const VISIBILITIES: MomentVisibilityOption[] = [
  {
    value: 'public',
    label: textKey('Moments - Visibility public'),
    desc: textKey('Moments - Visibility public description'),
  },
  {
    value: 'private',
    label: textKey('Moments - Visibility private'),
    desc: textKey('Moments - Visibility private description'),
  },
  {
    value: 'partial',
    label: textKey('Moments - Visibility partial'),
    desc: textKey('Moments - Visibility partial description'),
  },
  {
    value: 'exclude',
    label: textKey('Moments - Visibility exclude'),
    desc: textKey('Moments - Visibility exclude description'),
  },
];

/**
 * Label and description are both keys until here; `value` passes through unchanged.
 */
export const getVisibilityOptions = (t: Translate) =>
  VISIBILITIES.map(({ value, label, desc }) => ({ value, label: t(label), desc: t(desc) }));
