import { PLATFORM_API_BASE } from '#api/origin.ts';
import { isRecord, type UnknownRecord } from '#base/records.ts';
import { safeWebUrl } from '#base/webUrl.ts';
import type { Tone } from '#components/common/tones.ts';

/** One source with all passages of it that an answer drew on, position for position. */
export interface CitedSource {
  source: { name?: string; url?: string; [field: string]: unknown };
  document: unknown[];
  metadata: (UnknownRecord | undefined)[];
  distances: unknown[];
}

export interface Passage {
  source: CitedSource['source'];
  text: string;
  metadata: UnknownRecord;
  score: unknown;
}

/** The best passage first, where all of them have a score. */
export function passagesOf({ source, document, metadata, distances }: CitedSource): Passage[] {
  const passages = document.map((text, index) => ({
    source,
    text: typeof text === 'string' ? text : '',
    metadata: isRecord(metadata[index]) ? metadata[index] : {},
    score: distances[index],
  }));
  return passages.every(({ score }) => typeof score === 'number')
    ? passages.toSorted((one, other) => Number(other.score) - Number(one.score))
    : passages;
}

/** Where the passage's file, at its page, or its website can be opened. */
export function sourceOpenUrl({ source, metadata }: Passage): string | null {
  const { file_id: file, page } = metadata;
  if (!file) return safeWebUrl(source.url);
  const address = `${PLATFORM_API_BASE}/resources/${encodeURIComponent(String(file))}/content`;
  return typeof page === 'number' ? `${address}#page=${page + 1}` : address;
}

const NOT_IN_A_PAGE = /https?:\/\/|[\u{1f300}-\u{1f9ff}]/u;

/** The same address, which also marks the passage in the page. */
export function sourceContentUrl(passage: Passage): string | null {
  const address = sourceOpenUrl(passage);
  const words = passage.text.split(/\s+/).filter((word) => word && !NOT_IN_A_PAGE.test(word));
  const ends = words.length > 1 ? [words[0], words.at(-1)!] : words;
  const marks = ends.map((word) => word.replace(/\W/g, ''));
  return address && marks.some(Boolean) ? `${address}#:~:text=${marks.join(',')}` : address;
}

export function relevancePercent(score: unknown): number | null {
  if (typeof score !== 'number' || Number.isNaN(score)) return null;
  return Math.round(Math.min(Math.max(score, 0), 1) * 10_000) / 100;
}

export function relevanceTone(percent: number): Tone {
  if (percent >= 80) return 'lime';
  if (percent >= 60) return 'accent';
  return percent >= 40 ? 'warm' : 'berry';
}
