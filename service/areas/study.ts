/*
 * Turns course material and homework into records a person can return to, and runs practice and
 * reports on top of them. Generating and grading follow the same path: ids in the form are
 * resolved first, then the model does its slow work, then mistakes and the finished record are
 * written together. Because the wait can be long, the notebook and the project are looked up again
 * just before writing. Practice sessions are created by one request and graded by a later one,
 * tied together by the session id.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import {
  active,
  bodyOf,
  type Json,
  now,
  refuse,
  requireShort,
  textOf,
  type Visit,
} from '../base/http.ts';
import type { Collection } from '../base/store.ts';
import { gradeHomework } from '../learning/homework.ts';
import { fileMistakes } from '../learning/mistakes.ts';
import { LETTERS, practiseWith, submitPractice, weakPointsOf } from '../learning/practice.ts';
import { makeQuestions, materialOf, wishesOf } from '../learning/questions.ts';
import { reportOf } from '../learning/report.ts';
import { mayUse, mayUseFile, mine, permitted } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Project, Quiz, Submission } from '../records.ts';

const LONGEST_LIST = 200;

/** Quizzes, graded homework and a person's own figures. */
export function study(platform: Platform) {
  const { knowledgeBases, notebooks, practices, projects, quizzes, resources, submissions } =
    platform;
  /** Where mistakes go, if somewhere. */
  const notebookIn = (c: Context<Visit>, { save_to_wrongbook_id: id }: Json) =>
    id ? mine(c, notebooks, textOf(id)) : null;

  // Without an id this gives null, and the work is kept outside any project.
  const projectIn = (c: Context<Visit>, { project_id: id }: Json) =>
    id ? mine(c, projects, textOf(id)) : null;
  /** It may have been deleted while a model was at work. */
  const stillThere = (project: Project | null) => project && (projects.get(project.id)?.id ?? null);

  /** The person's own, the newest first: all, or those of one project. */
  function listed<T extends Quiz | Submission>(c: Context<Visit>, records: Collection<T>) {
    const project_id = c.req.query('project_id');
    // The owner is part of every match, so a project id only narrows a person's own records. An
    // absent or empty project_id adds no condition and lists them all.
    const match = { owner: c.var.person.id, ...(project_id && { project_id }) } as Partial<T>;
    return c.json(records.all(match, { latest: 'created_at', count: limitOf(c) }));
  }

  // The check is tied to these path prefixes, so a route under a new prefix needs its own line
  // here.
  return new Hono<Visit>()
    .use('/knowledge/*', active)
    .use('/homework/*', active)
    .use('/practice/*', active)
    .use('/reports/*', active)

    .get('/knowledge/quiz', (c) => listed(c, quizzes))
    .post('/knowledge/quiz/generate', async (c) => {
      const form = await bodyOf(c);
      // Notebook, project and knowledge base are resolved before the model is called, so a wrong
      // id fails early and costs no generation.
      const notebook = notebookIn(c, form);
      const project = projectIn(c, form);
      const base = permitted(c, knowledgeBases, mayUse, textOf(form.knowledge_id));
      const wishes = wishesOf(form);
      const text = materialOf(platform, base);
      const made = await makeQuestions(platform, c, text, wishes, textOf(form.model_id));
      // Chosen before anything is stored, since questions and filed mistakes both refer to it. A
      // quiz of three gets questions ending in -1, -2 and -3.
      const id = randomUUID();
      const items = made.map((item, index) => ({ id: `${id}-${index + 1}`, ...item }));
      // The callback awaits nothing, so no other request in this process can delete the notebook
      // between the check and the filing.
      const quiz = platform.store.together(() => {
        // A notebook deleted in the meantime only skips the filing; the quiz itself is still kept.
        if (notebook && notebooks.get(notebook.id)) {
          // All questions are filed, not just wrongly answered ones, as nobody has answered yet.
          // The question id is dropped, and quiz_id leads back to the quiz.
          const list = items.map(({ id: _id, ...data }) => ({
            data: { ...data, correct_answer: data.answer, tags: data.knowledge_points },
            meta: { source: 'quiz', quiz_id: id },
          }));
          fileMistakes(platform, notebook, list);
        }
        return quizzes.put({
          id,
          owner: c.var.person.id,
          knowledge_id: base.id,
          project_id: stillThere(project),
          title: requireShort(c, 'title', form.title).trim() || base.name,
          difficulty: wishes.difficulty,
          question_types: wishes.kinds,
          items,
          created_at: now(),
        });
      });
      return c.json(quiz);
    })
    .delete('/knowledge/quiz/:id', (c) => c.json(quizzes.delete(mine(c, quizzes).id)))

    .get('/homework/submissions', (c) => listed(c, submissions))
    .post('/homework/grade', async (c) => {
      const form = await bodyOf(c);
      const notebook = notebookIn(c, form);
      const project = projectIn(c, form);
      // Anything but an array counts as no files.
      const file_ids = (Array.isArray(form.file_ids) ? form.file_ids : []).map(textOf);
      const files = file_ids.map((id) =>
        permitted(c, resources, (person, file) => mayUseFile(platform, person, file), id),
      );
      const text = requireShort(c, 'text', form.text);
      // Either source is enough: files without text pass, while text of spaces alone does not.
      if (!text.trim() && !files.length) {
        refuse(
          c,
          400,
          '请先上传作业文件，或者粘贴作业内容。',
          'Upload homework files or paste homework text.',
        );
      }
      const model_id = textOf(form.model_id);
      const { result, mistakes } = await gradeHomework(platform, c, { text, files, model_id });
      const id = randomUUID();
      const submission = platform.store.together(() => {
        // Every mistake points to the first file, even when several were graded. With pasted text
        // alone there is no source file.
        if (notebook && notebooks.get(notebook.id)) {
          const meta = { source: 'homework', submission_id: id };
          fileMistakes(
            platform,
            notebook,
            mistakes.map((data) => ({ data, meta, source_file_id: file_ids[0] })),
          );
        }
        return submissions.put({
          id,
          owner: c.var.person.id,
          user_id: null,
          project_id: stillThere(project),
          model_id,
          title: requireShort(c, 'title', form.title).trim() || 'Homework',
          file_ids,
          text,
          result,
          created_at: now(),
        });
      });
      return c.json(submission);
    })

    .get('/practice/recommendation', (c) =>
      c.json({ points: weakPointsOf(platform, c.var.person.id) }),
    )
    .post('/practice/sessions', async (c) => {
      const form = await bodyOf(c);
      // The size is rounded and held between 3 and 10: 12 becomes 10 and 1 becomes 3, while 0, a
      // missing value or a word becomes 5.
      const { id, knowledge_point, items } = await practiseWith(platform, c, {
        point: textOf(form.knowledge_point).trim(),
        size: Math.min(10, Math.max(3, Math.round(Number(form.size)) || 5)),
        model: textOf(form.model_id),
      });
      // Only the stem and the lettered options go to the client; whatever else an item holds stays
      // on the server. An item without options gets an empty list.
      const shown = items.map(({ stem, options = [] }) => ({
        stem,
        options: options.map((text, place) => ({ label: LETTERS[place], text })),
      }));
      return c.json({ id, knowledge_point, items: shown });
    })
    .post('/practice/sessions/:id/submit', async (c) => {
      const practice = mine(c, practices);
      const { responses } = await bodyOf(c);
      // Responses keep the order they were sent in, and anything but an array counts as none
      // given.
      const given = Array.isArray(responses)
        ? responses.map((text) => requireShort(c, 'text', text))
        : [];
      return c.json(await submitPractice(platform, c, practice, given));
    })

    .get('/reports/me', (c) => {
      // Between 1 and 366 days: 400 becomes 366 and -3 becomes 1, while 0 or a missing value means
      // a week.
      const days = Math.min(366, Math.max(1, Math.round(Number(c.req.query('days'))) || 7));
      return c.json(reportOf(platform, c.var.person.id, days));
    });
}

/**
 * The fallback to 30 comes before the bounds, so 0 or a word gives 30, -5 gives 1 and 1000 gives
 * 200.
 */
const limitOf = (c: Context) =>
  Math.min(LONGEST_LIST, Math.max(1, Math.round(Number(c.req.query('limit'))) || 30));
