import { isRecord, type UnknownRecord } from '#base/records.ts';

const MAX_DEPTH = 6;
const MAX_PARTS = 5000;

/** Parts of a message that are no text to read. */
const SILENT_PARTS = new Set([
  'analysis',
  'audio',
  'code_interpreter',
  'image',
  'image_url',
  'input_audio',
  'input_image',
  'reasoning',
  'thinking',
  'tool_call',
  'tool_calls',
  'tool_result',
]);
const WRAPPER_PARTS = new Set(['content', 'message', 'output_text', 'text']);

/** The text form of a text, number or boolean; anything else gives the fallback. */
export function textOf(value: unknown, fallback = ''): string {
  if (typeof value === 'string') return value;
  return typeof value === 'number' || typeof value === 'boolean' ? String(value) : fallback;
}

/** The plain text of a message's content, which may be a text, a part or a list of parts. */
export function messageContentText(content: unknown): string {
  try {
    return partText(content, 0, true, new Set());
  } catch {
    return textOf(content);
  }
}

function partText(part: unknown, depth: number, mayWrap: boolean, met: Set<object>): string {
  if (typeof part !== 'object' || part === null) return textOf(part);
  if (depth >= MAX_DEPTH || met.has(part)) return '';
  met.add(part);
  if (Array.isArray(part)) {
    const texts = part.slice(0, MAX_PARTS).map((entry) => partText(entry, depth + 1, false, met));
    return texts.filter(Boolean).join('\n');
  }
  const record = part as UnknownRecord;
  const type = textOf(record.type).toLowerCase();
  if (SILENT_PARTS.has(type)) return '';
  for (const field of ['text', 'output_text', 'refusal']) {
    const text = isRecord(record[field]) ? record[field].value : record[field];
    if (typeof text === 'string' && text) return text;
  }
  return mayWrap || WRAPPER_PARTS.has(type) ? partText(record.content, depth + 1, true, met) : '';
}
