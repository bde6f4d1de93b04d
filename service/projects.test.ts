/*
 * Runs one started service over HTTP as two signed-in people and checks projects, quizzes and
 * graded homework. The tests share the service and its `platform` store, so counts are compared
 * with a value taken beforehand, and filed mistakes are picked out by the submission they came
 * from. Two tables examine the arithmetic checker by itself, one through the grading route and one
 * by calling it directly. The last test puts a local HTTP server in the place of a model provider,
 * which changes the settings of the shared service.
 */
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, expect, test } from 'vitest';
import type { Json } from './base/http.ts';
import { checkWorking } from './learning/workings.ts';
import { startService } from './testService.ts';

const { as, platform, signIn } = await startService();
const student = as(await signIn('student'));
const other = as(await signIn('renew'));

interface Project {
  id: string;
  name: string;
  folder_id: string;
}

test('a project comes and goes with its folder, and its chats stay', async () => {
  // The spaces around the name are there to be cut: ' 浮力 ' has to come back as '浮力'.
  const form = { name: ' 浮力 ', type: 'note', description: '' };
  const { id, name, folder_id } = await student.read<Project>('POST', '/portfolios', form);
  expect(name).toBe('浮力');
  const system = '按笔记整理。';
  const chat = { title: name, params: { system } };
  const made = await student.read('POST', '/conversations/new', { chat, folder_id });

  await student.read('PATCH', `/portfolios/${id}`, { name: '浮力笔记' });
  expect(await student.read('GET', `/collections/${folder_id}`)).toMatchObject({
    name: '浮力笔记',
  });
  // The other person gets 404 for each of these, the same as for an id that doesn't exist, so the
  // answer doesn't reveal that the project is there.
  for (const [method, path] of [
    ['GET', `/portfolios/${id}`],
    ['PATCH', `/portfolios/${id}`],
    ['DELETE', `/portfolios/${id}`],
    ['GET', `/collections/${folder_id}`],
  ])
    expect((await other.send(method, path, method === 'GET' ? undefined : {})).status).toBe(404);

  // Without its folder a project gets another one.
  await student.read('DELETE', `/collections/${folder_id}`);
  // The first `folder_id` is gone by now, so what follows goes by the one read here.
  const again = await student.read<Project>('GET', `/portfolios/${id}`);
  expect(platform.folders.get(again.folder_id)).toBeDefined();
  // The chat is put into the new folder first. Otherwise its null at the end might only come from
  // the deletion of the first folder.
  await student.read('POST', `/conversations/${made.id}/folder`, { folder_id: again.folder_id });

  await student.read('DELETE', `/portfolios/${id}`);
  expect(platform.folders.get(again.folder_id)).toBeUndefined();
  expect(await student.read('GET', `/conversations/${made.id}`)).toMatchObject({ folder_id: null });
});

test('a quiz is made from the knowledge base, and filed where that is wanted', async () => {
  const before = platform.mistakes.count({ notebook_id: '29' });
  // A question_count of 4 must give four items and, as a notebook is named, four more mistakes in
  // it.
  const form = { knowledge_id: 'physics-8', model_id: 'Tarnis-Max-v1', question_count: 4 };
  const quiz = await student.read<{ id: string; items: Json[] }>(
    'POST',
    '/learning/knowledge/quiz/generate',
    { ...form, question_types: ['choice', 'short'], save_to_wrongbook_id: '29' },
  );
  expect(quiz.items).toHaveLength(4);
  expect(platform.mistakes.count({ notebook_id: '29' })).toBe(before + 4);
  // With a limit of 1 the list has to begin with the newest quiz.
  const [latest] = await student.read<Json[]>('GET', '/learning/knowledge/quiz?limit=1');
  expect(latest.id).toBe(quiz.id);

  // Lays the changes over the form that has just worked, so a refusal can only come from the
  // changed field or the person asking.
  const refused = async (person: typeof student, changes: Json) =>
    (await person.send('POST', '/learning/knowledge/quiz/generate', { ...form, ...changes }))
      .status;
  expect(await refused(other, { save_to_wrongbook_id: '29' })).toBe(404);
  expect(await refused(other, { knowledge_id: 'biology-geography' })).toBe(404);
  expect((await other.send('DELETE', `/learning/knowledge/quiz/${quiz.id}`)).status).toBe(404);
});

