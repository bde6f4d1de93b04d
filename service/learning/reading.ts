import { type Json, textOf } from '../base/http.ts';
import { plainAnswer } from './plainAnswer.ts';
import { withNumbersApart } from './questionNumbers.ts';
import { compareValues } from './sameValue.ts';

// Finds mistakes in what students write themselves, by the words and signs that mark one: their own answer,
// and the right one. A question without both is no mistake that could be told from the text.

export interface ReadMistake {
  question: string;
  options?: { label: string; text: string }[];
  student_answer: string;
  answer: string;
  correct_answer: string;
  analysis?: string;
  mistake_reason?: string;
  type: 'choice' | 'blank' | 'judge' | 'short';
  /** How sure the reading is, up to 1. */
  confidence: number;
}

const NUMBER =
  /^\s*(?:第\s*[\d一二三四五六七八九十]{1,3}\s*题\s*[.．、:：]?|(?:题目|question)\s*\d{0,3}\s*[.．、:：]|q\s*\d{1,3}\s*[.．、:：]|例题?\s*\d{1,3}(?!\d)\s*[.．、:：]?|【题目】|\d{1,3}\s*(?:[．、)）]|[.:：](?!\d)))\s*/i;
/** Parts of one question, which share what stands above them. */
const PARTS = [/^\s*[（(]\s*\d{1,2}\s*[)）]/, /^\s*[①-⑳]/];
const PART = new RegExp(PARTS.map(({ source }) => source).join('|'));
const FIRST_PART = /(?<=[^a-z])(?=[（(]\s*1\s*[)）]|①)/i;
/** "我的答案：" or 【我的答案】 */
const label = (words: string) => `(?:【\\s*(?:${words})\\s*】\\s*[:：]?|(?:${words})\\s*[:：])`;
const STUDENT =
  "(?:我|学生|你)的?(?:答案|作答|解答)|我[选填写答]的?是?|错误答案|错解|原答案|(?:my|student|student's|your) ?answer";
const WORDS = {
  student: STUDENT,
  correct: '正确答案|参考答案|标准答案|答案|正解|订正|(?:correct ?)?answer|key',
  reason: '错因|错误原因|原因|reason|why',
  analysis: '解析|分析|详解|analysis|explanation',
};
type Field = keyof typeof WORDS;
const FIELDS = Object.keys(WORDS) as Field[];
const startOf = (field: Field) =>
  new RegExp(`^\\s*(?:${label(WORDS[field])}${field === 'student' ? '|→|->|=>' : ''})\\s*`, 'i');
const LABELS = Object.fromEntries(FIELDS.map((field) => [field, startOf(field)])) as Record<
  Field,
  RegExp
>;
/** Where something else begins within a line. A lone "answer:" may belong to the sentence. */
const NEXT = '(?:正确答案|参考答案|标准答案|正解|订正|correct answer|错因|解析)\\s*[:：]';
/** Only behind an answer: a question may speak of scores, too. */
const SCORE = `(?=(?:得分|score)\\s*[:：])(?<=(?:${STUDENT}|${WORDS.correct})\\s*[:：].{1,99})`;
const END_OF_QUESTION = '[？?。．）)_＿=＝]';
const INLINE = new RegExp(
  `(?=【\\s*(?:${Object.values(WORDS).join('|')})\\s*】)|(?<![\\s，,；;])[\\s，,；;]+(?=${STUDENT}\\s*[:：]|${NEXT})|(?<=${END_OF_QUESTION})(?=(?:${STUDENT})\\s*[:：])|(?=${NEXT})(?<=(?:^|\\s|${END_OF_QUESTION})(?:${STUDENT})\\s*[:：].+)|${SCORE}`,
  'i',
);
const BULLET = new RegExp(
  `^[ \\t]*[-*•][ \\t]+(?=${Object.values(WORDS).map(label).join('|')})`,
  'gim',
);
const OPTION = /^\s*[(（]?([A-H])\s*[.．、)）:：]\s*(.+)$/;
const CORRECTED = /^(.*?)(?:改为|应为|应该是|should be|correct(?:ed)?)\s*[:：]\s*(.+)$/i;
/** What a teacher put behind an answer. In "√2" and "2×10³" the signs belong to it, and alone they are it. */
const MARK = /(?<=\S)\s*(?:[✓✔✗✘].*|[√×])$/u;
const RIGHT = /^[✓✔√]/;

