import type { HttpBindings } from '@hono/node-server';
import type { Context } from 'hono';
import { streamSSE } from 'hono/streaming';
import { isRecord, type Json } from '../base/http.ts';
import { type AnswerPiece, applyPiece, BrokenOff, messageOf, textChunk } from './pieces.ts';
import type { Question } from './question.ts';

type Ask = (signal: AbortSignal) => AsyncIterable<AnswerPiece>;

/** Sends an answer in the response itself, while it is written. */
export function streamAnswer(c: Context, ask: Ask) {
  return streamSSE(c, async (stream) => {
    const stop = new AbortController();
    stream.onAbort(() => stop.abort());
    try {
      for await (const piece of ask(stop.signal)) {
        const event = typeof piece === 'string' ? textChunk(piece) : piece;
        // A stream carries text, sources and usage; everything else needs the live connection.
        if (event.type === 'chat:completion') {
          await stream.writeSSE({ data: JSON.stringify(event.data) });
        }
      }
      await stream.writeSSE({ data: '[DONE]' });
    } catch (error) {
      if (error instanceof BrokenOff) (c.env as HttpBindings).outgoing.destroy();
      else if (!stop.signal.aborted) {
        await stream.writeSSE({ data: JSON.stringify({ error: { message: messageOf(error) } }) });
      }
    }
  });
}

/** Waits for the answer and gives it back as the message that a page would hold. */
export async function wholeAnswer(ask: Ask, signal: AbortSignal) {
  const message: Json = { content: '' };
  for await (const piece of ask(signal)) applyPiece(message, piece);
  return message;
}

export function completionOf({ model, messageId }: Question, message: Json) {
  const { content, sources, usage } = message;
  return {
    id: messageId,
    model,
    choices: [{ index: 0, message: { role: 'assistant', content }, finish_reason: 'stop' }],
    ...(isRecord(usage) && { usage }),
    ...(Array.isArray(sources) && { sources }),
  };
}