test('homework is graded as far as it can be worked out, and only what went wrong is filed', async () => {
  const before = await student.read('GET', '/learning/reports/me?days=30');
  // Of three numbered tasks the first is right, the second wrong (√49 is 7) and the third can't be
  // worked out. The third gets no score and doesn't count: one of two gives 50, where one of three
  // would give 33.
  const text = '1、3x + 5 = 20\nx = 5\n2. √49 = 8\n3. 为什么天是蓝的？';
  const graded = await student.read<{ id: string; result: { score: number; items: Json[] } }>(
    'POST',
    '/learning/homework/grade',
    { text, model_id: 'Tarnis-Max-v1', project_id: 'project-homework', save_to_wrongbook_id: '29' },
  );
  expect(graded.result.score).toBe(50);
  expect(graded.result.items[2]).not.toHaveProperty('score');
  // The notebook also holds mistakes from elsewhere, so only those of this submission are looked
  // at.
  const filed = platform.mistakes
    .all({ notebook_id: '29' })
    .filter(({ meta }) => meta.submission_id === graded.id);
  expect(filed.map(({ data }) => data.answer)).toEqual(['√49 = 7']);

  const after = await student.read('GET', '/learning/reports/me?days=30');
  expect(after).toMatchObject({
    homework_submission_count: Number(before.homework_submission_count) + 1,
    wrongbook_item_count: Number(before.wrongbook_item_count) + 1,
  });
  const listed = await student.read<Json[]>(
    'GET',
    '/learning/homework/submissions?project_id=project-homework&limit=12',
  );
  expect(listed[0].id).toBe(graded.id);

  // There is nothing to calculate in this text, so this model can't grade it and the request is
  // refused with 422.
  const essay = { text: '上个星期我来到这所学校。', model_id: 'Tarnis-Max-v1' };
  expect((await student.send('POST', '/learning/homework/grade', essay)).status).toBe(422);
  // The text is the one graded above, so what is not found here is the project.
  const foreign = { text, project_id: 'project-quiz' };
  expect((await student.send('POST', '/learning/homework/grade', foreign)).status).toBe(404);
});

// A number before a task must not be read as part of it, nor a decimal as a number. In the first
// row '1.12+7=19' is task 1 with 12+7, and 8×7=54 is wrong, so two of three give 67. In the
// second, 1.5 is a decimal: cut at the point, 5+1=2.5 would be wrong. In the third, the lines that
// solve the equation are one question and 12+7=18 is another, which gives 50.
test.each([
  ['1.12+7=19  2.8×7=54\n3.4+4=8', 67, '12+7=19'],
  ['1.5+1=2.5\n2.5+1=3.5', 100, '1.5+1=2.5'],
  ['2x+3=11\n2x=8\nx=4\n\n12+7=18', 50, '2x+3=11'],
])('the questions of %j are told apart', async (text, score, question) => {
  const { result } = await student.read<{ result: Json }>('POST', '/learning/homework/grade', {
    text,
    model_id: 'Tarnis-Max-v1',
  });
  expect(result).toMatchObject({ score });
  expect((result.items as Json[])[0]).toMatchObject({ question });
});

// Beside each working stands the correction of its wrong step, '' when what can be checked holds,
// or undefined when no verdict is given. √8 + √2 is 2.8284 + 1.4142 = 4.2426 and not √10, while
// 1/3 = 0.33 passes as rounded. Remainders, percentages, ratios, mixed numbers and gaps to fill in
// get no verdict rather than a false one.
test.each([
  ['3x + 5 = 20，3x = 25，x = 25/3', 'x = 5'],
  ['√18 ÷ √2 = √9 = 3', ''],
  ['√8 + √2 = √10', '√8 + √2 = 4.2426'],
  ['速度是 180÷3=50（千米/时）', '180÷3 = 60'],
  ['３×４＝１３', '3×4 = 12'],
  ['1/2 + 1/3 = 2/5', '1/2 + 1/3 = 5/6'],
  ['F = 1000 × 10 × 1×10⁻⁴ = 1 N', ''],
  ['1/3 = 0.33', ''],
  ['令 y = 0，2x − 4 = 0，x = 2', ''],
  ['光合作用需要光，v = s/t = 5 m/s', undefined],
  ['x² = 4，x = 2', undefined],
  ['17÷5=3……2，20÷6=3余2', undefined],
  ['30÷200=15%，6∶3=2，1,200+300=1,500', undefined],
  ['1 1/2+1/2=2，15除以3=5', undefined],
  ['□-5=3，原价-20=80', undefined],
  ['{[(5+3)×2]-6}÷2=5', ''],
  ['(1) 3+4=7 (2) 5+6=11 8-2=5', '8-2 = 6'],
  ['5×3=15cm²', ''],
  ['x/2+1=4\nx/2=3\nx=6', ''],
  ['5/6÷5/3=5/6×3/5=1/2', ''],
])('%s', (working, instead) => expect(checkWorking(working)?.instead).toBe(instead));

