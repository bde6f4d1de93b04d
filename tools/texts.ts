import { globSync, readFileSync } from 'node:fs';
import { relative, resolve } from 'node:path';
import type { Plugin } from 'vite';

/**
 * The texts of the client lie beside the code that shows them, in files named `*.texts.json`:
 * `{ "Key": "中文" }`, or `{ "Key": ["中文", "English"] }` where the key itself is not the English text.
 * They are joined into one catalog a language here.
 */
export type Locale = 'zh-CN' | 'en-US';
type Entry = string | [chinese: string, english: string];

const ROOT = resolve(import.meta.dirname, '..');

export function textFiles(root = ROOT) {
  return globSync('src/**/*.texts.json', { cwd: root })
    .sort()
    .map((file) => resolve(root, file));
}

/** All entries by key. A key that two files give different texts is reported, the first one stays. */
export function readTexts(files = textFiles()) {
  const texts = new Map<string, { zh: string; en: string; file: string }>();
  const conflicts: string[] = [];
  for (const file of files) {
    const entries: Record<string, Entry> = JSON.parse(readFileSync(file, 'utf8'));
    for (const [key, entry] of Object.entries(entries)) {
      const [zh, en] = typeof entry === 'string' ? [entry, ''] : entry;
      const known = texts.get(key);
      if (!known) texts.set(key, { zh, en, file });
      else if (known.zh !== zh || known.en !== en)
        conflicts.push(`"${key}": ${relative(ROOT, known.file)} and ${relative(ROOT, file)}`);
    }
  }
  return { texts, conflicts };
}

export function catalogOf(locale: Locale, files?: string[]) {
  const catalog: Record<string, string> = {};
  for (const [key, { zh, en }] of readTexts(files).texts) {
    const text = locale === 'zh-CN' ? zh : en;
    if (text && text !== key) catalog[key] = text;
  }
  return catalog;
}

/** The literal keys that a source looks up: `t('Key')`, `t(open ? 'Hide' : 'Show')`, `t(name || 'Unnamed')`. */
export function literalKeys(source: string) {
  const found: { key: string; line: number }[] = [];
  for (const call of source.matchAll(/(?<![\w$])t\(/g)) {
    const before = source.slice(0, call.index).split('\n');
    if (/^\s*(?:\/\/|\/?\*)/.test(before.at(-1)!)) continue;
    const line = before.length;
    for (const key of literalValues(source, call.index + call[0].length)) found.push({ key, line });
  }
  return found;
}

const TOKEN =
  /\s+|'(?:\\.|[^'\\])*'|"(?:\\.|[^"\\])*"|`(?:\\.|[^`\\])*`|[\w$.]+|\?\?|\?\.|\|\||=>|[^]/gy;

/** The texts that the argument beginning at `start` can have as its value. */
function literalValues(source: string, start: number) {
  const tokens = [''];
  TOKEN.lastIndex = start;
  for (let depth = 0, match; (match = TOKEN.exec(source));) {
    const token = match[0];
    if (depth === 0 && /^[,)]$/.test(token)) break;
    if (/^[([{]$/.test(token)) depth++;
    if (/^[)\]}]$/.test(token)) depth--;
    if (token.trim()) tokens.push(depth ? '(' : token);
  }
  tokens.push('');
  return tokens
    .filter(
      (token, at) =>
        /^(?:['"]|`(?!.*\$\{))/s.test(token) &&
        ['', '?', ':', '??', '||'].includes(tokens[at - 1]) &&
        ['', ':', '??', '||'].includes(tokens[at + 1]),
    )
    .map((literal) => literal.slice(1, -1).replace(/\\(.)/gs, (_, c) => (c === 'n' ? '\n' : c)));
}

/** Keys of these families, and Chinese ones, are never themselves the English text. */
const NEEDS_ENGLISH =
  /\p{Script=Han}|^(?:Reveru Vu|Moments|Tour|Tour CTA|Tarnis Error|Exam review|Mobile Nav|Mobile Nav Short|Admin Nav|Admin Group|Permission workspace|Delegation Permission|Navigation|Role|Empty scene|Review|Thinking|Wrongbook stamp) [-—] /u;

/** What is wrong with the texts, one line each. */
export function checkTexts(root = ROOT) {
  const { texts, conflicts } = readTexts(textFiles(root));
  const problems = conflicts.map((conflict) => `Two texts for ${conflict}`);
  for (const [key, { en, file }] of texts)
    if (!en && NEEDS_ENGLISH.test(key))
      problems.push(`${relative(root, file)}: no English text for "${key}"`);
  for (const file of globSync('src/**/*.{ts,svelte}', { cwd: root }).sort()) {
    if (file.endsWith('.test.ts')) continue;
    for (const { key, line } of literalKeys(readFileSync(resolve(root, file), 'utf8')))
      if (key && !texts.get(key)?.zh)
        problems.push(`${file}:${line}: no Chinese text for "${key}"`);
  }
  return problems;
}

const PREFIX = 'virtual:catalog/';

/** Serves `virtual:catalog/zh-CN` and `virtual:catalog/en-US`, each a module of its own. */
export function texts(): Plugin {
  return {
    name: 'tarnis-texts',
    resolveId: (id) => (id.startsWith(PREFIX) ? '\0' + id : undefined),
    load(id) {
      if (!id.startsWith('\0' + PREFIX)) return;
      const files = textFiles();
      for (const file of files) this.addWatchFile(file);
      const catalog = catalogOf(id.slice(PREFIX.length + 1) as Locale, files);
      return `export default JSON.parse(${JSON.stringify(JSON.stringify(catalog))});`;
    },
    hotUpdate({ file, type }) {
      if (type !== 'create' || !file.endsWith('.texts.json')) return;
      const { idToModuleMap } = this.environment.moduleGraph;
      return [...idToModuleMap].flatMap(([id, module]) =>
        id.startsWith('\0' + PREFIX) ? module : [],
      );
    },
  };
}
