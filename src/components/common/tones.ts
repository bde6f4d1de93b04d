/** The colours of cards, chips, bars and badges. Elements carry one as `data-tone`. */
export type Tone = 'accent' | 'sky' | 'lime' | 'warm' | 'berry' | 'violet' | 'rose' | 'neutral';

/** How a piece of work stands. Chips and status badges carry it as `data-status`. */
export type StatusTone = 'success' | 'processing' | 'warning' | 'error' | 'disabled' | 'neutral';

/** Colours for data series and people, in the order in which they are handed out. */
export const TONE_SERIES_COLORS = [
  '#07c160',
  '#2563eb',
  '#4d7c0f',
  '#b45309',
  '#b4234b',
  '#7c3aed',
  '#0f8f8a',
  '#6b8e23',
] as const;

/** `In Progress`, `in-progress` and `IN_PROGRESS` are one word. */
export function normalizeToneKey(value: unknown): string {
  return String(value ?? '')
    .trim()
    .toLowerCase()
    .replace(/\s+/g, '_')
    .replaceAll('-', '_');
}

function wordsOf<T extends string>(groups: Partial<Record<T, string>>): Map<string, T> {
  const entries = Object.entries(groups) as [T, string][];
  return new Map(entries.flatMap(([tone, words]) => words.split(' ').map((word) => [word, tone])));
}

// The stylesheet groups the same words, so that a page may pass on what the service says.
const STATUS_WORDS = wordsOf<StatusTone>({
  success: 'success completed complete done submitted published approved active visible pass ready',
  processing: 'processing in_progress running loading generating uploading syncing reviewing',
  warning:
    'warning pending draft today upcoming overdue open queued pending_review pending_invite needs_attention medium',
  error: 'error failed failure rejected invalid high critical needs_correction',
  disabled: 'disabled hidden deleted archived locked expired cancelled canceled',
});

const KIND_WORDS = wordsOf<Tone>({
  sky: 'homework assignment classroom classroom_task',
  berry: 'exam quiz test review',
  lime: 'course lesson section',
  warm: 'wrongbook mistake weak_point',
  accent: 'practice study knowledge',
  violet: 'announcement notification message',
});

const RISK_WORDS = wordsOf<StatusTone>({
  error: 'high critical',
  warning: 'medium warning needs_attention',
  success: 'low stable',
});

const RISK_TONES: Partial<Record<StatusTone, Tone>> = {
  error: 'berry',
  warning: 'warm',
  success: 'lime',
};

export function getStatusTone(value: unknown): StatusTone {
  return STATUS_WORDS.get(normalizeToneKey(value)) ?? 'neutral';
}

/** The tone of a kind of work: a homework, an exam, a mistake. */
export function getKindTone(value: unknown): Tone {
  return KIND_WORDS.get(normalizeToneKey(value)) ?? 'neutral';
}

export function getRiskStatus(value: unknown): StatusTone {
  const key = normalizeToneKey(value);
  return RISK_WORDS.get(key) ?? getStatusTone(key);
}

export function getRiskTone(value: unknown): Tone {
  return RISK_TONES[getRiskStatus(value)] ?? 'neutral';
}

/** Shares of one (0.75) and percentages (75) both occur; null where there is no figure. */
function percentOf(value: unknown): number | null {
  if (value === null || value === undefined || value === '') return null;
  const number = Number(value);
  if (!Number.isFinite(number)) return null;
  return number <= 1 ? number * 100 : number;
}

export function getScoreTone(value: unknown): Tone {
  const percent = percentOf(value);
  if (percent === null) return 'neutral';
  if (percent < 60) return 'berry';
  return percent < 80 ? 'warm' : 'lime';
}

/** The tone of a mastery level or of a source's relevance. */
export function getLevelTone(value: unknown): Tone {
  const percent = percentOf(value);
  if (percent === null) return 'neutral';
  if (percent >= 80) return 'lime';
  if (percent >= 60) return 'accent';
  return percent >= 40 ? 'warm' : 'berry';
}

/** The tone of a change: more is good, less is not. */
export function getDeltaTone(value: unknown): Tone {
  const change = Number(value ?? 0);
  if (!Number.isFinite(change) || change === 0) return 'neutral';
  return change > 0 ? 'lime' : 'berry';
}
