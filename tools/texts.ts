import { globSync, readFileSync } from 'node:fs';
import { relative, resolve } from 'node:path';
import type { Plugin } from 'vite';
import { keysIn, literalKeys, sourcesLoadedBy } from './textsInCode.ts';

/**
 * The texts of the client lie beside the code that shows them, in files named `*.texts.json`:
 * `{ "Key": "中文" }`, or `{ "Key": ["中文", "English"] }` where the key itself is not the English text.
 * They are joined into three catalogs a language here: what the first pages show that visitors meet, what
 * can be read on the page of a chat, and the texts of all other subjects.
 */
export type Locale = 'zh-CN' | 'en-US';
export type Readers = 'visitors' | 'chats' | 'others';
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

/** Where visitors arrive, are sent to or get stuck, and the messages that stand above every page. */
const VISITORS_PAGES = [
  'src/routes/+{layout,error}.svelte',
  'src/routes/**/{access,unavailable}/+page.svelte',
  'src/components/common/ToastHost.svelte',
];

const CHAT_PAGES = [
  'src/routes/+layout.svelte',
  'src/routes/(app)/{,dialogue/*/}+{layout,page}.svelte',
];

/**
 * Visitors get every text that stands in the code which their pages load at once. Over a chat, dialogs and
 * panels open that load later: their texts are there before.
 */
export function catalogOf(readers: Readers, locale: Locale, root = ROOT, files = textFiles(root)) {
  const { texts } = readTexts(files);
  const keysOf = (pages: string[], lazyToo: boolean) =>
    keysIn(sourcesLoadedBy(globSync(pages, { cwd: root }), root, lazyToo), texts.keys());
  const visitors = keysOf(VISITORS_PAGES, false);
  const chats = readers === 'visitors' ? visitors : keysOf(CHAT_PAGES, true);

  const catalog: Record<string, string> = {};
  for (const [key, { zh, en, file }] of texts) {
    const text = locale === 'zh-CN' ? zh : en;
    const isOfChats = chats.has(key) || NEED_NO_CODE.test(file);
    const place = visitors.has(key) ? 'visitors' : isOfChats ? 'chats' : 'others';
    if (place === readers && text && text !== key) catalog[key] = text;
  }
  return catalog;
}

/** Keys of these families, and Chinese ones, are never themselves the English text. */
const NEEDS_ENGLISH =
  /\p{Script=Han}|^(?:Reveru Vu|Moments|Tour|Tour CTA|Tarnis Error|Exam review|Mobile Nav|Mobile Nav Short|Admin Nav|Admin Group|Permission workspace|Delegation Permission|Navigation|Role|Empty scene|Review|Thinking|Wrongbook stamp) [-—] /u;

/** Common words lie ready for the next page; what services send stands in no code of ours. */
const NEED_NO_CODE = /(common|fromServices)\.texts\.json$/;

/** What is wrong with the texts, one line each. */
export function checkTexts(root = ROOT) {
  const { texts, conflicts } = readTexts(textFiles(root));
  const problems = conflicts.map((conflict) => `Two texts for ${conflict}`);
  const sources = globSync('src/**/*.{ts,svelte}', {
    cwd: root,
    exclude: ['**/*.test.ts', '**/fixtures/**'],
  })
    .sort()
    .map((file) => ({ file, source: readFileSync(resolve(root, file), 'utf8') }));
  for (const { file, source } of sources)
    for (const { key, line } of literalKeys(source))
      if (key && !texts.get(key)?.zh)
        problems.push(`${file}:${line}: no Chinese text for "${key}"`);

  const emojiGroups = readFileSync(resolve(root, 'tools/emojis.ts'), 'utf8');
  const used = keysIn([emojiGroups, ...sources.map(({ source }) => source)], texts.keys());
  for (const [key, { en, file }] of texts) {
    const place = relative(root, file);
    if (!en && NEEDS_ENGLISH.test(key)) problems.push(`${place}: no English text for "${key}"`);
    if (!used.has(key) && !NEED_NO_CODE.test(file))
      problems.push(`${place}: nobody shows "${key}"`);
  }
  return problems;
}

const PREFIX = 'virtual:catalog/';

/** Serves `virtual:catalog/visitors/zh-CN` and its kind, each a module of its own. */
export function texts(): Plugin {
  let isBuild = false;
  return {
    name: 'tarnis-texts',
    configResolved({ command }) {
      isBuild = command === 'build';
    },
    resolveId: (id) => (id.startsWith(PREFIX) ? '\0' + id : undefined),
    load(id) {
      if (!id.startsWith('\0' + PREFIX)) return;
      // Nobody who uses Tarnis sees the gallery.
      const files = textFiles().filter((file) => !isBuild || !/src\W+gallery/.test(file));
      for (const file of files) this.addWatchFile(file);
      const [readers, locale] = id.slice(PREFIX.length + 1).split('/') as [Readers, Locale];
      const catalog = catalogOf(readers, locale, ROOT, files);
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
