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

const replace = new Script(
  'texts.map((text) => text.replace(new RegExp(pattern, "giu"), () => replacement))',
);

/** The texts with something else in the place of the word. A pattern that takes too long finds nothing. */
export function without({ word, match_type }: Wanted, texts: string[], replacement: string) {
  const pattern = PATTERNS[match_type](word);
  // Only patterns of people's own need a watch, which takes a hundred times as long as the text.
  if (match_type !== 'regex') {
    const found = new RegExp(pattern, 'giu');
    return texts.map((text) => text.replace(found, () => replacement));
  }
  try {
    const result: string[] = replace.runInNewContext(
      { texts, pattern, replacement },
      { timeout: MOST_TIME },
    );
    return result.map(String);
  } catch {
    return texts;
  }
}

const covered = (words: SensitiveWord[], texts: string[]) =>
  words.reduce((left, word) => without(word, left, word.replacement), texts);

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

type Reach = Pick<Place, 'school_id' | 'class_ids'>;

const wordsFor = ({ sensitiveWords }: Platform, { school_id, class_ids }: Reach) =>
  sensitiveWords
    .all({ school_id, is_active: true })
    .filter(({ class_id }) => !class_id || class_ids.includes(class_id));

/** What goes along with a question, such as earlier ones, as the school lets it out. */
export const cover = (platform: Platform, place: Reach, texts: string[]) =>
  covered(
    wordsFor(platform, place).filter(({ action }) => action !== 'alert'),
    texts,
  );

/**
 * Holds a text against the school's words, and puts on record what was found. Gives the text as it may be
 * sent on; null when it may not. Where somebody only tries the words, nobody has to be alerted.
 */
export function screen(
  platform: Platform,
  place: Place,
  text: string,
  isTrial = false,
): string | null {
  const { auditEntries, safetyAlerts, store } = platform;
  const { school_id, class_ids, student_user_id } = place;
  const found = wordsFor(platform, place).filter((word) => without(word, [text], '\0')[0] !== text);
  if (!found.length) return text;

  const redacted_text = covered(found, [text])[0].slice(0, KEPT_TEXT);
  const about = { school_id, class_id: class_ids.at(0) ?? null, student_user_id };
  store.together(() => {
    for (const { word, category, level, action } of found) {
      const entry = { id: randomUUID(), ...about, created_at: now() };
      auditEntries.put({ ...entry, action, risk_level: level, redacted_text });
      // One alert for one matter: what follows it stands in the record.
      const same = { school_id, student_user_id, title: word, status: 'open' } as const;
      if (isTrial || action === 'mask' || safetyAlerts.find(same)) continue;
      safetyAlerts.put({ ...entry, title: word, level, type: category, status: 'open' });
    }
  });
  if (found.some(({ action }) => action === 'block')) return null;
  const masked = found.filter(({ action }) => action === 'mask');
  return covered(masked, [text])[0];
}
