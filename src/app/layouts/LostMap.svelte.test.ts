/*
 * Renders the error page for status 401 while no translations are loaded, and checks that its
 * stamp and sign-in link still appear in the stored language.
 */
import { get } from 'svelte/store';
import { expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { errorSceneForStatus } from '#app/errorScenes.ts';
import LostMap from '#app/layouts/LostMap.svelte';
import { i18n } from '#locales/i18n.ts';
import { Translator } from '#locales/translator.ts';

/**
 * A translator whose loader brings an empty list takes over t, so texts found on the screen cannot
 * come from a catalog.
 */
const withoutTexts = new Translator(async () => [], vi.fn());
vi.spyOn(get(i18n), 't').mockImplementation(withoutTexts.t);

test.each([
  ['zh-TW', '图幅 No.401', '去登录'],
  ['en-GB', 'Sheet No.401', 'Sign in'],
])('speaks %s before any catalog has come', async (language, stamp, action) => {
  // The language has to be stored before the page is rendered.
  localStorage.setItem('tn.locale', language);
  const screen = await render(LostMap, {
    scene: errorSceneForStatus(401),
    appName: 'Tarnis',
    signInUrl: '/access?redirect=%2Fexam',
    onHome() {},
  });
  await expect.element(screen.getByText(stamp)).toBeVisible();
  await expect
    .element(screen.getByRole('link', { name: action }))
    .toHaveAttribute('href', '/access?redirect=%2Fexam');
});
