/*
 * Checks how mistakes are drawn out of text, chats, photos and files, and how they land in a
 * wrongbook. The first tables call the reading functions directly with small texts and compare
 * what they find. The later tests go through a running service by request: they upload or name a
 * source, wait for the answer or the job, and then look at the stored items. All tests share one
 * service and its data, and several write to wrongbook 29, so what one test saves is still there
 * for the next. Where a test needs a model's answer, it fakes that on the spied asking module.
 */
import { readFile } from 'node:fs/promises';
import sharp from 'sharp';
import { expect, test, vi } from 'vitest';
import type { Json } from './base/http.ts';
import { askForJson, askModel, modelFor } from './learning/asking.ts';
import { mistakesInTalk, mistakesInText, unansweredInText } from './learning/reading.ts';
import { startService } from './testService.ts';

// With spy the functions of the module keep their real code but can be overridden, so a test fakes
// a model only where it says so. Vitest lifts this call above the imports, so the service gets the
// spied functions, too.
vi.mock('./learning/asking.ts', { spy: true });

/**
 * Besides requests, platform gives direct access to the stored data, which the tests use to check
 * what a request really changed.
 */
const { as, platform, signIn } = await startService();
/**
 * Promise.all keeps the order of the names, so the clients match the three variables whichever
 * sign-in ends first.
 */
const [student, teacher, stranger] = await Promise.all(
  ['student', 'teacher', 'he'].map(async (person) => as(await signIn(person))),
);

/**
 * Three questions, of which the first is marked right and must not be reported. The second has a
 * cross and points behind the answer, which must not become part of it. The closing line must not
 * be added to the last right answer, A.
 */
const PAPER = `得分：22 / 40
1. 浮力的方向总是＿＿＿＿。
我的答案：竖直向上　✓

2. 潜水艇上浮，靠的是＿＿＿＿。
我的答案：增大浮力　✗　得 2 分
正确答案：减小自身重力
错因：变的是重力

3. 正确的是（　　）
A. 铁块沉底
B. 木块沉底
我的答案：B ✗
正确答案：A

下次再做一遍。`;

