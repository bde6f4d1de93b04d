/*
 * Checks the mapping of words and figures to tones, one function, value and expected tone per row.
 */
import { expect, test } from 'vitest';
import {
  getDeltaTone,
  getKindTone,
  getLevelTone,
  getRiskStatus,
  getRiskTone,
  getScoreTone,
  getStatusTone,
} from '#components/common/tones.ts';

// Words are compared after trimming, lowercasing and joining with underscores. A risk word that is
// unknown is looked up as a status, hence published. Figures up to 1 are shares: 1 is 100 % and
// lime, but 1.5 is 1.5 % and berry.
test.each([
  [getStatusTone, ' Pending  Review ', 'warning'],
  [getStatusTone, 'IN-PROGRESS', 'processing'],
  [getStatusTone, 'todo', 'neutral'],
  [getStatusTone, undefined, 'neutral'],
  [getKindTone, 'Classroom task', 'sky'],
  [getKindTone, 'constructor', 'neutral'],
  [getRiskStatus, 'stable', 'success'],
  [getRiskStatus, 'published', 'success'],
  [getRiskTone, 'needs-attention', 'warm'],
  [getRiskTone, 'processing', 'neutral'],
  [getScoreTone, 0.59, 'berry'],
  [getScoreTone, '60', 'warm'],
  [getScoreTone, 0.8, 'lime'],
  [getScoreTone, 1, 'lime'],
  [getScoreTone, 1.5, 'berry'],
  [getScoreTone, 0, 'berry'],
  [getScoreTone, '', 'neutral'],
  [getScoreTone, 'abc', 'neutral'],
  [getLevelTone, 0.4, 'warm'],
  [getLevelTone, 39.9, 'berry'],
  [getLevelTone, 0.6, 'accent'],
  [getLevelTone, 80, 'lime'],
  [getDeltaTone, '', 'neutral'],
  [getDeltaTone, '-2', 'berry'],
  [getDeltaTone, 0.01, 'lime'],
])('%o of %o is %s', (toneOf, value, tone) => {
  expect(toneOf(value)).toBe(tone);
});
