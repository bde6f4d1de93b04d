const SECONDS = { s: 1, m: 60, h: 3600, d: 86_400, w: 604_800 };

/** "30m", "10d" and the like in seconds; "-1" is no limit, and nothing else can be read. */
export function lifetimeOf(duration: string): number | null | undefined {
  if (duration.trim() === '-1') return null;
  const [, amount, unit] = /^(\d+(?:\.\d+)?)\s*([smhdw])$/.exec(duration.trim()) ?? [];
  return Math.round(Number(amount) * SECONDS[unit as keyof typeof SECONDS]) || undefined;
}