/** What may stand below an answer and is no part of it. */
const REMARK =
  /^\s*(?:【?(?:\S{0,6}老师|评语|批注|得分|知识点|考点|难度|teacher|comment|score)\s*[:：】]|[一二三四五六七八九十]{1,3}、)/i;
/** "二、填空题（每空 2 分）", above the questions that follow. */
export const SECTION =
  /^[ \t]*[一二三四五六七八九十]{1,3}、[ \t]*\n?[^\s，。]{0,6}题[：:]?(?:[ \t]*[（(].*)?$/gm;
const WORKING = /[=＝≈]|^\s*[∴∵]/;

/** An answer within a sentence: quoted, a formula, a letter, or the words up to the next stop. */
const ANSWER = '(“[^”]+”|"[^"]+"|\\$[^$]+\\$|[A-H](?![a-zA-Z])|[^，。,;；！!？?]{1,40})';
/** What somebody has worked out: "x=5" or "3.5 千米了，为什么？", up to the next word. "我得先移项" is none. */
const RESULT =
  '(\\$[^$]+\\$|(?:[a-zA-Z]\\s*[=＝]\\s*)?[-−]?\\d[^，。,;；！!？?]{0,40}?)(?=\\s*(?:了|哪|对|错|为|是|怎|[，。,;；！!？?]|\\.(?!\\d)|$))';
const SAID =
  '写(?:成了?|了|的是?)?|列的是|选(?:了|的是|的)?|说|填(?:了|的是?)?|算出来是|答(?:了|的是)?|所以面积是';
const GOT = '(?:算(?:出来?|成|得|的)?|得(?:到|出)?)(?:了|的?是)?';
const OWN = new RegExp(
  `我(?:又|就|抢着|这次|还)?(?:[^。？！]{0,24}?)(?:(?:${SAID})\\s*${ANSWER}|${GOT}\\s*${RESULT})`,
);
const WORKED_OUT = new RegExp(
  `(?:算出来是|得到的是|结果是|所以[^，。]{0,8}是)\\s*${ANSWER}|\\bI got\\s*${RESULT}`,
);
/** "正确答案是多少？" tells none. */
const TOLD = new RegExp(
  `(?:应该是|正确的是|正确答案是|答案是|应当是|应选)(?!\\s*(?:多少|什么|几(?!何)|哪[一个种项]))\\s*${ANSWER}`,
);

/** A letter before an option. Only behind a blank may it have the comma of a list: "A、B、C 三点". */
const LETTER = /(?:(?<=^|\s)[(（]?([A-H])\s*、|[(（]?([A-H])\s*[.．)）])\s*(?=\S)/g;

/**
 * Papers save lines: options stand side by side, "A. 3  B. 4", and answers behind their question. Who reads them in
 * a photo may lose the blanks, "A.3.5NB.3.9N".
 */
function apart(line: string): string[] {
  const parts = line.split(INLINE).flatMap((part) => {
    const starts: number[] = [];
    let next = 0;
    let end = 0;
    for (const { 0: label, 1: one, 2: other, index } of part.matchAll(LETTER)) {
      const letter = one ?? other;
      const code = letter.charCodeAt(0);
      const before = part.slice(end, index).trim();
      const isFirst =
        letter === 'A' ? /(?:^|[\s)）。？?:：_＿])$/.test(part.slice(0, index)) : !before;
      if (starts.length ? code !== next || !before : !isFirst) continue;
      starts.push(index);
      next = code + 1;
      end = index + label.length;
    }
    if (starts.length < 2) return [part];
    return [0, ...starts].map((start, at) => part.slice(start, starts[at]));
  });
  return line.trim() ? parts.filter((part) => part.trim()) : [line];
}

/** A question of a paper without the options below or behind it, and those. */
export function withoutOptions(written: string) {
  const lines = written.split('\n').flatMap(apart);
  const options = lines.flatMap((line) => OPTION.exec(line)?.[2].trim() ?? []);
  const question = lines.filter((line) => !OPTION.test(line)).join('\n');
  return options.length > 1
    ? { question: question.trim(), options }
    : { question: written.trim(), options: [] };
}

const COLUMNS = {
  question: '题目',
  student: '我的答案',
  correct: '正确答案',
  reason: '错因',
  analysis: '解析',
};
type Column = keyof typeof COLUMNS;
const columnOf = (title: string): Column | undefined =>
  FIELDS.find((name) => new RegExp(`^(?:${WORDS[name]})$`, 'i').test(title)) ??
  (/^(?:错?题目?|题干|题目内容|问题|question)$/i.test(title) ? 'question' : undefined);

/** A table of mistakes, as it comes out of a document or a spreadsheet, written as one question after another. */
function withoutTables(lines: string[]) {
  let columns: (Column | undefined)[] | undefined;
  return lines.flatMap((line) => {
    const cells = line
      .replace(/^\s*\||\|\s*$/g, '')
      .split(/[|\t]/)
      .map((cell) => cell.trim());
    const titles = cells.map(columnOf);
    if (['question', 'student', 'correct'].every((name) => titles.includes(name as Column))) {
      columns = titles;
      return [];
    }
    if (cells.length < 3) columns = undefined;
    if (!columns) return [line];
    const told = (Object.keys(COLUMNS) as Column[]).flatMap((name) => {
      const cell = cells[columns?.indexOf(name) ?? -1];
      return cell ? [`${COLUMNS[name]}：${cell}`] : [];
    });
    return [...told, ''];
  });
}

/** Mistakes in a corrected paper, in notes, or in one question that was pasted with its answers. */
export function mistakesInText(written: string): ReadMistake[] {
  const { text, blocks } = questionsIn(written);
  const labelled = blocks.map(readLabelled).flatMap(labelledMistake);
  return labelled.length ? labelled : text.split(/\n\s*\n/).flatMap((part) => readProse(part));
}

/**
 * Questions whose right answer isn't written there, for their student to fill in: those that are marked as wrong,
 * else all but those marked as right.
 */
export function unansweredInText(written: string): ReadMistake[] {
  const { blocks, isPaper } = questionsIn(written);
  const read = blocks
    .map(readLabelled)
    .filter(({ question, student, correct, mark }) =>
      Boolean(question && (isPaper || student) && !correct && !RIGHT.test(mark)),
    );
  const wrong = read.filter(({ mark }) => mark);
  return (wrong.length ? wrong : read).map(({ question, options, student, more }) =>
    asRead(question, options, student, '', 0.5, more),
  );
}

function questionsIn(written: string) {
  const { count, text } = withNumbersApart(written);
  const plainLines = (count > 1 ? text : written)
    .replaceAll('\r\n', '\n')
    .replace(/(?<![\w)*])\*\*([^*\n]+)\*\*/g, '$1')
    .replace(BULLET, '')
    .replace(SECTION, '')
    .split('\n');
  const lines = withoutTables(plainLines).flatMap(apart);
  const questions = startsIn(lines, NUMBER);
  const blocks = questions.length
    ? blocksAt(lines, questions).flatMap(partsAnswered)
    : partsOf(lines);
  const isPaper = questions.length > 0 || lines.some((line) => PART.test(line));
  return { text: lines.join('\n'), blocks, isPaper };
}

