import { existsSync, readFileSync } from 'node:fs';
import { resolve } from 'node:path';

const CALL = /(?<![\w$])(?:t|translate|page|toast\.error|toErrorMessage|Failure|textKeys?)\(/g;

/**
 * The literal keys that a source looks up, `t('Key')`, `t(open ? 'Hide' : 'Show')`, `t(name || 'Unnamed')`;
 * hands over to be shown, `toast.error('Key')`, `toErrorMessage(failure, 'Key')`, `new Failure('Key')`;
 * or marks, `textKey('Key')`, `textKeys({ one: 'Key', two: 'Key' })`, and a route's title, `page('Key')`.
 */
export function literalKeys(source: string) {
  const found: { key: string; line: number }[] = [];
  for (const call of source.matchAll(CALL)) {
    const before = source.slice(0, call.index).split('\n');
    if (/^\s*(?:\/\/|\/?\*)/.test(before.at(-1)!)) continue;
    const [first, second = []] = argumentsAt(source, call.index + call[0].length);
    const keys =
      call[0] === 'textKeys('
        ? tableValues(first)
        : literalValues(call[0] === 'toErrorMessage(' ? second : first);
    for (const key of keys) found.push({ key, line: before.length });
  }
  return found;
}

const TOKEN =
  /\s+|'(?:\\.|[^'\\])*'|"(?:\\.|[^"\\])*"|`(?:\\.|[^`\\])*`|[\w$.]+|\?\?|\?\.|\|\||=>|[^]/gy;

const isLiteral = (token: string) => /^(?:['"]|`(?!.*\$\{))/s.test(token);
const unescaped = (text: string) => text.replace(/\\(.)/gs, (_, c) => (c === 'n' ? '\n' : c));
const valueOf = (literal: string) => unescaped(literal.slice(1, -1));

interface Token {
  text: string;
  /** How many brackets of the argument stand open. */
  depth: number;
}

/** The arguments of the call whose brackets open before `start`, as tokens. */
function argumentsAt(source: string, start: number) {
  const args: Token[][] = [[]];
  TOKEN.lastIndex = start;
  for (let depth = 0, match; (match = TOKEN.exec(source));) {
    const text = match[0];
    if (depth === 0 && text === ')') break;
    if (/^[([{]$/.test(text)) depth++;
    if (/^[)\]}]$/.test(text)) depth--;
    if (depth === 0 && text === ',') args.push([]);
    else if (text.trim()) args.at(-1)!.push({ text, depth });
  }
  return args;
}

/** The texts that an argument can have as its value. */
function literalValues(argument: Token[]) {
  const tokens = ['', ...argument.map(({ text, depth }) => (depth ? '(' : text)), ''];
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
const tableValues = (table: Token[]) =>
  table
    .filter(({ text }, at) => isLiteral(text) && table[at + 1]?.text !== ':')
    .map(({ text }) => valueOf(text));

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

const IMPORT = /^\s*(?:import|export)\s(?!type\b)[^;'"]*['"]#([^'"]+)['"]/gm;
const LAZY_IMPORT = /\bimport\(\s*['"]#([^'"]+)['"]/g;

/** The sources of these files and of all that they load at once, or also of what they load later. */
export function sourcesLoadedBy(files: string[], root: string, lazyToo = false) {
  const sources = new Map<string, string>();
  const load = (file: string) => {
    if (sources.has(file) || !/\.(ts|svelte)$/.test(file) || !existsSync(resolve(root, file)))
      return;
    const source = readFileSync(resolve(root, file), 'utf8');
    sources.set(file, source);
    for (const [, name] of source.matchAll(IMPORT)) load(`src/${name}`);
    if (lazyToo) for (const [, name] of source.matchAll(LAZY_IMPORT)) load(`src/${name}`);
  };
  files.forEach(load);
  return [...sources.values()];
}
