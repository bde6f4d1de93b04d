import { Hono } from 'hono';
import { completionOf, streamAnswer, wholeAnswer } from '../answers/delivery.ts';
import { answerOf } from '../answers/models.ts';
import { messageOf } from '../answers/pieces.ts';
import { chatOf, readQuestion } from '../answers/question.ts';
import { active, bodyOf, speaksChinese, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import { obeySchool } from '../school/aiAccess.ts';

/** Chat completions, in the three ways that the client asks for them. */
export function runtime(platform: Platform) {
  return new Hono<Visit>().use(active).post('/chat/completions', async (c) => {
    const { person } = c.var;
    const question = readQuestion(c.var, await bodyOf(c), speaksChinese(c));
    obeySchool(c, platform, question);
    const ask = (signal: AbortSignal) => answerOf(platform, question, signal);

    if (!question.body.stream) {
      try {
        const message = await wholeAnswer(ask, c.req.raw.signal);
        void platform.answers.addAfterthoughts(question, message);
        return c.json(completionOf(question, message));
      } catch (error) {
        return c.json({ error: { message: messageOf(error) } });
      }
    }
    // A phone that wakes up still names the connection it had. It reads in the chat what it misses.
    const isHeard =
      platform.realtime.belongs(question.socketId, person.id) ||
      (question.socketId && chatOf(platform, question));
    if (question.messageId && isHeard) {
      return c.json({ task_id: platform.answers.start(question) });
    }
    return streamAnswer(c, ask);
  });
}