const startsIn = (lines: string[], sign: RegExp) =>
  lines.flatMap((line, at) => (sign.test(line) ? [at] : []));
const blocksAt = (lines: string[], starts: number[]) =>
  starts.map((start, at) => lines.slice(start, starts[at + 1]));

const isAnswered = (lines: string[]) => lines.some((line) => LABELS.student.test(line));

/** Each part of a question, below what all of them share. What is listed below an answer are its points. */
function partsOf(lines: string[], sign = PART, leastAnswered = 0) {
  const starts = startsIn(lines, sign);
  const shared = lines.slice(0, starts[0]);
  const parts = blocksAt(lines, starts);
  if (!parts.length || isAnswered(shared) || parts.filter(isAnswered).length < leastAnswered)
    return [lines];
  return parts.map((part) => [...shared, ...part]);
}

/** Of a question that has one answer for all its parts there is only the whole. */
function partsAnswered(question: string[]) {
  // The first part may stand in the line of the question.
  const [first, ...below] = question;
  const lines = [...first.split(FIRST_PART), ...below];
  // ① may be a statement above (1), or a step of it.
  const parts = PARTS.reduce(
    (found, sign) => found.flatMap((one) => partsOf(one, sign, 2)),
    [lines],
  );
  return parts.length > 1 ? parts : [question];
}