// Each row has a label, a text and the expected pairs, written as the student's answer, then the
// right one. Rows with signs that could mislead matter most: a × behind 2×10³ is a mark and is
// dropped, but a × that stands alone is the answer itself. In the quiz row, question 1 has A for
// both answers and so is no mistake, which leaves only A > B.
test.each<[string, string, string[]]>([
  ['a corrected paper', PAPER, ['增大浮力 > 减小自身重力', 'B > A']],
  [
    'a teacher’s marks',
    '1. It smells ____ (good / well).\n→ well\n郑老师：后面接形容词。改为：good\n\n2. We live here.\n→ since\n郑老师：✓ 进步了！',
    ['well > good'],
  ],
  [
    'notes',
    '周末要带圆规。\n\n老师问：玉米是种子还是果实？我抢着说“种子”，正确的是“果实”。',
    ['种子 > 果实'],
  ],
  [
    'what is no question by its signs',
    '解方程 3x+5=20，我写成 x=8，正确答案是 x=5。',
    ['x=8 > x=5'],
  ],
  [
    'a paper that saves lines',
    '1. 能导电的是（　　） A. 橡胶 B. 玻璃\nC．铜　D．塑料  我的答案：A  正确答案：C\n2．已知 $x^2=4$，求 $x$．【答案】2 或 -2【解析】开平方\n有两个根 【学生作答】2',
    ['A > C', '2 > 2 或 -2'],
  ],
  ['how students write it', '计算 $3^2-1$\n错解：5\n订正：8\n错因：把平方当成乘 2', ['5 > 8']],
  [
    'parts of a question',
    '已知 $x+y=3$，$x-y=1$\n（1）求 $x$\n我的答案：1\n正确答案：2\n（2）求 $y$\n我的答案：2\n正确答案：1',
    ['1 > 2', '2 > 1'],
  ],
  [
    'parts of a numbered question, the first beside the number',
    '5.(1)求 $x$\n我的答案：1\n正确答案：2\n(2)求 $y$\n我的答案：2\n正确答案：1\n6.如图\n(1)求 $x$\n(2)求 $y$\n我的答案：3，4\n正确答案：4，3',
    ['1 > 2', '2 > 1', '3，4 > 4，3'],
  ],
  [
    'answers of several points or lines, which are no parts or questions',
    '1. 有何意义？\n我的答案：\n①甲\n②乙\n正确答案：\n①丙\n②乙\n2. 买 3 个多少元？\n我的答案：\n一共\n3.5×3=9\n正确答案：\n一共\n3.5×3=10.5',
    ['①甲\n②乙 > ①丙\n②乙', '一共\n3.5×3=9 > 一共\n3.5×3=10.5'],
  ],
  [
    'signs that belong to an answer, and marks behind it',
    '1. 体积是多少？\n我的答案：2×10³ ×\n正确答案：2×10⁻⁴ m³\n\n2. 求 $x$\n我的答案：√2\n正确答案：√3\n\n3. 浮力总是向上\n我的答案：×\n正确答案：√',
    ['2×10³ > 2×10⁻⁴ m³', '√2 > √3', '× > √'],
  ],
  [
    'workings of several lines',
    '求 $x$：$2x+2=6$\n我的答案：\n解：2x=8\nx=4 ✗\n李老师：移项要变号\n正确答案：\n2x=4\nx=2',
    ['解：2x=8\nx=4 > 2x=4\nx=2'],
  ],
  [
    'the names and places that people give them',
    '题目：首都是哪里？\n我选：A；正确答案：B，错因：粗心\n第二题：求 5 的平方\n- **我的答案：**10\n- **正确答案：**25\n【知识点】乘方\nQ3: He is good ___ math. A) in B) at\nMy answer: A\nCorrect answer: B\n二、填空题',
    ['A > B', '10 > 25', 'A > B'],
  ],
  [
    'a table',
    '九月错题\n\n序号 | 题目 | 我的答案 | 正确答案 | 错因\n1 | 3×7=？ | 20 | 21 | 口诀\n2 | 8×9=？ | 71 | 72 |\n\n| Question | My answer | Correct answer |\n|---|---|---|\n| 2+2 | 5 | 4 |',
    ['20 > 21', '71 > 72', '5 > 4'],
  ],
  [
    'results of an online quiz',
    '1. 甲队 得分：5，乙队 得分：3，谁赢？\n我的答案：A 得分：5分\n正确答案：A\n2. 乙\n我的答案：A 正确答案：B 得分：0分',
    ['A > B'],
  ],
  ['a text without mistakes', '勾股定理的五道练习全对。为什么机械效率到不了 100%？', []],
])('%s gives the mistakes in it and no other', (_, text, expected) => {
  // Comparing the whole list also checks the order of the mistakes and that none is reported
  // twice.
  expect(
    mistakesInText(text).map((one) => `${one.student_answer} > ${one.correct_answer}`),
  ).toEqual(expected);
});

// Text read from a photo often has no blanks between options, so a label can follow a unit
// directly: A.3.5NB.3.9N must be cut before the B, giving 3.5N and 3.9N. In the last row the
// letters name points, and there must be no options at all.
test.each([
  ['A.3.5NB.3.9NC.4.8N', ['3.5N', '3.9N', '4.8N']],
  ['A．铁钉B．木块C．石子', ['铁钉', '木块', '石子']],
  ['它是（）A.340 m/s B.1500 m/s', ['340 m/s', '1500 m/s']],
  ['(A) go (B) goes (C) went', ['go', 'goes', 'went']],
  ['已知点 A、点B、点C 共线', undefined],
])('in a photo of a worksheet, %s offers %j', (row, options) => {
  // The two answers also run together on one line here, so the student's B has to end where the
  // label of the right answer begins.
  const [found] = mistakesInText(`1. 选一选\n${row}\n我的答案：B正确答案：A`);
  expect(found).toMatchObject({ student_answer: 'B', correct_answer: 'A' });
  // The optional chaining lets a question without options give undefined, which is what the last
  // row expects.
  expect(found.options?.map(({ text }) => text)).toEqual(options);
});

