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
  };
}
