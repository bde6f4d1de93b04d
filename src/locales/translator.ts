import { latest } from '#base/latest.ts';
import { DEFAULT_LOCALE, type Locale } from '#locales/codes.ts';

export type Catalog = Record<string, string>;
export type TextValues = Record<string, unknown>;

/** Looks texts up by their exact key. What no catalog holds shows as its key. */
export class Translator {
  language: Locale = DEFAULT_LOCALE;
  isInitialized = false;
  #wanted = DEFAULT_LOCALE;
  #catalogs: Catalog[] = [];
  /** Browsers take long to make these; few texts have a plural. */
  #plurals?: Intl.PluralRules;
  #load: (locale: Locale) => Promise<Catalog[] | undefined>;
  #onChange: () => void;

  constructor(load: (locale: Locale) => Promise<Catalog[]>, onChange: () => void) {
    this.#load = latest(load);
    this.#onChange = onChange;
  }

  /**
   * Ready once the language's texts are there. Of several changes under way the last one counts; without
   * a language it loads the texts again of the one that was last asked for.
   */
  async change(locale = this.#wanted) {
    this.#wanted = locale;
    const catalogs = await this.#load(locale);
    if (!catalogs) return;
    this.language = locale;
    this.#catalogs = catalogs;
    this.#plurals = undefined;
    this.isInitialized = true;
    this.t = this.#translate();
    this.#onChange();
  }

  #textOf(key: string) {
    for (const catalog of this.#catalogs) if (catalog[key]) return catalog[key];
    return undefined;
  }

  #pluralOf(count: number) {
    this.#plurals ??= new Intl.PluralRules(this.language);
    return this.#plurals.select(count);
  }

  /** Names in a row, with the language's own comma. */
  list(names: readonly string[]): string {
    return names.join(this.language === 'zh-CN' ? '、' : ', ');
  }

  /**
   * A numeric `count` prefers the key's plural form. Values are inserted as they are, never escaped.
   * Without any, the text stays as it stands: it may be somebody's own. A failure reads as its text.
   *
   * Each change of texts makes a new function: what a component derives from it follows.
   */
  t = this.#translate();

  #translate() {
    return (key: string, values?: TextValues): string => {
      const plural =
        typeof values?.count === 'number' && this.#textOf(`${key}_${this.#pluralOf(values.count)}`);
      const text = plural || this.#textOf(key) || String(key);
      if (!values || !text.includes('{{')) return text;
      return text.replace(/\{\{\s*(\w+)\s*\}\}/g, (_, name) => String(values[name] ?? ''));
    };
  }
}