// These texts give no right answers. If nothing is marked, as in the clean print, each question is
// returned, without its section heading. Once a paper has marks, only the question with a cross is
// returned: in the second row that is 乙, while 丙, which has no mark, is left out.
test.each([
  [
    'a clean print',
    '一、选择题\n1. 会沉的是（ ）\nA. 铁 B. 木\n二、\n填空题\n2. 浮力向__',
    ['会沉的是（ ）', '浮力向__'],
  ],
  ['a marked paper', '1. 甲\n我的答案：1 ✓\n2. 乙\n我的答案：2 ✗\n3. 丙\n我的答案：3', ['乙']],
  ['a paper without a mistake', '1. 甲\n我的答案：1 √\n2. 乙\n我的答案：2 ✓', []],
  ['prose', '浮力总是向上。', []],
])('%s leaves the right answer of some questions to its student', (_, text, questions) => {
  expect(unansweredInText(text).map(({ question }) => question)).toEqual(questions);
});

test.each([
  ['0.5+0.5=？', '0.5+0.5=？'],
  ['12.5%是多少？', '12.5%是多少？'],
  ['3:4的比值是____', '3:4的比值是____'],
  ['1.25+7=？\n我的答案：30\n正确答案：32\n2.8×7=？', '25+7=？', '8×7=？'],
  ['7. 计算\n1.5×4\n我的答案：\n1.5×4=5\n正确答案：\n1.5×4=6\n8. 0.5', '计算\n1.5×4', '0.5'],
  ['1. 1.5×4\n我的答案：5\n正确答案：6\n2. 2.5×4', '1.5×4', '2.5×4'],
  ['3. 绳长 4.5 米，剪去 0.5 米', '绳长 4.5 米，剪去 0.5 米'],
  ['3.甲乙相距\n4.5 千米', '甲乙相距\n4.5 千米'],
  ['1.甲\n我的答案：1\n正确答案：2\n2.25的平方根', '甲', '25的平方根'],
  ['1.甲\n我的答案：4\n答案：\n1.5×4=6\n2.乙', '甲', '乙'],
  ['5.25的平方根\n我的答案：5\n正确答案：±5\n6.甲', '25的平方根', '甲'],
  ['3.甲\n我的答案：1\n正确答案：2\n8.25的平方根', '甲', '25的平方根'],
  ['3.15 错题\n1.5+7=？我的答案： 1.2正确答案：12\n2.8×7=？', '5+7=？', '8×7=？'],
  [
    '1.读\n①甲\n②乙\n(1)丙\n我的答案：1\n正确答案：2\n(2)丁',
    '读\n①甲\n②乙\n(1)丙',
    '读\n①甲\n②乙\n(2)丁',
  ],
  ['一、填空\n1.甲\n我的答案：1\n正确答案：2\n二、计算：\n2.3/4+1/8', '甲', '3/4+1/8'],
])(
  '%j keeps its decimals, and has the questions that begin with a figure',
  (text, ...questions) => {
    // Only questions with two differing answers come back, so this pair is added for the last
    // question of the text. Without it, a row such as 0.5+0.5 would find nothing.
    const found = mistakesInText(`${text}\n我的答案：2\n正确答案：3`);
    expect(found.map(({ question }) => question)).toEqual(questions);
  },
);

test('options that stand side by side are several, and an analysis has all its lines', () => {
  // The letters A and B in the question name points and must stay in its text. Only the lines
  // below hold options, two of them side by side, and the analysis goes on over a line break.
  const [found] = mistakesInText(
    '水在 A 点 B 点之间流动，正确的是（ ）\nA. 变快  B. 变慢\nC. 不变\n我的答案：A\n正确答案：B\n解析：先看坡度，\n再看宽度。',
  );
  // The labels are built from the position, so option 0 must be A, 1 must be B and 2 must be C.
  expect(found).toMatchObject({
    question: '水在 A 点 B 点之间流动，正确的是（ ）',
    options: ['变快', '变慢', '不变'].map((text, at) => ({ label: 'ABC'[at], text })),
    analysis: '先看坡度，\n再看宽度。',
  });
});

