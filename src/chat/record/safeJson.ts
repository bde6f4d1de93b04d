import type { UnknownRecord } from '#base/records.ts';

const MAX_DEPTH = 6;
export const MAX_ENTRIES = 100;
const MAX_FIELDS = 80;
const UNSAFE_FIELDS = new Set(['__proto__', 'constructor', 'prototype']);

/**
 * A copy that is safe to show and to write as JSON, whatever a stored chat or the service holds:
 * bounded in depth and size, without circles. What has no JSON form gives undefined.
 */
export function toSafeJson(value: unknown): unknown {
  return copyValue(value, 0, new Set());
}

function copyValue(value: unknown, depth: number, met: Set<object>): unknown {
  if (value === null || typeof value === 'string' || typeof value === 'boolean') return value;
  if (typeof value === 'number') return Number.isFinite(value) ? value : String(value);
  if (typeof value !== 'object') return undefined;
  if (depth >= MAX_DEPTH) return '[Truncated]';
  if (met.has(value)) return '[Circular]';
  met.add(value);
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? '' : value.toISOString();
  if (value instanceof Error) return { name: value.name, message: value.message };
  if (Array.isArray(value)) {
    const copy = value.slice(0, MAX_ENTRIES).map((entry) => copyValue(entry, depth + 1, met));
    if (value.length > MAX_ENTRIES) copy.push('[Truncated]');
    return copy.filter((entry) => entry !== undefined);
  }
  return copyFields(value, depth, met);
}

function copyFields(value: object, depth: number, met: Set<object>) {
  let fields: string[];
  try {
    fields = Object.keys(value);
  } catch {
    return '[Unavailable]';
  }
  const copy: UnknownRecord = {};
  for (const field of fields.slice(0, MAX_FIELDS)) {
    if (UNSAFE_FIELDS.has(field)) continue;
    const entry = copyValue(readField(value, field), depth + 1, met);
    if (entry !== undefined) copy[field] = entry;
  }
  if (fields.length > MAX_FIELDS) copy.__truncated__ = true;
  return copy;
}

/** A field that refuses to be read counts as absent. */
function readField(value: object, field: string): unknown {
  try {
    return (value as UnknownRecord)[field];
  } catch {
    return undefined;
  }
}

/** The JSON text of the safe copy, "" where there is none. Equal texts mean equal to the eye. */
export function safeJsonStringify(value: unknown, indent?: number): string {
  try {
    return JSON.stringify(toSafeJson(value), null, indent) ?? '';
  } catch {
    return '';
  }
}