const IS_CORRECTED = new RegExp(label(STUDENT), 'i');
/** A blank line, or the answers below all questions. */
const END = /^\s*(?:$|(?:参考)?答案|answers?\b)/i;

/** A corrected paper without what its student has answered. */
export function withoutOwnAnswers(written: string) {
  if (!IS_CORRECTED.test(written)) return written;
  let isOwn = false;
  const isLeft = (line: string) => {
    const isOther = [...Object.values(LABELS), NUMBER, END].some((start) => start.test(line));
    if (isOther) isOwn = LABELS.student.test(line);
    return !isOwn;
  };
  return written.split('\n').flatMap(apart).filter(isLeft).join('\n');
}

/** What a student asked about an answer of theirs, as far as the reply names the right one. */
export function mistakesInTalk(asked: string, reply: string): ReadMistake[] {
  const labelled = mistakesInText(asked).map((found) => ({ ...found, analysis: reply }));
  return labelled.length ? labelled : readProse(asked, reply);
}

function readLabelled(lines: string[]) {
  const found: Record<Field, string[]> = { student: [], correct: [], reason: [], analysis: [] };
  const question: string[] = [];
  const options: { label: string; text: string }[] = [];
  let field: Field | undefined;
  let mark = '';
  for (const line of lines) {
    if (!line.trim()) {
      if (field) field = undefined;
      continue;
    }
    const labelled = FIELDS.find((name) => LABELS[name].test(line));
    if (labelled) {
      field = labelled;
      if (field === 'student') mark = MARK.exec(line)?.[0].trim() ?? '';
      found[field].push(line.replace(LABELS[labelled], '').trim().replace(MARK, ''));
      continue;
    }
    const corrected = found.student.length ? CORRECTED.exec(line) : null;
    if (corrected) {
      const why = corrected[1].replace(/^[^：:，。]{1,8}[：:]/, '').trim();
      if (why) found.reason.push(why);
      found.correct.push(corrected[2].trim());
    } else if (found.student.length && REMARK.test(line)) field = undefined;
    else if (field) {
      const isMore = field === 'analysis' || field === 'reason' || !found[field].at(-1);
      const isPoint = PART.test(line) && PART.test(found[field].join(''));
      if (isMore || isPoint || WORKING.test(line)) found[field].push(line.trim().replace(MARK, ''));
    } else if (!found.student.length) {
      const option = OPTION.exec(line);
      if (option) options.push({ label: option[1], text: option[2].trim() });
      else question.push(line.replace(question.length ? '' : NUMBER, '').trim());
    }
  }
  const all = (name: Field) => found[name].join('\n').trim();
  return {
    question: question.join('\n').trim(),
    options,
    student: all('student'),
    correct: all('correct'),
    /** What a teacher put behind the answer. */
    mark,
    more: { mistake_reason: all('reason'), analysis: all('analysis') },
  };
}

const labelledMistake = ({
  question,
  options,
  student,
  correct,
  more,
}: ReturnType<typeof readLabelled>) => mistakeOf(question, options, student, correct, 0.95, more);

/** “一粒玉米是种子还是果实？我抢着说“种子”，正确的是“果实”。” */
function readProse(text: string, reply = ''): ReadMistake[] {
  const own = OWN.exec(text) ?? WORKED_OUT.exec(text);
  if (!own) return [];
  const said = TOLD.exec(text.slice(own.index + own[0].length)) ?? TOLD.exec(reply);
  const student = unquoted(own[1] ?? own[2]);
  const correct = said ? unquoted(said[1]) : rightIn(reply, student);
  // The reply may only write it otherwise: 3/2 for 1.5, or 4 for 4 千米.
  const isSame = () => {
    const [right, given] = [correct, student].map((text) =>
      plainAnswer(text).replace(/(?<=\d)\s*[一-龥][一-龥/²³]*$/, ''),
    );
    return ['same', 'likely'].includes(compareValues(right, given));
  };
  if (!said && isSame()) return [];
  const before = text.slice(0, own.index).trim();
  const options = before.split('\n').flatMap((line) => {
    const option = OPTION.exec(line);
    return option ? [{ label: option[1], text: option[2].trim() }] : [];
  });
  const asked = before
    .split('\n')
    .filter((line) => !OPTION.test(line))
    .join('\n')
    .replace(/^[^？?＿_]*?(?:填空|一道|问|填图)[^：:？?]*[：:]/, '')
    // What follows the question is how the student came to the answer.
    .replace(/(?<=[？?。）)＿_])\s*(?:\n\s*\n|这次我|我)[^]*$/, '')
    .replace(/(?:这次|[，,])$/, '')
    .trim();
  const isQuestion =
    /[？?=＝]|[＿_]{2,}|（\s*）|求|解(?:释|方程|不等式)|计算|化简|\d\s*[-−+×÷*/]\s*[\d(（]/.test(
      asked,
    );
  if (!isQuestion) return [];
  return mistakeOf(asked, options, student, correct, said ? 0.85 : 0.6, {
    analysis: reply,
  });
}

