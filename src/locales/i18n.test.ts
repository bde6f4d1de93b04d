/*
 * Starts the language module in a made-up browser and checks which language it ends in and which
 * texts it has. The module keeps its choice, its wanted catalogs and their load in module
 * variables, so the modules are reset before each test and open() imports a new copy. The tests
 * then call the exported functions on that copy and read the translator, the storage and the
 * page's `lang`.
 */
import { get } from 'svelte/store';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

/** Opens the client's language module as a browser with this address, storage and taste would. */
async function open({ search = '', stored = '', languages = ['de-DE'] }) {
  const storage = new Map(stored ? [['tn.locale', stored]] : []);
  // Neither of the two supported codes, so a later match proves that the module has set it.
  const root = { lang: 'en' };
  vi.stubGlobal('document', { documentElement: root });
  vi.stubGlobal('location', { search });
  vi.stubGlobal('navigator', { languages, language: languages[0] });
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, value: string) => storage.set(key, value),
  });
  // Has to come after the stubs: the module looks for `document` while it loads and starts at once
  // if there is one. The call below gets the promise of that same start.
  const locales = await import('#locales/i18n.ts');
  await locales.startLocalisation();
  const language = () => get(locales.i18n).language;
  // `t` is taken once and called again after switches, so it has to answer in the language of that
  // moment.
  return { ...locales, storage, root, language, t: get(locales.i18n).t };
}

beforeEach(() => vi.resetModules());
afterEach(() => {
  vi.unstubAllGlobals();
});

// At the start only the browser's first language counts: 'fr-FR' before 'en-US' gives the default,
// zh-CN. An unknown code in the address or the storage gives the default too, and the next source
// is not asked.
test.each([
  ['zh-CN', {}],
  ['en-US', { languages: ['en-GB', 'zh-CN'] }],
  ['zh-CN', { languages: ['fr-FR', 'en-US'] }],
  ['en-US', { stored: 'en_US', languages: ['zh-CN'] }],
  ['zh-CN', { stored: 'fr', languages: ['en-US'] }],
  ['en-US', { search: '?lang=en-US', stored: 'zh-CN' }],
  ['zh-CN', { search: '?lang=fr', stored: 'en-US' }],
])('starts in %s for %j', async (expected, visitor) => {
  const { language, storage, root } = await open(visitor);
  expect([language(), storage.get('tn.locale'), root.lang]).toEqual([expected, expected, expected]);
});

test('a switch changes every text, and of two at once the last one counts', async () => {
  const { i18n, loadAllTexts, switchLocale, language, storage, t } = await open({});
  // 'Sign in' comes with the visitors' catalog. 'Cancel' isn't loaded yet and shows as its key.
  expect([t('Sign in'), t('Cancel')]).toEqual(['登录', 'Cancel']);
  await loadAllTexts();
  const shown: string[] = [];
  i18n.subscribe((translator) => shown.push(translator.t('Cancel')));
  // The subscriber was called once on subscribing. Of the three switches, to en-US, zh-CN and
  // en-US, just the last may publish, which makes two entries.
  await Promise.all([switchLocale('en'), switchLocale('zh-TW'), switchLocale('en-GB')]);
  expect(shown).toEqual(['取消', 'Cancel']);
  expect([language(), storage.get('tn.locale')]).toEqual(['en-US', 'en-US']);
  await switchLocale('fr');
  expect(t('Cancel')).toBe('取消');
});

test('the first page asks once for all texts, and the next one again when they did not come', async () => {
  let online = false;
  // Unlike `mock`, `doMock` is not lifted to the top of the file, so its factory can read
  // `online`.
  vi.doMock('virtual:catalog/chats/zh-CN', async (load) => {
    if (!online) throw new Error('Offline');
    return load();
  });
  const { i18n, loadAllTexts, t } = await open({});
  await loadAllTexts();
  // The failed catalog counts as empty, since its language is the current one, and the load is
  // forgotten so that the next call tries again.
  expect([t('Sign in'), t('Cancel')]).toEqual(['登录', 'Cancel']);
  online = true;
  await loadAllTexts();
  expect([t('Sign in'), t('Cancel')]).toEqual(['登录', '取消']);

  const changed = vi.fn();
  i18n.subscribe(changed);
  await loadAllTexts();
  // The one call is from subscribing; a load that succeeded is not repeated.
  expect(changed).toHaveBeenCalledTimes(1);
  // Resetting the modules doesn't remove mocks, so this one would reach later tests.
  vi.doUnmock('virtual:catalog/chats/zh-CN');
});

// The first two start in zh-CN and are changed by the pick: 'en' is normalized, and an empty
// service language leads to 'en-GB', which matches by language. In the last two a choice exists,
// so the pick returns at once.
test.each([
  ['en-US', 'the service asks for English', {}, 'en'],
  ['en-US', 'the browser also knows English', { languages: ['fr', 'en-GB'] }, ''],
  ['zh-CN', 'a language was stored', { stored: 'zh-CN' }, 'en-US'],
  ['zh-CN', 'the address names one', { search: '?lang=zh-CN' }, 'en-US'],
])('the first visit ends in %s when %s', async (expected, _, visitor, default_locale) => {
  const { pickInitialLocale, language } = await open(visitor);
  await pickInitialLocale({ default_locale });
  expect(language()).toBe(expected);
});

test('the pick leaves a language alone that the person has chosen before', async () => {
  const { pickInitialLocale, switchLocale, language } = await open({});
  // Changes nothing to be seen, as 'de-DE' already gave zh-CN, but it counts as a choice.
  await switchLocale('zh-CN');
  await pickInitialLocale({ default_locale: 'en-US' });
  expect(language()).toBe('zh-CN');
});

test('a language that can not be loaded leaves the texts as they are, and comes at the next try', async () => {
  let online = false;
  vi.doMock('virtual:catalog/chats/en-US', async (load) => {
    if (!online) throw new Error('Offline');
    return load();
  });
  const { loadAllTexts, switchLocale, language, root, t } = await open({ stored: 'zh-CN' });
  // Makes the chat catalog wanted. Without it a switch would load the visitors' texts alone and
  // never meet the mock.
  await loadAllTexts();
  await expect(switchLocale('en')).rejects.toThrow();
  expect([language(), root.lang, t('Sign in')]).toEqual(['zh-CN', 'zh-CN', '登录']);
  online = true;
  await switchLocale('en');
  expect([language(), root.lang, t('Sign in')]).toEqual(['en-US', 'en-US', 'Sign in']);
  vi.doUnmock('virtual:catalog/chats/en-US');
});
