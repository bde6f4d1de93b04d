import { Hono } from 'hono';
import { streamSSE } from 'hono/streaming';
import { answerOf } from '../answers/models.ts';
import { applyPiece, textChunk } from '../answers/pieces.ts';
import { type Question, readQuestion } from '../answers/question.ts';
import { active, bodyOf, isRecord, type Json, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';

/** Chat completions, in the three ways that the client asks for them. */
export function runtime(platform: Platform) {
  return new Hono<Visit>().use(active).post('/chat/completions', async (c) => {
    const body = await bodyOf(c);
    const question = readQuestion(c.var.person, body);
    if (!body.stream) return c.json(await wholeAnswer(platform, question, c.req.raw.signal));
    if (question.messageId && platform.realtime.belongs(question.socketId, question.person.id)) {
      return c.json({ task_id: platform.answers.start(question) });
    }
    return streamSSE(c, async (stream) => {
      const stop = new AbortController();
      stream.onAbort(() => stop.abort());
      try {
        for await (const piece of answerOf(platform, question, stop.signal)) {
          const event = typeof piece === 'string' ? textChunk(piece) : piece;
          // A plain stream carries text, sources and usage; the other events need a socket.
          if (event.type === 'chat:completion')
            await stream.writeSSE({ data: JSON.stringify(event.data) });
        }
        await stream.writeSSE({ data: '[DONE]' });
      } catch (error) {
        if (stop.signal.aborted) return;
        await stream.writeSSE({ data: JSON.stringify({ error: { message: messageOf(error) } }) });
      }
    });
  });
}

async function wholeAnswer(platform: Platform, question: Question, signal: AbortSignal) {
  const message: Json = { role: 'assistant', content: '' };
  try {
    for await (const piece of answerOf(platform, question, signal)) applyPiece(message, piece);
  } catch (error) {
    return { error: { message: messageOf(error) } };
  }
  const { content, sources, usage } = message;
  return {
    id: question.messageId,
    model: question.model,
    choices: [{ index: 0, message: { role: 'assistant', content }, finish_reason: 'stop' }],
    ...(isRecord(usage) && { usage }),
    ...(Array.isArray(sources) && { sources }),
  };
}

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error));