test('a connected model writes questions and grades; what it got wrong is left out, and a failure is told', async () => {
  // What the model says next. The server looks at it on each request, so setting it changes the
  // following answer, and an empty text makes the provider fail with 500.
  let said = '';
  const model = createServer((request, response) => {
    if (request.url === '/models') response.end(JSON.stringify({ data: [{ id: 'tutor' }] }));
    else if (!said) response.writeHead(500).end();
    else response.end(JSON.stringify({ choices: [{ message: { content: said } }] }));
  });
  await new Promise<void>((resolve) => model.listen(0, '127.0.0.1', resolve));
  afterAll(() => {
    // Connections that are kept alive would hold up the closing, so they are cut as well.
    model.close().closeAllConnections();
  });
  const admin = as(await signIn('admin'));
  await admin.read('POST', '/tarnis/inference/cloud/config/update', {
    ENABLE_CLOUD_INFERENCE: true,
    CLOUD_INFERENCE_URLS: [`http://127.0.0.1:${(model.address() as AddressInfo).port}`],
    CLOUD_INFERENCE_KEYS: ['key'],
  });
  await student.read('GET', '/assistants/catalog?refresh=true');

  const form = { knowledge_id: 'physics-8', model_id: 'tutor', question_types: ['choice'] };
  // Reads `form` at each call, so the change of question_types further down applies to later
  // calls.
  const generate = () => student.send('POST', '/learning/knowledge/quiz/generate', form);
  const options = ['A. 变大', 'B. 不变'];
  const good = { type: 'choice', question: '浮力怎么变？', options, answer: 'B' };
  // Only the first can be used: '变小' is none of the options, the third has no options and the
  // fourth has no question.
  const questions = [
    good,
    { ...good, answer: '变小' },
    { ...good, options: [] },
    { type: 'short' },
  ];
  // The first brace stands inside the thought, so the JSON can't be found by looking for the first
  // '{' in the reply.
  said = `<details type="reasoning">{</details>好的：\n\`\`\`json\n${JSON.stringify({ questions })}\n\`\`\``;
  const { items } = await (await generate()).json();
  expect(items).toEqual([expect.objectContaining({ options: ['变大', '不变'], answer: '不变' })]);

  // '不对' contains '对' and still means wrong; '不一定' is neither, so three of the four remain.
  const judged = ['正确。', 'T', '不对', '不一定'].map((answer) => ({
    type: 'true_false',
    question: `答案是${answer}`,
    answer,
  }));
  said = JSON.stringify({ questions: judged });
  form.question_types = ['true_false'];
  const sentences = await (await generate()).json();
  expect(sentences.items.map(({ answer }: Json) => answer)).toEqual(['正确', '正确', '错误']);

  // The first item has its full 60 of 60 and the second 0 of 40, so only '二' belongs in the
  // notebook.
  said = JSON.stringify({
    score: 60,
    summary: '不错',
    items: [
      { question: '一', answer: '对', score: 60, max_score: 60 },
      { question: '二', answer: '乙', student_answer: '甲', score: 0, max_score: 40 },
    ],
  });
  const homework = { text: '甲', model_id: 'tutor', save_to_wrongbook_id: '29' };
  const graded = await student.read('POST', '/learning/homework/grade', homework);
  const filed = platform.mistakes.all({ notebook_id: '29' });
  expect(
    filed.filter(({ meta }) => meta.submission_id === graded.id).map(({ data }) => data.question),
  ).toEqual(['二']);

  said = '';
  const before = platform.quizzes.count();
  expect((await generate()).status).toBe(502);
  expect(platform.quizzes.count()).toBe(before);
});
