/*
 * Follows the offer from a finished answer to a filed chat, with the calls to the service replaced
 * and the state of `WrongbookPrompt` read directly. Only the first test mounts the card; the
 * others need no page. Each one opens its own chat, whose texts have to pass `isStudyExchange`, or
 * no offer would appear.
 */
import { tick } from 'svelte';
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import { startWrongbookChatExtraction } from '#api/wrongbook.ts';
import { config, user } from '#app/stores.ts';
import WrongbookPromptCard from '#chat/filing/WrongbookPrompt.svelte';
import { WrongbookPrompt } from '#chat/filing/wrongbookPrompt.svelte.ts';
import { appendMessage, newMessage } from '#chat/record/messageTree.ts';
import { ChatSession } from '#chat/session/chatSession.svelte.ts';
import { fileInWrongbook } from '#conversations/wrongbookFiling.ts';
import { keepJob, keptJob } from '#wrongbook/cleanupJob.ts';

// Spied modules keep their real code, such as the naming of a wrongbook, until a test replaces a
// function.
vi.mock('#api/wrongbook.ts', { spy: true });
vi.mock('#conversations/wrongbookFiling.ts', { spy: true });

function openChat() {
  const session = new ChatSession({ id: 'c1', selectedModels: ['m1'] });
  const question = newMessage(null, { role: 'user', content: '天为什么是蓝的？' });
  // Ten characters six times give 60, above the 40 an answer needs, and 因为 marks it as an
  // explanation.
  const content = '因为蓝光更容易散射。'.repeat(6);
  const answer = newMessage(question.id, { role: 'assistant', content, done: true });
  session.history = appendMessage(appendMessage(session.history, question), answer);
  return { session, answer, prompt: new WrongbookPrompt(session, false) };
}

beforeEach(() => {
  vi.clearAllMocks();
  config.set({ capabilities: { wrongbook: true } } as never);
  // Dismissals are kept per person, so a new id keeps those of one test out of the next.
  user.set({ id: crypto.randomUUID() } as never);
  const wrongbook = { id: 'w1', name: '期中错题', folder_id: 'f1' };
  vi.mocked(fileInWrongbook).mockResolvedValue({ wrongbook, moved: true });
});

test('a question is filed once, and a model goes through it', async () => {
  // Only the cleanup by a model fails; the chat must count as filed all the same.
  vi.mocked(startWrongbookChatExtraction).mockRejectedValue('Offline');
  const { answer, prompt } = openChat();
  const screen = await render(WrongbookPromptCard, { prompt });
  prompt.offer(answer);
  await expect.element(screen.getByRole('button', { name: 'Add to Wrongbook' })).toBeEnabled();
  await prompt.file();
  await tick();

  // The stamp stands for a moment only.
  expect(screen.container.textContent).toContain('期中错题');
  expect(startWrongbookChatExtraction).toHaveBeenCalledWith(
    'w1',
    expect.objectContaining({ model_id: 'm1', chat_ids: ['c1'], save: true }),
  );
  // The card goes when the timer set after filing calls `dismiss`, which also remembers the
  // answer. That is why the second offer below has no effect.
  await expect.element(screen.getByRole('group')).not.toBeInTheDocument();
  prompt.offer(answer);
  expect(prompt.shown).toBe(false);
});

test('the wrongbook tells what came of it, but nothing waits there in vain to be confirmed', async () => {
  vi.mocked(startWrongbookChatExtraction).mockResolvedValue({ job_id: 'new' });
  // A kept job with `save: false` still waits to be confirmed and must not be replaced; one that
  // saves by itself gives way to the new job.
  for (const [waiting, kept] of [
    [{ jobId: 'old', save: true }, 'new'],
    [{ jobId: 'old', save: false }, 'old'],
  ] as const) {
    keepJob('w1', waiting);
    const { answer, prompt } = openChat();
    prompt.offer(answer);
    await prompt.file();
    expect(keptJob('w1')?.jobId).toBe(kept);
  }
});

test('a failure leaves the offer open; who asks on or declines is not asked again', async () => {
  vi.mocked(fileInWrongbook).mockRejectedValue('Offline');
  const { session, answer, prompt } = openChat();
  prompt.offer(answer);
  await prompt.file();
  // The target survives the failure, so the person can try again.
  expect([prompt.shown, prompt.saving, prompt.filedIn]).toEqual([true, false, '']);

  // The new message moves the end of the conversation away from where the offer was made. This
  // hides it without a dismissal, so the same answer can be offered again until `dismiss` is
  // called.
  session.history = appendMessage(session.history, newMessage(answer.id, { role: 'user' }));
  expect(prompt.shown).toBe(false);
  prompt.offer(answer);
  prompt.dismiss();
  prompt.offer(answer);
  expect(prompt.shown).toBe(false);
});
