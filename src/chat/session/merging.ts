/*
 * Requests one text built from several answers and writes it, piece by piece, into the `merged`
 * field of an existing message. The request carries the parent question, the answer's own model
 * and the cleaned texts; each piece that arrives replaces `merged` with the text so far. However
 * the request ends, the chat is queued for saving.
 */
import { get } from 'svelte/store';
import { generateMoACompletion } from '#api/jobs.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { createCloudTextStream } from '#api/streams.ts';
import { settings } from '#app/stores.ts';
import { cleanOutgoingContent } from '#chat/record/textPreparation.ts';
import { failureText } from '#chat/session/answerDelivery.ts';
import type { LiveChat } from '#chat/session/liveChat.svelte.ts';

/**
 * Streams one text made of several answers into the `merged` of the answer named. Aborting the
 * signal keeps what has arrived; a merge that fails before its first word leaves no empty block.
 */
export async function mergeAnswers(
  session: LiveChat,
  answerId: string,
  texts: string[],
  signal: AbortSignal,
) {
  const answer = session.history.messages[answerId];
  const question = session.history.messages[answer?.parentId ?? ''];
  if (!answer) return;
  const former = answer.merged;
  let content = '';
  session.change(answerId, { merged: { status: true, content } });

  try {
    const token = readSessionToken();
    const prompt = question?.content ?? '';
    const [response, controller] = await generateMoACompletion(
      token,
      answer.model ?? '',
      prompt,
      texts.map(cleanOutgoingContent),
    );
    signal.addEventListener('abort', () => controller.abort());
    // The signal may have fired while the request was awaited, and a listener added afterwards
    // does not hear that.
    if (signal.aborted) controller.abort();
    if (!response.ok) throw await response.json().catch(() => null);

    const split = get(settings).splitLargeChunks !== false;
    for await (const { value, error } of createCloudTextStream(response.body, split)) {
      if (error) throw error;
      // A lone newline before the first word is skipped, so `content` stays empty and the former
      // block can still come back.
      if (!value || (value === '\n' && !content)) continue;
      content += value;
      session.change(answerId, { merged: { status: true, content } });
      session.follow();
    }
  } catch (failure) {
    if (!signal.aborted) session.tell('error', failureText(failure));
  }
  if (!content) session.change(answerId, { merged: former });
  session.saveSoon();
}
