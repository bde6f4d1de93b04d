/*
 * Renders the lazy view in a browser and checks that its early text reads like the full view,
 * first with bold words and a formula, then with words alone, and last with short options in a
 * span.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-svelte';
import LazyMarkdown from '#content/LazyMarkdown.svelte';
import Markdown from '#content/Markdown.svelte';

test('a text can be read before its formulas are laid out, and words alone look as in the view', async () => {
  const screen = await render(LazyMarkdown, {
    id: 'a',
    content: '**解**：$x^2$ 是 4。\n\n所以有两个根。\n一正一负。',
  });
  expect(screen.container.innerText).toMatch(/解：.*是 4。\s*所以有两个根。\n一正一负。/);
  // Bold markup comes later than the text, so it is polled for, while the text above is read right
  // after rendering.
  await expect.poll(() => screen.container.querySelector('strong')).not.toBeNull();

  const words = {
    id: 'b',
    content: '要从两方面看。成功之处：推翻了清王朝，结束了两千多年的君主专制制度。',
  };
  for (const paragraphTag of ['p', 'span'] as const) {
    const [late, full] = [
      await render(LazyMarkdown, { ...words, paragraphTag }),
      await render(Markdown, { ...words, paragraphTag }),
    ];
    expect(late.container.innerText).toBe(full.container.innerText);
    // The same text could still wrap or space its lines differently; the height shows that.
    expect(late.container.offsetHeight).toBe(full.container.offsetHeight);
  }
});

test.each([
  ['<br>', '<br>'],
  ['<p>', '<p>'],
  ['<a href="a.cn">学校</a>', '<a href="a.cn">学校</a>'],
  ['<u>apple</u>', 'apple'],
  ['<p>向上</p>', '向上'],
  ['水：H<sub>2</sub>O', '水：H2O'],
  ['- 5 + 9 = ?', '- 5 + 9 = ?'],
])('the option %s reads %s', async (content, text) => {
  const { container } = await render(LazyMarkdown, { content, paragraphTag: 'span' });
  await expect.poll(() => container.querySelector('[data-fade]')?.textContent?.trim()).toBe(text);
});
