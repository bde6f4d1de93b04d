/*
 * Presses the heart of a rendered card twice while its like call is held open, so the test decides
 * when that call settles and can look at the heart before and after.
 */
import { expect, test } from 'vitest';
import { render } from 'vitest-browser-svelte';
import MomentCard from '#community/feed/MomentCard.svelte';
import { switchLocale } from '#locales/i18n.ts';

test('a heart is red as soon as it is pressed, and pale again when the service has not heard of it', async () => {
  await switchLocale('en-US');
  const person = { id: 'anna', nickname: 'Anna', avatar: '' };
  const moment = {
    id: 'm1',
    userId: 'ben',
    content: '',
    images: [],
    createdAt: 1,
    likes: [],
    comments: [],
  };
  const answers: (() => void)[] = [];
  const onLike = () => new Promise<void>((answer) => answers.push(answer));
  const screen = await render(MomentCard, { moment, currentUser: person, onLike });
  const heart = screen.getByRole('button', { name: /like/i });
  await heart.click();
  await expect.element(heart).toHaveAttribute('aria-pressed', 'true');
  await heart.click();
  // The second press, made while the first is still pending, sends nothing.
  expect(answers).toHaveLength(1);
  // The moment still has no likes, so the settled call leaves nothing to keep the heart red.
  answers[0]();
  await expect.element(heart).toHaveAttribute('aria-pressed', 'false');
});
