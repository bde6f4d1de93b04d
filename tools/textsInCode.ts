import { existsSync, readFileSync } from 'node:fs';
import { resolve } from 'node:path';

/**
 * The literal keys that a source looks up or marks for it: `t('Key')`, `t(open ? 'Hide' : 'Show')`,
 * `t(name || 'Unnamed')`, `toast.error('Key')`, `textKey('Key')`, `textKeys({ one: 'Key', two: 'Key' })`.
 */
export function literalKeys(source: string) {
  const found: { key: string; line: number }[] = [];
  for (const call of source.matchAll(/(?<![\w$])(?:t|toast\.error|textKeys?)\(/g)) {
    const before = source.slice(0, call.index).split('\n');
    if (/^\s*(?:\/\/|\/?\*)/.test(before.at(-1)!)) continue;
    const line = before.length;
    const read = call[0] === 'textKeys(' ? tableValues : literalValues;
    for (const key of read(source, call.index + call[0].length)) found.push({ key, line });
  }
  return found;
}

const TOKEN =
  /\s+|'(?:\\.|[^'\\])*'|"(?:\\.|[^"\\])*"|`(?:\\.|[^`\\])*`|[\w$.]+|\?\?|\?\.|\|\||=>|[^]/gy;

const isLiteral = (token: string) => /^(?:['"]|`(?!.*\$\{))/s.test(token);
const unescaped = (text: string) => text.replace(/\\(.)/gs, (_, c) => (c === 'n' ? '\n' : c));
const valueOf = (literal: string) => unescaped(literal.slice(1, -1));

/** The tokens of a call's arguments from `start` to its closing bracket, each with its depth. */
function argumentTokens(source: string, start: number) {
  const tokens: { token: string; depth: number }[] = [];
  TOKEN.lastIndex = start;
  for (let depth = 0, match; (match = TOKEN.exec(source));) {
    const token = match[0];
    if (depth === 0 && token === ')') break;
    if (/^[([{]$/.test(token)) depth++;
    if (/^[)\]}]$/.test(token)) depth--;
    if (token.trim()) tokens.push({ token, depth });
  }
  return tokens;
}

/** The texts that the argument beginning at `start` can have as its value. */
function literalValues(source: string, start: number) {
  const all = argumentTokens(source, start);
  const end = all.findIndex(({ token, depth }) => depth === 0 && token === ',');
  const argument = end < 0 ? all : all.slice(0, end);
  const tokens = ['', ...argument.map(({ token, depth }) => (depth ? '(' : token)), ''];
  return tokens
    .filter(
      (token, at) =>
        isLiteral(token) &&
        ['', '?', ':', '??', '||'].includes(tokens[at - 1]) &&
        ['', ':', '??', '||'].includes(tokens[at + 1]),
    )
    .map(valueOf);
}

/** All texts in a table, except the names of its properties. */
function tableValues(source: string, start: number) {
  const tokens = argumentTokens(source, start).map(({ token }) => token);
  return tokens.filter((token, at) => isLiteral(token) && tokens[at + 1] !== ':').map(valueOf);
}

/** A quoted text can begin at every quote: markup has apostrophes of its own. */
const QUOTED = /(?=(['"`])((?:\\.|(?!\1)[^\\])*)\1)/gs;

/**
 * Those of the keys that stand in the sources, looked up or not, with their plural forms. A key may also
 * be put together there: `Last ${weekday}`, 'Role - ' + role.
 */
export function keysIn(sources: string[], keys: Iterable<string>) {
  const texts = new Set<string>();
  const beginnings = new Set<string>();
  for (const source of sources)
    for (const [, , quoted] of source.matchAll(QUOTED)) {
      const text = unescaped(quoted);
      const [beginning] = text.split('${');
      if (beginning.length < text.length || / [-—] $/.test(text)) beginnings.add(beginning);
      else texts.add(text);
    }
  const composed = [...beginnings].filter((beginning) => /^\w.{4}/.test(beginning));
  return new Set(
    [...keys].filter(
      (key) =>
        texts.has(key.replace(/_(one|other)$/, '')) ||
        composed.some((beginning) => key.startsWith(beginning)),
    ),
  );
}

/** The sources of these files and of all that they load at once; what they load lazily is left out. */
export function sourcesLoadedBy(files: string[], root: string) {
  const sources = new Map<string, string>();
  const load = (file: string) => {
    if (sources.has(file) || !/\.(ts|svelte)$/.test(file) || !existsSync(resolve(root, file)))
      return;
    const source = readFileSync(resolve(root, file), 'utf8');
    sources.set(file, source);
    const imports = /^\s*(?:import|export)\s(?!type\b)[^;'"]*['"]#([^'"]+)['"]/gm;
    for (const [, name] of source.matchAll(imports)) load(`src/${name}`);
  };
  files.forEach(load);
  return [...sources.values()];
}