// A pattern that tries every start in a run of blanks needs steps that grow with the square of its
// length, about ten thousand million for these 100,000. The time limit turns such a pattern into a
// failure.
test('a text full of blanks holds up nobody', { timeout: 10_000 }, () => {
  expect(mistakesInText(`${' '.repeat(1e5)}1`)).toEqual([]);
});

// The student's answer comes from the question and the right one from the reply. A step on the way
// is no result: of 3x = 15 and x = 5 only the latter counts, and a reply that stops at 3x = 15
// gives nothing. Equal values in another form, such as 1.5 and the fraction 3/2, are no mistake,
// nor is an example with other numbers.
test.each([
  [
    '三角形的面积是多少？我算出来是 $18$。',
    '只差一步：\n\n$$S=\\frac12\\times3\\times6=9$$',
    '$18$ > $9$',
  ],
  ['解方程 3x+5=20，我算出 x=8，答案错在哪？', '移项：$3x = 15$\n得：$x = 5$', 'x=8 > x = 5'],
  ['25-5×3 我算成了 60 了。', '$$25-5\\times 3 = 10$$\n\n结果是 **10**。', '60 > 10'],
  ['Solve 3x+5=20. I got x=8. Why?', '$x = 5$', 'x=8 > x = 5'],
  ['3÷2=？我得 1.5', '$$3\\div2=\\frac32$$', undefined],
  ['12÷3=？我算出 4 千米/时，对吗？', '对，$12\\div3=4$。', undefined],
  ['已知 x=4，求 3x-2。我算出 10，对吗？', '例如 $3x=12$，得 $x=4$。', undefined],
  ['25-5×3 我算成了 60，正确答案是多少？', '$$25-5\\times 3 = 10$$\n\n结果是 **10**。', '60 > 10'],
  ['25-5×3 我算成了 60。', '关键是 **先乘后减**，结果是 **10**。', '60 > 10'],
  ['解方程 3x+5=20，我得先移项吗？', '得：$x = 5$', undefined],
  ['解方程 3x+5=20，我算出 x=8。', '先移项：$3x = 15$，再算一步试试。', undefined],
])('a chat about %j tells the right answer in its reply', (asked, reply, mistake) => {
  // When the list is empty, found is undefined and passes through the expression below, so it can
  // be compared with the undefined of the row.
  const [found] = mistakesInTalk(asked, reply);
  expect(found && `${found.student_answer} > ${found.correct_answer}`).toBe(mistake);
});

test('chats are read for mistakes; known ones are named, and only what is confirmed is saved', async () => {
  // The chats are taken from the folder that belongs to wrongbook 7, the one they are then checked
  // against for duplicates.
  const chat_ids = platform.chats
    .all({ folder_id: platform.notebooks.get('7')!.folder_id })
    .map(({ id }) => id);
  const path = '/corrections/7/extract/chats/jobs';
  // With save false the job only reports what it found; storing is left to the separate save
  // request below.
  const { job_id, status } = await student.read('POST', path, {
    chat_ids,
    save: false,
    dedupe: true,
  });
  expect(status).toBe('running');
  // The job runs on after its first answer, so its state is asked for until it is completed. Only
  // then is it read once more, to get the result with its type.
  const job = await expect
    .poll(() => student.read('GET', `${path}/${job_id}`))
    .toMatchObject({ status: 'completed' })
    .then(() =>
      student.read<{ result: Json & { items: Json[]; duplicates: Json[] } }>(
        'GET',
        `${path}/${job_id}`,
      ),
    );
  const { items, duplicates } = job.result;
  // A mistake the wrongbook already has is listed apart, with the id of the stored item.
  expect(duplicates.map(({ item_id }) => item_id)).toContain('phy-float-iron-wood');
  expect(items.map(({ correct_answer }) => correct_answer)).toEqual(
    expect.arrayContaining(['C', '海南']),
  );

  const before = platform.mistakes.count({ notebook_id: '7' });
  // The same save is sent twice. The first must report no duplicates, which also shows that the
  // job stored nothing by itself; the second must store nothing and count all items as duplicates.
  const save = () => student.read('POST', '/corrections/7/extract/save', { items, dedupe: true });
  expect(await save()).toMatchObject({ count: items.length, duplicate_count: 0 });
  expect(await save()).toMatchObject({ count: 0, duplicate_count: items.length });
  expect(platform.mistakes.count({ notebook_id: '7' })).toBe(before + items.length);
  // A job is found only by the person who started it; for a teacher it is the same as one that
  // does not exist.
  expect((await teacher.send('GET', `${path}/${job_id}`)).status).toBe(404);
});

