import type { Context } from 'hono';
import { refuse, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Person, TimeException, TimeRule } from '../records.ts';

export const SCHOOL_ZONE = 'Asia/Shanghai';
const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];
const DAY = 86_400_000;
/** How many days ahead it is looked for the next opening. */
const AHEAD = 14;

type Rule = Pick<TimeRule, 'class_id' | 'timezone' | 'schedule'>;
type Exception = Pick<TimeException, 'class_id' | 'exception_date' | 'type'>;
interface Hours {
  rules: Rule[];
  exceptions: Exception[];
}

/** When it opens again, as the clock on the school's wall will say. */
export interface Opening {
  daysAhead: number;
  /** "2026-12-24" */
  date: string;
  /** "07:30" */
  time: string;
}

/** What holds for a student: the school's hours, and those of the student's classes. */
export function hoursIn(
  { timeRules, timeExceptions }: Platform,
  school_id: string,
  classIds: string[],
): Hours {
  const holds = ({ class_id }: { class_id: string | null }) =>
    !class_id || classIds.includes(class_id);
  return {
    rules: timeRules.all({ school_id }).filter(holds),
    exceptions: timeExceptions.all({ school_id }).filter(holds),
  };
}

/** Date, weekday and time on the wall of a time zone. */
function wallClock(at: number, timeZone: string) {
  const format = new Intl.DateTimeFormat('en-US', {
    timeZone,
    hourCycle: 'h23',
    weekday: 'short',
    year: 'numeric',
    month: '2-digit',
    day: '2-digit',
    hour: '2-digit',
    minute: '2-digit',
  });
  const part = Object.fromEntries(format.formatToParts(at).map(({ type, value }) => [type, value]));
  return {
    date: `${part.year}-${part.month}-${part.day}`,
    day: WEEKDAYS.indexOf(part.weekday) + 1,
    time: `${part.hour}:${part.minute}`,
  };
}

/** When a day begins in schools, in Unix seconds. As with `Date`, months count from 0 and days may run over. */
export function dayBegins(year: number, month: number, day = 1, zone = SCHOOL_ZONE) {
  const utc = Date.UTC(year, month, day);
  const begins = (at: number) => {
    const there = wallClock(at, zone);
    return utc + at - Date.parse(`${there.date}T${there.time}Z`);
  };
  // The clocks may change between the two, and where they do so at midnight, the day has none.
  const about = begins(utc);
  const exact = begins(about);
  return (wallClock(exact, zone).day === (new Date(utc).getUTCDay() || 7) ? exact : about) / 1000;
}

/** When the day begins that lies so many days after a moment. */
export function dayAfter(at: number, days: number, zone: string) {
  const [year, month, day] = wallClock(at * 1000, zone)
    .date.split('-')
    .map(Number);
  return dayBegins(year, month - 1, day + days, zone);
}

/** Where somebody's clock hangs. An account may name a zone that nobody knows here. */
export function zoneOf({ timezone }: Pick<Person, 'timezone'>) {
  try {
    return timezone && wallClock(0, timezone) ? timezone : SCHOOL_ZONE;
  } catch {
    return SCHOOL_ZONE;
  }
}

/**
 * A day comes as its midnight in UTC. What holds until then, or is due on it, does so until it ends for whoever sets it.
 * What would be over from the start is refused.
 */
export function untilIn(c: Context<Visit>, given: unknown): number | null {
  const seconds = Math.floor(Number(given));
  if (!(seconds > 0)) return null;
  const day = new Date(seconds * 1000);
  const until =
    (seconds * 1000) % DAY
      ? seconds
      : dayBegins(
          day.getUTCFullYear(),
          day.getUTCMonth(),
          day.getUTCDate() + 1,
          zoneOf(c.var.person),
        ) - 1;
  if (until * 1000 < Date.now())
    refuse(
      c,
      400,
      '这个日期已经过去，请选今天或以后的日期。',
      'This date has passed. Choose today or a later date.',
    );
  return until;
}

/** "2026-12-24", as it is in schools now. */
export const today = () => wallClock(Date.now(), SCHOOL_ZONE).date;

/** What is said for the class goes before what is said for the school. */
function nearest<T extends { class_id: string | null }>(all: T[]) {
  const own = all.filter(({ class_id }) => class_id);
  return own.length ? own : all;
}

const ALL_DAY = { start: '00:00', end: '24:00' };
const ALWAYS: Rule = {
  class_id: null,
  timezone: SCHOOL_ZONE,
  schedule: { weekly: [{ days: [1, 2, 3, 4, 5, 6, 7], time_ranges: [ALL_DAY] }] },
};

function rangesOn({ date, day }: { date: string; day: number }, rule: Rule, all: Exception[]) {
  // What was said last corrects what was said before.
  const exception = nearest(all.filter(({ exception_date }) => exception_date === date)).at(-1);
  if (exception) return exception.type === 'open' ? [ALL_DAY] : [];
  return rule.schedule.weekly
    .filter(({ days }) => days.includes(day))
    .flatMap(({ time_ranges }) => time_ranges)
    .toSorted((one, other) => one.start.localeCompare(other.start));
}

/** Null while it is open, `undefined` when no opening is in sight. */
function nextOpening(rule: Rule, exceptions: Exception[], at: number): Opening | null | undefined {
  const now = wallClock(at, rule.timezone);
  // A field for a time can't say 24:00.
  const isOpen = rangesOn(now, rule, exceptions).some(
    ({ start, end }) => start <= now.time && (now.time < end || end === '23:59'),
  );
  if (isOpen) return null;
  for (let daysAhead = 0; daysAhead <= AHEAD; daysAhead++) {
    const day = wallClock(at + daysAhead * DAY, rule.timezone);
    const next = rangesOn(day, rule, exceptions).find(
      ({ start, end }) => end > start && (daysAhead > 0 || start > now.time),
    );
    if (next) return { daysAhead, date: day.date, time: next.start };
  }
}

/**
 * Whether students may ask, and if not, when they may again. A class's rules go before the school's, an
 * exception before both; without a rule every hour is open.
 */
export function openingOf({ rules, exceptions }: Hours, at = Date.now()) {
  const held = rules.length ? nearest(rules) : [ALWAYS];
  const openings = held.map((rule) => nextOpening(rule, exceptions, at));
  const [next] = openings
    .filter((opening) => !!opening)
    .toSorted((one, other) => (one.date + one.time).localeCompare(other.date + other.time));
  return { isOpen: openings.includes(null), next };
}