/** What a reply stresses, or where its last formula ends when the answer was a number. */
function rightIn(reply: string, student: string) {
  const [, unknown] = /^\$?\s*([a-z])\s*[=＝]/i.exec(student) ?? [];
  const resultsIn = (formulas: RegExp) =>
    [...reply.matchAll(formulas)].flatMap(([, formula = '']) => {
      const [first, ...others] = formula.split('=');
      const name = first.replace(/\\[a-z]+|_\{[^}]*\}/gi, '').trim();
      // 3x = 15 is only on the way to a result.
      const isResult = unknown ? name === unknown : /^(?:[a-z]|[^a-z]*)$/i.test(name);
      return isResult ? others.slice(-1) : [];
    });
  const results = [
    ...resultsIn(/\$\$[^$]+\$\$|\$([^$]+)\$/g),
    ...resultsIn(/\$\$([^$]+)\$\$/g),
  ].map((one) => one.trim());
  const result = results.at(-1);
  // A reply that explains a law has other numbers, or several roots.
  const isTold = unknown ? new Set(results).size === 1 : student.startsWith('$');
  const isWorkedOut = new RegExp(`^${RESULT}$`).test(student);
  if (result && isTold && isWorkedOut) {
    const right = (unknown ? `${unknown} = ` : '') + result;
    return /^\$|\\/.test(student + right) ? `$${right}$` : right;
  }
  const stressed = Array.from(
    reply.matchAll(/(?:是|\bis)\s*\*\*([^*]{1,40})\*\*/g),
    ([, words]) => words,
  );
  // "关键是 **先乘后除**" says nothing of a number.
  const told = stressed.find((words) => !isWorkedOut || /\d/.test(words));
  return told ?? /译成“([^”]+)”/.exec(reply)?.[1] ?? '';
}

const unquoted = (text: string) =>
  text
    .trim()
    .replace(/^[“"](.*)[”"]$/s, '$1')
    .trim();
const plain = (text: string) => text.replace(/[\s。，,；;“”"$]|\.(?!\d)/g, '').toLowerCase();

function mistakeOf(
  question: string,
  options: { label: string; text: string }[],
  student: string,
  correct: string,
  confidence: number,
  more: Pick<ReadMistake, 'mistake_reason' | 'analysis'>,
): ReadMistake[] {
  if (!question.trim() || !student || !correct || plain(student) === plain(correct)) return [];
  return [asRead(question, options, student, correct, confidence, more)];
}

function asRead(
  question: string,
  options: { label: string; text: string }[],
  student: string,
  correct: string,
  confidence: number,
  more: Pick<ReadMistake, 'mistake_reason' | 'analysis'>,
): ReadMistake {
  const isTruth = [student, correct].every((answer) =>
    /^(?:[√×对错]|正确|错误|true|false)$/i.test(answer),
  );
  const type = options.length
    ? 'choice'
    : isTruth
      ? 'judge'
      : /[＿_]{2,}/.test(question)
        ? 'blank'
        : 'short';
  const filled = Object.fromEntries(Object.entries(more).filter(([, text]) => text));
  return {
    question: question.trim(),
    ...(options.length && { options }),
    student_answer: student,
    answer: correct,
    correct_answer: correct,
    ...filled,
    type,
    confidence,
  };
}

/** The question and its answers as a notebook keeps them; the points are those that the person has met. */
export function asMistake(found: ReadMistake, knownPoints: string[], more: Json = {}): Json {
  const text = [found.question, found.mistake_reason, found.analysis].map(textOf).join('\n');
  const points = knownPoints
    .filter((point) => point.length > 1 && text.includes(point))
    .slice(0, 4);
  return { ...found, ...more, knowledge_points: points, tags: points };
}