test('photos that were sent in a chat are read, too, also where the paper lies on its side', async () => {
  const form = new FormData();
  // The print is turned by a quarter, so its text can be read only if the service finds out which
  // way is up.
  const paper = await sharp(await readFile(new URL('fixtures/paper.png', import.meta.url)))
    .rotate(90)
    .toBuffer();
  form.set('file', new File([new Uint8Array(paper)], '作业.png', { type: 'image/png' }));
  // The message refers to the uploaded file by its id, not by a web address.
  const { id: url } = await student.read('POST', '/resources/?', form);
  // The two messages link to each other by parentId and childrenIds, and currentId names the last
  // one. Neither contains a right answer, so 4N and x=5 can come only from the picture.
  const asked = { id: 'q', parentId: null, childrenIds: ['a'], role: 'user', content: '错在哪？' };
  const messages = {
    q: { ...asked, files: [{ type: 'image', url }] },
    a: { id: 'a', parentId: 'q', childrenIds: [], role: 'assistant', content: '先看单位。' },
  };
  const chat = { title: '作业', history: { messages, currentId: 'a' } };
  const { id } = await student.read<{ id: string }>('POST', '/conversations/new', { chat });

  const path = '/corrections/29/extract/chats/jobs';
  const { job_id } = await student.read('POST', path, { chat_ids: [id] });
  // Reading a picture takes longer than the one second that poll waits by default.
  await expect
    .poll(() => student.read('GET', `${path}/${job_id}`), { timeout: 60_000 })
    .toMatchObject({
      result: { items: [{ correct_answer: '4N' }, { correct_answer: 'x=5' }] },
    });
});

test('a photo of a paper gives the mistakes that are written there; others are refused, each for its reason', async () => {
  // Uploads the picture first and then asks for its mistakes by the id; the raw response is
  // returned so that refusals can be checked, too.
  const extract = async (picture: Uint8Array<ArrayBuffer>) => {
    const form = new FormData();
    form.set('file', new File([picture], '卷子.png', { type: 'image/png' }));
    const { id } = await student.read('POST', '/resources/?', form);
    return student.send('POST', `/corrections/29/extract/image/${id}`, { count: 10 });
  };
  const paper = await readFile(new URL('fixtures/paper.png', import.meta.url));
  const { items } = await (await extract(new Uint8Array(paper))).json();
  expect(items).toMatchObject([
    { student_answer: '6N', correct_answer: '4N' },
    { question: '解方程3x+5=20', student_answer: 'x=3', correct_answer: 'x=5' },
  ]);
  // A plain area of colour is a valid picture without any writing, so it is refused because
  // nothing was found, not because it could not be opened.
  const wall = sharp({ create: { width: 300, height: 200, channels: 3, background: '#4a7' } });
  // The entries are built one after the other, and that order matters: resize changes the same
  // sharp object, so the small wall must be written out before. The second picture breaks off
  // after 20 bytes, within the PNG header; the third is intact, but has 81 million pixels.
  const refusals = [
    [await wall.png().toBuffer(), '没有找到'],
    [paper.subarray(0, 20), '打不开'],
    [await wall.resize(9000, 9000).png().toBuffer(), '打不开'],
  ] as const;
  // The status is 422 for all three, so only the text tells the student what was wrong.
  for (const [picture, why] of refusals) {
    const answer = await extract(new Uint8Array(picture));
    expect(answer.status).toBe(422);
    expect(await answer.text()).toContain(why);
  }
});

const upload = async (file: File) => {
  const form = new FormData();
  form.set('file', file);
  return (await student.read<{ id: string }>('POST', '/resources/?', form)).id;
};

