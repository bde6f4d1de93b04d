/*
 * Serves the requests around an answer: stopping and listing tasks, the task settings, a title, a
 * continuation of unfinished text and a merged answer. The active check stands before every route,
 * and the two config routes ask for an administrator as well. Title, continuation and merging each
 * build a question from the request body first. The first two come back in one piece in the same
 * wrapping, while the merged answer is streamed.
 */
import { Hono } from 'hono';
import { afterthoughtsOf, askBriefly, continuationOf } from '../answers/afterthoughts.ts';
import { streamAnswer } from '../answers/delivery.ts';
import { answersAtHome } from '../answers/catalogue.ts';
import { mergeQuestion } from '../answers/merging.ts';
import { readQuestion } from '../answers/question.ts';
import { active, administrator, bodyOf, speaksChinese, textOf, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import { coverSaid, obeySchool } from '../school/aiAccess.ts';

/** Running answers, and the small jobs around them. */
export function jobs(platform: Platform) {
  const { answers, settings } = platform;

  return new Hono<Visit>()
    .use(active)
    .post('/assistant-runtime/completed', async (c) => {
      // Nothing here changes an answer once it is written.
      await bodyOf(c);
      return c.json({ messages: [] });
    })
    .post('/stop/:id', (c) => c.json({ stopped: answers.stop(c.req.param('id'), c.var.person.id) }))
    .get('/conversation/:id', (c) =>
      c.json({ task_ids: answers.tasksOf(c.req.param('id'), c.var.person.id) }),
    )

    .get('/config', administrator, (c) => c.json(settings.read('tasks')))
    .post('/config/update', administrator, async (c) =>
      c.json(settings.save(c, 'tasks', await bodyOf(c))),
    )

    .post('/title/completions', async (c) => {
      const question = readQuestion(c.var, await bodyOf(c));
      coverSaid(platform, question.person, question.messages);
      const { title } = await afterthoughtsOf(platform, question, '');
      return c.json(completion(JSON.stringify({ title })));
    })
    .post('/auto/completions', async (c) => {
      const body = await bodyOf(c);
      const question = readQuestion(c.var, body);
      const written = { content: textOf(body.prompt) };
      coverSaid(platform, question.person, [written]);
      // Read back from the object after coverSaid has had it, so the length check and the prompt
      // below work on what coverSaid left there, not on the raw body.
      const typed = written.content;
      const longest = Number(settings.read('tasks').AUTOCOMPLETE_GENERATION_INPUT_MAX_LENGTH);
      // With a limit of 200, a text of 200 characters goes on and one of 201 gets an empty
      // continuation. A negative limit, or a setting that is no number, switches the check off.
      if (longest >= 0 && typed.length > longest) return c.json(completion('{"text": ""}'));
      const text = answersAtHome(platform, question.person, question.model)
        ? continuationOf(typed)
        : textOf(
            (
              await askBriefly(
                platform,
                question,
                `Continue this unfinished message of a student in its own language, with a few words only. Answer with JSON {"text": "the words that follow"}.\n\n${typed}`,
              )
            ).text,
          );
      return c.json(completion(JSON.stringify({ text })));
    })
    .post('/moa/completions', async (c) => {
      const body = await bodyOf(c);
      const messages = [{ role: 'user', content: body.prompt }];
      const question = readQuestion(c.var, { ...body, messages }, speaksChinese(c));
      // Comes before streamAnswer, because the status of a response can't change once its stream
      // has begun.
      obeySchool(c, platform, question);
      return streamAnswer(c, (signal) => mergeQuestion(platform, question, signal));
    });
}

/**
 * The content is itself JSON text, so the page parses twice: a title "Fractions" arrives as the
 * string {"title":"Fractions"} inside the message.
 */
const completion = (content: string) => ({
  choices: [{ index: 0, message: { role: 'assistant', content }, finish_reason: 'stop' }],
});
