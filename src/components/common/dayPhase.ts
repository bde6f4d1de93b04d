/** The local date as digits: 20261009 for the 9th of October 2026. A seed that lasts a day. */
export function getDayNumber(date = new Date()): number {
  return date.getFullYear() * 10000 + (date.getMonth() + 1) * 100 + date.getDate();
}

export function getDayPhase(date = new Date()): 'dawn' | 'day' | 'dusk' | 'night' {
  const hour = date.getHours() + date.getMinutes() / 60;
  if (hour >= 5 && hour < 8) return 'dawn';
  if (hour >= 8 && hour < 17) return 'day';
  return hour >= 17 && hour < 19.5 ? 'dusk' : 'night';
}