test('of more mistakes than were asked for the rest comes the next time, and nothing is kept quiet', async () => {
  // Fourteen mistakes with a limit of ten, so that four must be left over.
  const mistakes = Array.from({ length: 14 }, (_, at) => ({
    question: `${at} 的平方`,
    student_answer: '0',
    correct_answer: `${at * at}`,
  }));
  const id = await upload(new File(['x'], '卷子.png', { type: 'image/png' }));
  // Both fakes serve a single call and are therefore set anew for each request. The mistakes come
  // from the faked answer, whatever the file contains.
  const extract = async () => {
    vi.mocked(modelFor).mockResolvedValueOnce('connected');
    vi.mocked(askForJson).mockResolvedValueOnce({ mistakes });
    return student.read('POST', `/corrections/29/extract/image/${id}`, { count: 10 });
  };
  // The first request keeps ten of the fourteen and reports four left. The second is given the
  // same fourteen, knows ten of them again and so has room for the other four.
  expect(await extract()).toMatchObject({ count: 10, duplicate_count: 0, left_count: 4 });
  expect(await extract()).toMatchObject({ count: 4, duplicate_count: 10, left_count: 0 });
});

test('a long paper is read to its end, and of an endless one the share is told that was not', async () => {
  vi.mocked(modelFor).mockResolvedValue('connected');
  // The fake model finds only the first and the last question of the paper, and only in the piece
  // of text it is given. A count of 2 therefore shows that the reading reached the end.
  vi.mocked(askForJson).mockImplementation(async (_platform, _c, _model, text) => ({
    mistakes: [...text.matchAll(/(?<=^\d+\. )(?:首|末)题$/gm)].map(([question]) => ({
      question,
      answer: '1',
    })),
  }));
  // Each filler line takes about 19 characters with its number, so 4,000 of them make some 75,000
  // characters and 24,000 some 469,000.
  const paper = (count: number) =>
    ['首题', ...Array(count).fill('一道普通的题目，做对了。'), '末题']
      .map((question, at) => `${at + 1}. ${question}`)
      .join('\n');
  const ingest = async (text: string) => {
    const id = await upload(new File([text], '卷子.txt'));
    return student.read('POST', `/corrections/29/ingest/file/${id}`, {});
  };
  expect(await ingest(paper(4000))).toMatchObject({ count: 2, unread_share: 0 });
  const { unread_share } = await ingest(paper(24_000));
  // One digit of precision allows a difference of less than 0.05, so the share may lie between
  // 0.55 and 0.65.
  expect(unread_share).toBeCloseTo(0.6, 1);
  // These fakes hold for every call until they are taken back; otherwise the following tests would
  // get their answers, too.
  vi.mocked(modelFor).mockRestore();
  vi.mocked(askForJson).mockRestore();
});

test('a file gives its mistakes once', async () => {
  // The source is a file the service already holds, and the request repeats unchanged. The second
  // time its four mistakes are recognised by what is stored.
  const ingest = () => student.read('POST', '/corrections/29/ingest/file/float-test', {});
  expect(await ingest()).toMatchObject({ count: 4, duplicate_count: 0 });
  expect(await ingest()).toMatchObject({ count: 0, duplicate_count: 4 });
});

test('mistakes of one paper stand in its order, also when they are reviewed', async () => {
  const { id } = await student.read<{ id: string }>('POST', '/corrections/', { name: '一张卷子' });
  // All three are saved by one request, and the names themselves say which order is expected.
  const items = ['第一', '第二', '第三'].map((question) => ({
    question,
    student_answer: 'A',
    correct_answer: 'B',
  }));
  await student.read('POST', `/corrections/${id}/extract/save`, { items });
  // The review queue wraps each item once more, so the same list serves both checks. For arrays
  // toMatchObject compares length and order as well.
  const inOrder = items.map(({ question }) => ({ data: { question } }));
  expect(await student.read('GET', `/corrections/${id}/items`)).toMatchObject({ items: inOrder });
  expect(await student.read('GET', `/learning/wrongbook/${id}/review/queue`)).toMatchObject({
    items: inOrder.map((item) => ({ item })),
  });
});

