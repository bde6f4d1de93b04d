import { randomUUID } from 'node:crypto';
import { Script } from 'node:vm';
import { now } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { SensitiveWord } from '../records.ts';

const MOST_TIME = 50;
const KEPT_TEXT = 300;

type Wanted = Pick<SensitiveWord, 'word' | 'match_type'>;

const plain = (word: string) => word.replaceAll(/[\\^$.*+?()[\]{}|/]/g, String.raw`\$&`);
const PATTERNS: Record<SensitiveWord['match_type'], (word: string) => string> = {
  contains: plain,
  exact: (word) => String.raw`^\s*${plain(word)}\s*$`,
  prefix: (word) => String.raw`^\s*${plain(word)}`,
  suffix: (word) => String.raw`${plain(word)}\s*$`,
  regex: (word) => word,
};

const replace = new Script('text.replace(new RegExp(pattern, "giu"), () => replacement)');

/** The text with something else in the place of the word. A pattern that takes too long finds nothing. */
export function without({ word, match_type }: Wanted, text: string, replacement: string): string {
  const pattern = PATTERNS[match_type](word);
  // Only patterns of people's own need a watch, which takes a hundred times as long as the text.
  if (match_type !== 'regex') return text.replace(new RegExp(pattern, 'giu'), () => replacement);
  try {
    const result: unknown = replace.runInNewContext(
      { text, pattern, replacement },
      { timeout: MOST_TIME },
    );
    return String(result);
  } catch {
    return text;
  }
}

export function isPattern(word: string) {
  try {
    return Boolean(new RegExp(word, 'giu'));
  } catch {
    return false;
  }
}

interface Place {
  school_id: string;
  class_ids: string[];
  student_user_id: string | null;
}

/**
 * Holds a text against the school's words, and puts on record what was found. Gives the text as it may be
 * sent on; null when it may not.
 */
export function screen(platform: Platform, place: Place, text: string): string | null {
  const { auditEntries, safetyAlerts, sensitiveWords, store } = platform;
  const { school_id, class_ids, student_user_id } = place;
  const found = sensitiveWords
    .all({ school_id, is_active: true })
    .filter(({ class_id }) => !class_id || class_ids.includes(class_id))
    .filter((word) => without(word, text, '\0') !== text);
  if (!found.length) return text;

  const redacted_text = found
    .reduce((left, word) => without(word, left, word.replacement), text)
    .slice(0, KEPT_TEXT);
  const about = { school_id, class_id: class_ids.at(0) ?? null, student_user_id };
  store.together(() => {
    for (const { word, category, level, action } of found) {
      const entry = { id: randomUUID(), ...about, created_at: now() };
      auditEntries.put({ ...entry, action, risk_level: level, redacted_text });
      // One alert for one matter: what follows it stands in the record.
      const same = { school_id, student_user_id, title: word, status: 'open' } as const;
      if (action === 'mask' || safetyAlerts.find(same)) continue;
      safetyAlerts.put({ ...entry, title: word, level, type: category, status: 'open' });
    }
  });
  if (found.some(({ action }) => action === 'block')) return null;
  return found
    .filter(({ action }) => action === 'mask')
    .reduce((left, word) => without(word, left, word.replacement), text);
}
