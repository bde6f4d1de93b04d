import { readFileSync } from 'node:fs';
import { isRecord, now } from '../base/http.ts';

/** Records of the demo world, from `world/<name>.json`. `{ "days_ago": 2 }` is a time, in Unix seconds. */
export function world<T>(name: string): T {
  const text = readFileSync(new URL(`./world/${name}.json`, import.meta.url), 'utf8');
  const today = now();
  return JSON.parse(text, (_, value) =>
    isRecord(value) && typeof value.days_ago === 'number'
      ? Math.round(today - value.days_ago * 86_400)
      : value,
  );
}