test('what was found for a wrongbook that is deleted meanwhile is refused, not lost in an error', async () => {
  const { id } = await student.read<{ id: string }>('POST', '/corrections/', { name: '临时' });
  // The fake serves as a hook in the middle of the request: the wrongbook still exists when the
  // request comes in, and is gone by the time the mistakes are to be stored.
  vi.mocked(modelFor).mockImplementationOnce(async () => {
    await student.read('DELETE', `/corrections/${id}`);
    return null;
  });
  const answer = await student.send('POST', `/corrections/${id}/ingest/file/float-test`, {});
  expect(answer.status).toBe(404);
});

test('a teacher comments the mistakes of their own students, and changes only their own notes', async () => {
  const path = '/corrections/teacher/wrongbook-items/phy-lever-arm/feedback';
  // Somebody who does not teach the student gets 404, not 403, and so does not learn that the item
  // exists.
  expect((await stranger.send('POST', path, { content: '再想想' })).status).toBe(404);
  expect(
    (await stranger.send('GET', '/corrections/teacher/students/student/wrongbook')).status,
  ).toBe(404);
  // The blanks around the comment are sent on purpose; it must be stored without them.
  const { feedback } = await teacher.read<{ feedback: Json[] }>('POST', path, {
    content: ' 再想想 ',
  });
  // The item already has a comment by another teacher, and the new one is added behind it. This
  // teacher can see the first but gets 403 when changing it.
  const [byLiu, own] = feedback;
  expect(own).toMatchObject({ content: '再想想', teacher_name: '陈雨桐' });
  expect((await teacher.send('PUT', `${path}/${byLiu.id}`, { content: 'x' })).status).toBe(403);

  // The student hears of it, in the words that stand there now.
  const heard = async () => {
    const { notifications } = await student.read<{ notifications: Json[] }>(
      'GET',
      '/learning/notifications/me',
    );
    // The title contains the teacher's name, which keeps notices about other comments out of the
    // list.
    return notifications.filter(({ title }) => title === '陈雨桐点评了你的错题');
  };
  // An edit must rewrite the notice that is already there, not add a second; deleting the comment
  // must take the notice away as well.
  await teacher.read('PUT', `${path}/${own.id}`, { content: '先画力臂' });
  expect(await heard()).toMatchObject([{ content: '先画力臂' }]);
  await teacher.read('DELETE', `${path}/${own.id}`);
  expect(await heard()).toEqual([]);
  // The other teacher's comment must have come through all of this unchanged.
  expect(platform.mistakes.get('phy-lever-arm')!.feedback).toEqual([byLiu]);
});

test('a chat that no model would read costs nothing of the others, and each question is found once', async () => {
  // The second spelling differs from this one only in its blanks and the full-width equals sign,
  // so both must count as one question.
  const found = { question: '7 × 8 =', student_answer: '54', correct_answer: '56' };
  // The model is chosen once for the job, then asked once for each chat. The first call fails and
  // the second gives the question twice.
  vi.mocked(modelFor).mockResolvedValueOnce('connected');
  vi.mocked(askModel)
    .mockRejectedValueOnce(new Error('busy'))
    .mockResolvedValueOnce({ mistakes: [found, { ...found, question: '7×8＝' }] });
  const chat_ids = platform.chats
    .all({ owner: 'student' })
    .slice(0, 2)
    .map(({ id }) => id);
  const path = '/corrections/29/extract/chats/jobs';
  const before = platform.mistakes.count({ notebook_id: '29' });
  const { job_id } = await student.read('POST', path, { chat_ids, save: true });
  // The failure is noted only at the chat it belongs to, and the job still completes. Of the two
  // spellings one is saved and one counted as a duplicate.
  await expect
    .poll(() => student.read('GET', `${path}/${job_id}`))
    .toMatchObject({
      status: 'completed',
      result: {
        saved_count: 1,
        duplicate_count: 1,
        chat_results: [{ error: expect.any(String) }, { saved_count: 1 }],
      },
    });
  expect(platform.mistakes.count({ notebook_id: '29' })).toBe(before + 1);
});
