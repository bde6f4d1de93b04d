import { type Context, Hono } from 'hono';
import { completionOf, streamAnswer, wholeAnswer } from '../answers/delivery.ts';
import { answerOf } from '../answers/models.ts';
import { messageOf } from '../answers/pieces.ts';
import { type Question, readQuestion } from '../answers/question.ts';
import { active, bodyOf, refuse, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import { refusalOf, studentPlaces } from '../school/aiAccess.ts';
import { screen } from '../school/safety.ts';

/** Chat completions, in the three ways that the client asks for them. */
export function runtime(platform: Platform) {
  return new Hono<Visit>().use(active).post('/chat/completions', async (c) => {
    const { person, token } = c.var;
    const question = readQuestion(person, token, await bodyOf(c));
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
    if (question.messageId && platform.realtime.belongs(question.socketId, person.id)) {
      return c.json({ task_id: platform.answers.start(question) });
    }
    return streamAnswer(c, ask);
  });
}

/** A student's school says when to ask, and what not. */
function obeySchool(c: Context, platform: Platform, question: Question) {
  const { person, messages } = question;
  const refusal = refusalOf(platform, person);
  if (refusal) refuse(c, 403, ...refusal.text);
  const asked = messages.findLast(({ role }) => role === 'user');
  if (!asked) return;
  for (const { school_id, class_ids } of studentPlaces(platform, person)) {
    const place = { school_id, class_ids, student_user_id: person.id };
    const text = screen(platform, place, asked.content);
    if (text === null) {
      return refuse(
        c,
        403,
        '这段话里有学校不允许发送的内容，请修改后再发。',
        'Your school does not allow part of this message. Change it and send it again.',
      );
    }
    asked.content = question.text = text;
  }
}
