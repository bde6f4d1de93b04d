import type { Platform } from '../platform.ts';
import type { TimeException, TimeRule } from '../records.ts';

export const SCHOOL_ZONE = 'Asia/Shanghai';
const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun'];
const DAY = 86_400_000;
const AHEAD = 14;

interface Hours {
  rules: Pick<TimeRule, 'class_id' | 'timezone' | 'schedule'>[];
  exceptions: Pick<TimeException, 'class_id' | 'exception_date' | 'type'>[];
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

/** A class's hours go before the school's, an exception before both; without any, every hour is open. */
function rangesOn({ date, day }: ReturnType<typeof wallClock>, { rules, exceptions }: Hours) {
  const ofClass = <T extends { class_id: string | null }>(all: T[]) => {
    const own = all.filter(({ class_id }) => class_id);
    return own.length ? own : all;
  };
  const [exception] = ofClass(exceptions.filter(({ exception_date }) => exception_date === date));
  const allDay = [{ start: '00:00', end: '24:00' }];
  if (exception) return exception.type === 'open' ? allDay : [];
  if (!rules.length) return allDay;
  return ofClass(rules)
    .flatMap(({ schedule }) => schedule.weekly)
    .filter(({ days }) => days.includes(day))
    .flatMap(({ time_ranges }) => time_ranges)
    .toSorted((one, other) => one.start.localeCompare(other.start));
}

/** Null while it is open; otherwise when it opens again, as "2026-12-24 07:30", or "" when that is not in sight. */
export function closedUntil(hours: Hours, at = Date.now()): string | null {
  const zone = hours.rules.at(0)?.timezone ?? SCHOOL_ZONE;
  const { time } = wallClock(at, zone);
  const isOpen = rangesOn(wallClock(at, zone), hours).some(
    ({ start, end }) => start <= time && time < end,
  );
  if (isOpen) return null;
  for (let ahead = 0; ahead <= AHEAD; ahead++) {
    const moment = wallClock(at + ahead * DAY, zone);
    const next = rangesOn(moment, hours).find(({ start }) => ahead > 0 || start > time);
    if (next) return `${moment.date} ${next.start}`;
  }
  return '';
}
