import { parseJson } from '#base/records.ts';
import { upperFirst } from '#base/text.ts';

// A prompt can leave blanks for the person to fill in: `{{topic}}`, or with a field of its own,
// `{{level | select:options=["easy","hard"]:required}}`.

export interface InputVariableSpec {
  /** Kind of the field: "text", "select", "date" and so on. */
  type: string;
  [option: string]: unknown;
}

/** In the order of the form. */
export type InputVariables = Map<string, InputVariableSpec>;

export type VariableValues = Record<string, string | number | boolean>;

const WITH_SPEC = /\{\{\s*([^|}\s]+)\s*\|([^}]+)\}\}/g;
const BARE = /\{\{\s*([^|}\s]+)\s*\}\}/g;
const ANY = /\{\{([^|}]+)(?:\|[^}]*)?\}\}/g;

export function parseInputVariableSpecs(text: string): InputVariables {
  const variables: InputVariables = new Map();
  for (const [, name, spec] of text.matchAll(WITH_SPEC)) variables.set(name, parseSpec(spec));
  for (const [, name] of text.matchAll(BARE))
    if (!variables.has(name)) variables.set(name, { type: 'text' });
  return variables;
}

function parseSpec(text: string): InputVariableSpec {
  const [type = '', ...options] = splitTopLevel(text, ':');
  const entries = options.flatMap((option): [string, unknown][] => {
    const [name, ...value] = splitTopLevel(option, '=');
    if (!name) return [];
    return [[name, value.length ? parseSpecValue(value.join('=').trim()) : true]];
  });
  return { type: type.replace(/^type=/, ''), ...Object.fromEntries(entries) };
}

/** Splits where the separator stands outside quotes and brackets. */
export function splitTopLevel(text: string, separator: string): string[] {
  const pieces: string[] = [];
  let piece = '';
  let escaped = false;
  let quoted = false;
  let depth = 0;
  for (const character of text) {
    if (character === separator && !escaped && !quoted && depth === 0) {
      pieces.push(piece.trim());
      piece = '';
      continue;
    }
    piece += character;
    if (escaped) escaped = false;
    else if (character === '\\') escaped = true;
    else if (character === '"') quoted = !quoted;
    else if (!quoted && /[{[]/.test(character)) depth += 1;
    else if (!quoted && /[}\]]/.test(character)) depth -= 1;
  }
  if (piece.trim()) pieces.push(piece.trim());
  return pieces;
}

function parseSpecValue(value: string): unknown {
  if (/^"[^]*"$/.test(value)) return value.slice(1, -1);
  return /^[{[]/.test(value) ? parseJson(value, value) : value;
}

/** What the form calls a variable: its own label, else its name as words. */
export function variableLabel(name: string, { label }: InputVariableSpec): string {
  if (typeof label === 'string' && label.trim()) return label.trim();
  const words = name
    .replace(/[_-]+/g, ' ')
    .replace(/([a-z\d])([A-Z])/g, '$1 $2')
    .replace(/\s+/g, ' ')
    .trim();
  return upperFirst(words) || name;
}

/** Writes the values over their blanks; blanks without a value stay. */
export function fillVariables(text: string, values: VariableValues): string {
  return text.replace(ANY, (blank, name: string) =>
    Object.hasOwn(values, name.trim()) ? String(values[name.trim()]) : blank,
  );
}
