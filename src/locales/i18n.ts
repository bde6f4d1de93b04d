import { on } from 'svelte/events';
import { writable, type Readable } from 'svelte/store';
import visitorsEnglish from 'virtual:catalog/visitors/en-US';
import visitorsChinese from 'virtual:catalog/visitors/zh-CN';
import { STORAGE_KEYS, migrateLegacyStorageKeys } from '#app/storageKeys.ts';
import { localStore } from '#base/browserStorage.ts';
import {
  isSupportedLocale,
  normalizeLocale,
  pickSupportedLanguage,
  type Locale,
} from '#locales/codes.ts';
import { Translator, type Catalog } from '#locales/translator.ts';

export { isSupportedLocale, normalizeLocale, pickSupportedLanguage, type Locale };

const inBrowser = typeof document !== 'undefined';

/**
 * What visitors' pages show is little and comes with their code. What can be read on the page of a chat
 * loads with the first one, and the texts of all other subjects with the first of their pages.
 */
const CATALOGS = {
  'en-US': [
    async () => ({ default: visitorsEnglish }),
    () => import('virtual:catalog/chats/en-US'),
    () => import('virtual:catalog/others/en-US'),
  ],
  'zh-CN': [
    async () => ({ default: visitorsChinese }),
    () => import('virtual:catalog/chats/zh-CN'),
    () => import('virtual:catalog/others/zh-CN'),
  ],
};

/** How many of the catalogs are wanted by now, and their load. */
let wanted = 1;
let loading: Promise<void> | undefined;

/**
 * What can't be loaded shows as its keys; the next page and the next change of language try again. Another
 * language that doesn't come whole leaves the page in the one that it has.
 */
async function loadCatalogs(locale: Locale): Promise<Catalog[]> {
  const parts = CATALOGS[locale].slice(0, wanted).map(async (load) => {
    try {
      return (await load()).default;
    } catch (failure) {
      loading = undefined;
      if (translator.isInitialized && locale !== translator.language) throw failure;
      return {};
    }
  });
  return Promise.all(parts);
}

const translator = new Translator(loadCatalogs, () => {
  // Not where a switch has waited: another load may overtake its own.
  if (inBrowser) document.documentElement.lang = translator.language;
  published.set(translator);
});
const published = writable(translator);

/** Every visible text: `$i18n.t('English source text', { name })`. */
export const i18n: Readable<Translator> = published;

/** For when the same texts have other words to say: how long ago something was, or on which day. */
export const writeTextsAnew = () => published.set(translator);

/** Whether the person has a say in the language already, by an earlier visit, the address or a switch. */
let chosen = false;
let start: Promise<Translator> | undefined;

/** Starts once; the address beats the stored choice, and that beats the browser's first language. */
export function startLocalisation(): Promise<Translator> {
  start ??= inBrowser ? startInBrowser() : Promise.resolve(translator);
  return start;
}

async function startInBrowser() {
  migrateLegacyStorageKeys();
  const choice =
    new URLSearchParams(location.search).get('lang') || localStore.read(STORAGE_KEYS.locale);
  chosen = Boolean(choice);
  const locale = normalizeLocale(choice || navigator.languages[0]);
  storeLocale(locale);
  await translator.change(locale);
  return translator;
}

/** Every page but a visitor's waits for its texts, beside the load of its code. Later switches load them, too. */
function loadTexts(catalogs: number): Promise<void> {
  if (catalogs > wanted) {
    wanted = catalogs;
    loading = undefined;
  }
  loading ??= inBrowser ? translator.change().catch(() => {}) : Promise.resolve();
  return loading;
}
export const loadChatTexts = () => loadTexts(2);
export const loadAllTexts = () => loadTexts(3);

/** Fails when the texts can't be loaded. The language is kept for the next visit all the same. */
export async function switchLocale(code: string) {
  chosen = true;
  await startLocalisation();
  const locale = normalizeLocale(code);
  storeLocale(locale);
  await translator.change(locale);
}

/** Goes along when another window of this device changes the language. */
export const followLocale = (): (() => void) =>
  on(window, 'storage', ({ key, newValue }) => {
    if (key === STORAGE_KEYS.locale && newValue) void switchLocale(newValue).catch(() => {});
  });

export function storeLocale(code: string) {
  if (inBrowser && localStore.read(STORAGE_KEYS.locale) !== code)
    localStore.write(STORAGE_KEYS.locale, code);
}

const LANGUAGES: { code: Locale; title: string }[] = [
  { code: 'en-US', title: 'English' },
  { code: 'zh-CN', title: '中文' },
];

/** The languages to choose from, each under its own name. */
export async function listLocales() {
  return LANGUAGES;
}

/**
 * On a first visit the service's own language counts, else the best match of all that the browser prefers.
 * Nobody is to see the page change its language: this doesn't wait for an idle moment.
 */
export async function pickInitialLocale(config?: { default_locale?: string | null } | null) {
  if (chosen) return;
  const preferred = navigator.languages.length ? navigator.languages : [navigator.language];
  const picked = config?.default_locale || pickSupportedLanguage(LANGUAGES, preferred, 'en-US');
  await switchLocale(picked).catch(() => {});
}

if (inBrowser) void startLocalisation();
