import { markdownToPlainText } from '#content/plainText.ts';
import { type Language, languageOf } from '../answers/demo/topics.ts';
import type { Difficulty, Kind, MadeQuestion, Wishes } from './questions.ts';
import { withNumbersApart } from './questionNumbers.ts';
import { SECTION, withoutOptions, withoutOwnAnswers } from './reading.ts';

/** Where the answer goes in a question. */
export const GAP = '____';

/** What a text says somewhere. With a gap it is a sentence that the answer completes. */
interface Fact {
  text: string;
  answer: string;
  /** What the same text says elsewhere, in the same sort of place, and so not here. */
  others: string[];
  /** The passage that the answer is taken from. */
  source: string;
  topic: string;
  level: number;
  /** Those that an exercise has of its own, in their order. */
  options?: string[];
}

const LEVELS: Record<Difficulty, number> = { easy: 1, mixed: 2, medium: 2, hard: 3 };
const CHOICES = 4;

/** Questions that the text itself answers: its exercises, tables, explained words and stressed ones. */
export function questionsInText(text: string, { count, kinds, difficulty }: Wishes) {
  const language = languageOf(text);
  const facts = factsIn(text, language);
  const open = shuffled(facts).toSorted((one, other) =>
    difficulty === 'mixed' ? 0 : distance(one, difficulty) - distance(other, difficulty),
  );
  const made: { question: MadeQuestion; place: number }[] = [];
  // The kinds take turns, and who finds nothing more leaves the rest to the others.
  let waiting = kinds;
  while (made.length < count && waiting.length) {
    for (const kind of waiting) {
      if (made.length === count) break;
      // Any of them can be asked for in words, once nobody else wants it.
      const takesRest = kind === 'short' && waiting.length === 1;
      const fact =
        open.find((candidate) => suits(candidate, kind, kinds)) ?? (takesRest && open[0]);
      if (!fact) {
        if (kind !== 'short' || takesRest) waiting = waiting.filter((other) => other !== kind);
        continue;
      }
      // One sentence gives one question: another would tell its answer.
      for (const used of open.filter(({ source }) => source === fact.source))
        open.splice(open.indexOf(used), 1);
      made.push({ question: ask(fact, kind, language), place: facts.indexOf(fact) });
    }
  }
  // Within a kind they keep the order of the text.
  const rank = ({ question }: (typeof made)[number]) => kinds.indexOf(question.type);
  return made
    .toSorted((one, other) => rank(one) - rank(other) || one.place - other.place)
    .map(({ question }) => question);
}

const distance = ({ level }: Fact, difficulty: Difficulty) => Math.abs(level - LEVELS[difficulty]);

function suits(fact: Fact, kind: Kind, kinds: Kind[]): boolean {
  const { text, answer, others, options } = fact;
  if (options) return kind === 'choice';
  const gaps = text.split(GAP).length - 1;
  if (kind === 'short') {
    const isBlank = kinds.includes('blank') && suits(fact, 'blank', kinds);
    return !gaps || !(others.length || isBlank);
  }
  // What has to be written word for word is short.
  const longest = /\p{Script=Han}/u.test(answer) ? 10 : 30;
  if (kind === 'blank') return gaps === 1 && answer.length <= longest;
  return gaps === 1 && others.length >= (kind === 'choice' ? 2 : 1);
}

function ask(fact: Fact, kind: Kind, language: Language): MadeQuestion {
  const { text, answer, others, source, topic, options } = fact;
  const zh = language === 'zh';
  const question = {
    type: kind,
    question: text,
    options: [] as string[],
    answer,
    analysis: [answer, text].includes(source)
      ? ''
      : `${zh ? '材料原文：' : 'The text says: '}${source}`,
    knowledge_points: topic ? [topic] : [],
  };
  if (options) {
    // Whoever wants no choices is asked with the options in sight.
    if (kind === 'choice') question.options = options;
    else question.question += options.map((option) => `\n- ${option}`).join('');
  } else if (kind === 'choice') {
    question.options = shuffled([answer, ...shuffled(others).slice(0, CHOICES - 1)]);
  }
  if (kind === 'true_false') {
    const isTrue = Math.random() < 0.5;
    question.options = TRUTHS[language];
    question.answer = question.options[isTrue ? 0 : 1];
    const claim = text.replace(GAP, () => (isTrue ? answer : shuffled(others)[0]));
    question.question = `${zh ? '根据材料判断：' : 'True or false, by the text: '}${claim}`;
  }
  return question;
}

export const TRUTHS = { zh: ['正确', '错误'], en: ['True', 'False'] };

interface Section {
  title: string;
  /** What the whole text is about, or the section where it has no title. */
  topic: string;
  body: string;
}

function factsIn(text: string, language: Language): Fact[] {
  const isPlain = !/\*\*|^[ \t]*\|/m.test(text);
  const stressed: Omit<Fact, 'others'>[] = [];
  const facts = sectionsOf(text.replace(/\r\n?|\f/g, '\n')).flatMap((written) => {
    const exercises = exercisesIn(written);
    if (exercises.length) return exercises;
    const section = { ...written, body: withoutOwnAnswers(written.body) };
    stressed.push(...stressedIn(section));
    return [
      ...tableFacts(section),
      ...termFacts(section),
      ...(isPlain ? [...measureFacts(section), ...subjectFacts(section)] : []),
      ...sectionFact(section, language),
    ];
  });
  return [...facts, ...withOthers(stressed)];
}

/** The parts between headings. Code holds no sentences. */
function sectionsOf(text: string): Section[] {
  const parts = text.replace(/^(```|~~~)[\s\S]*?^\1.*$/gm, '').split(/^(#{1,6})\s+(.+)$/m);
  const sections = [{ title: '', topic: '', body: parts[0] }];
  let subject = '';
  for (let at = 1; at < parts.length; at += 3) {
    const title = plain(parts[at + 1]).replace(/^[\d.、\s]+(?=\S)/, '');
    if (parts[at] === '#') [subject] = title.split(/[：:（(]/);
    sections.push({ title, topic: (subject || title).trim(), body: parts[at + 2] });
  }
  return sections.filter(({ body }) => body.trim());
}

const OWN_ANSWER =
  /(?<!\s)\s*(?:【(?:参考|正确)?答案】|(?:(?:参考|正确)?答案|订正|正解)[:：]|\b(?:correct )?answer:)\s*/i;
/** A worked answer goes on in the next line, up to another part or section. */
const END_OF_ANSWER =
  /\n(?![^\n:：]*[=＝≈])|\n(?=[ \t]*(?:[（(]\d{1,2}[)）]|[一二三四五六七八九十]{1,3}、))|\s*【|\s+解析[:：]/;
/** Below the questions, for all of them. */
const ANSWERS = /^[ \t>]*\*{0,2}(?:参考)?(?:答案|Answers?\b)[:：]?\*{0,2}[:：]?/im;
/** Word leaves a blank line between a question and its options or parts. */
const WITHIN = /(?<=\S[ \t]*)\n(?:[ \t]*\n)+(?=[ \t]*(?:[(（]?[A-H]\s*[.．、)）]|[(（]\d))/g;

/** Numbered exercises, with the answers below all of them or each with its own. */
function exercisesIn({ topic, body: written }: Section): Fact[] {
  const { count, text } = withNumbersApart(written);
  const body = withoutOwnAnswers(count > 1 ? text : written);
  const exercise = (question: string, answer: string): Fact => {
    const { question: asked, options } = withoutOptions(question);
    const chosen =
      /^[A-H](?![a-z])/i.test(answer) && options['ABCDEFGH'.indexOf(answer[0].toUpperCase())];
    const text = gapsIn(chosen ? asked : question);
    const fact = { text, others: [], source: text, topic, level: 3 };
    return chosen ? { ...fact, answer: chosen, options } : { ...fact, answer };
  };
  const own = body.split(/^[ \t]*\d+(?:\.(?!\d)|[．、)）])/m).flatMap((one, at) => {
    const [question, told = ''] = one.split(OWN_ANSWER);
    const [answer] = told.split(END_OF_ANSWER);
    return at && question.trim() && answer ? [exercise(question, answer.trim())] : [];
  });
  if (own.length > 1) return own;
  const [asked, answers] = body.replace(WITHIN, '\n').split(ANSWERS);
  if (!answers) return own;
  const questions = headedParts(asked).flatMap(({ heading, part }) => {
    const numbers = part.matchAll(
      /^[ \t]*(\d+)(?:\.(?!\d)|[．、)）])(.+(?:\n(?![ \t]*\d+(?:\.(?!\d)|[．、)）])|[ \t]*$).+)*)/gm,
    );
    return Array.from(numbers, ([, number, question]) => ({ heading, number, question }));
  });
  const keys = headedParts(inFull(answers));
  const below = questions.flatMap(({ heading, number, question }) => {
    // Where each part counts from 1, only its heading tells which answer is meant.
    const isOnly = questions.filter((other) => other.number === number).length === 1;
    const own = keys.filter((key) => key.heading === heading);
    const [answer] = [...own, ...(isOnly ? keys : [])]
      .map(({ part }) => numbered(part, Number(number)))
      .filter(Boolean);
    return answer ? [exercise(question, answer)] : [];
  });
  return below.length ? below : own;
}

/** What stands below headings such as "二、填空题". */
function headedParts(text: string) {
  const [first, ...others] = `\n${text}`
    .replace(SECTION, (heading) => `${heading.split('、')[0]}、`)
    .split(/^[ \t]*(?=[一二三四五六七八九十]{1,3}、)/m);
  const headed = others.map((part) => {
    const [heading] = part.split('、');
    return { heading, part: part.replace(/^[^\d\n]+/, '') };
  });
  return [{ heading: '', part: first }, ...headed];
}

const gapsIn = (question: string) => question.trim().replace(/_{2,}/g, GAP);

/** "1-5 CBADC" with each answer behind its number. */
const inFull = (answers: string) =>
  answers.replace(
    /(\d{1,3})\s*[-—–~～]\s*(\d{1,3})\s*[:：.、]?\s*([A-H](?:\s*[A-H])+)(?![a-z])/g,
    (all, first, last, letters) => {
      const each = letters.replace(/\s/g, '');
      if (each.length !== last - first + 1) return all;
      return [...each].map((letter, at) => `${Number(first) + at}. ${letter}`).join(' ');
    },
  );

/** Behind numbers, the surest first: "2.22" and a lone "3" are answers, too. */
const MARKS = ['(?:[．、)）]|\\.(?!\\d))\\s*', '\\.', '\\s+'];

/** The answer with this number, up to the next one. */
function numbered(answers: string, number: number) {
  const marks = /(?:^|[\s·;；])\d{1,3}[.．、)）]/.test(answers) ? MARKS.slice(0, 2) : MARKS;
  const find = (text: string, start: string) =>
    marks.map((mark) => new RegExp(`${start}${mark}(?=\\S)`).exec(text)).find(Boolean);
  const from = find(answers, `(?:^|[\\s·;；])${number}`);
  if (!from) return '';
  const rest = answers.slice(from.index + from[0].length);
  const next = find(rest, `[\\s·;；]${number + 1}`);
  return rest
    .slice(0, next?.index)
    .replace(/[\s·;；]+$/, '')
    .trim();
}

function tableFacts({ topic, body }: Section): Fact[] {
  const tables = body.matchAll(
    /^[ \t]*\|(.+)\|[ \t]*\n[ \t]*\|[ \t:|-]+\|[ \t]*\n((?:[ \t]*\|.+\|[ \t]*(?:\n|$))+)/gm,
  );
  return [...tables].flatMap(([, head, lines]) => {
    const heads = cellsOf(head);
    const rows = lines
      .trim()
      .split('\n')
      .map((line) => cellsOf(line.trim().slice(1, -1)));
    if (new Set(rows.map(([name]) => name)).size < rows.length) return [];
    return rows.flatMap((row) =>
      row.slice(1).flatMap((answer, index): Fact[] => {
        const column = index + 1;
        if (!row[0] || !heads[column] || !isAnswer(answer)) return [];
        // Where the first column has no heading, the things compared may be those on top.
        const isTurned = !heads[0] && !/\d/.test(answer);
        const [name, aspect] = isTurned ? [heads[column], row[0]] : [row[0], heads[column]];
        const alike = isTurned ? row.slice(1) : rows.map((other) => other[column]);
        const text = `**${unstressed(name)}** · ${aspect}`;
        const others = unlike(answer, alike);
        const source = `${text}：${answer}`;
        return [{ text: `${text}：${GAP}`, answer, others, source, topic, level: 1 }];
      }),
    );
  });
}

const cellsOf = (line: string) => line.split(/(?<!\\)\|/).map((cell) => cell.trim());
const isAnswer = (cell = '') => !!cell && cell.length <= 60 && !/^[-—–]+$/.test(cell);

/** Words that a list explains: `**word**: what it is`. */
function termFacts({ topic, body }: Section): Fact[] {
  const lines = [
    ...body.matchAll(
      /^[ \t]*(?:[-*+]|\d+[.、)])[ \t]+\*\*([^*\n]{1,30}?)[：:.。]?\*\*[：:]?[ \t]*(.{4,200})$/gm,
    ),
  ];
  const terms = lines.map(([, term]) => term);
  return lines.flatMap(([line, term, meaning]) => {
    const explains = /[：:]/.test(line.slice(0, line.indexOf(meaning))) && !meaning.includes(term);
    if (!explains || /[✗×❌]/.test(line) || !isBalanced(meaning)) return [];
    const others = unlike(term, terms);
    const source = `**${term}**：${meaning}`;
    return [{ text: `${GAP}：${meaning}`, answer: term, others, source, topic, level: 1 }];
  });
}

/** Sentences with one stressed word, which is what matters in them. */
const stressedIn = ({ topic, body }: Section): Omit<Fact, 'others'>[] =>
  sentencesIn(body).flatMap((sentence) => {
    const [word, ...more] = sentence.matchAll(/\*\*([^*\n]{1,30})\*\*/g);
    const rest = sentence.replace(word?.[0] ?? '', '');
    if (!word || more.length || plain(rest).length < 8 || rest.includes(word[1])) return [];
    const text = sentence.replace(word[0], GAP);
    if (/^____[：:]/.test(text)) return [];
    return [{ text, answer: word[1], source: sentence, topic, level: 2 }];
  });

/** What else the text stresses and would fit the gap: a number for a number, 夹边 for 夹角. */
const withOthers = (facts: Omit<Fact, 'others'>[]): Fact[] =>
  facts.map((fact) => {
    const { answer, source } = fact;
    const parts = partsOf(answer);
    const fits = (word: string) =>
      !source.includes(word) &&
      /\d/.test(word) === /\d/.test(answer) &&
      Math.abs(word.length - answer.length) <= Math.max(1, answer.length / 3) &&
      partsOf(word).some((part) => parts.includes(part));
    const stressed = facts.map((other) => other.answer);
    return { ...fact, others: unlike(answer, stressed).filter(fits) };
  });

const partsOf = (words: string): string[] =>
  words.toLowerCase().match(/\p{Script=Han}|[a-z]+/gu) ?? [];

const MEASURE =
  /(?<![\d.\-−–—~～^/年月])(\d+(?:\.\d+)?)(?=\s?(?:[年米克千毫厘吨升度天岁人万亿倍]|小时|分钟|公里|[kcm]?m\b|k?g\b|[℃%]|years?\b|days?\b|hours?\b|minutes?\b|people\b|percent\b|met(?:er|re)s?\b|kilomet(?:er|re)s?\b))|(?<=\b[Ii]n )(?:1\d|20)\d\d(?=[\s,.;])/g;

/** Sentences with one measure, for texts without any marks: another number makes them wrong. */
const measureFacts = ({ topic, body }: Section): Fact[] =>
  sentencesIn(body).flatMap((sentence) => {
    const [found, ...more] = sentence.matchAll(MEASURE);
    if (!found || more.length || !Number(found[0])) return [];
    const [answer] = found;
    const text = sentence.slice(0, found.index) + GAP + sentence.slice(found.index + answer.length);
    const value = Number(answer);
    const isYear = /^(1\d|20)\d\d$/.test(answer);
    const others = isYear
      ? [value - 10, value + 8, value + 21]
      : [value * 2, value * 3, value % 2 ? value * 5 : value / 2];
    const wrong = unlike(
      answer,
      others.map((other) => String(Number(other.toPrecision(4)))),
    );
    return [{ text, answer, others: wrong, source: sentence, topic, level: 2 }];
  });

const SUBJECT =
  /^(?:(?:The|An?) )?((?!(?:It|This|That|There|These|Those|They|He|She|We|You|I|What|Who)\b)(?:[A-Z]|(?<=^(?:The|An?) )[a-z])[\w' -]{2,30}?|(?![这那它他她我你其谁])[\p{Script=Han}]{2,8}?)(?:是|指| (?:is|are|was|were|means) )/u;

/** Sentences that say what something is, where nothing is marked: the gap takes its name. */
function subjectFacts({ topic, body }: Section): Fact[] {
  const found = sentencesIn(body).flatMap((source) => {
    const answer = SUBJECT.exec(source)?.[1];
    return answer && source.split(answer).length === 2 ? [{ source, answer }] : [];
  });
  const names = found.map(({ answer }) => answer);
  return found.map(({ source, answer }) => {
    const text = source.replace(answer, GAP);
    return { text, answer, others: unlike(answer, names), source, topic, level: 1 };
  });
}

/** A section with a name can be told in one's own words. */
function sectionFact({ title, topic, body }: Section, language: Language): Fact[] {
  const [first = ''] = body
    .split(/\n\s*\n/)
    .filter((part) => !/^\s*(\||>|\$\$|!)|[✗❌]/.test(part) && plain(part).length >= 20);
  const answer = first.trim();
  const isTold = isBalanced(answer) && !/[：:，,]$/.test(answer) && answer.length <= 500;
  if (title.length < 2 || !answer || !isTold || /例题|\*\*(例|Example)/.test(title + body))
    return [];
  const text =
    language === 'zh' ? `用自己的话说一说：${title}` : `Explain in your own words: ${title}`;
  return [{ text, answer, others: [], source: answer, topic, level: 3 }];
}

/** Whole statements. What is quoted as wrong, asked or only an example is none. */
const sentencesIn = (body: string) =>
  body
    .replace(/^[ \t]*\|.*$/gm, '\n')
    .split(/(?<=[。！？!?；])|(?<=[a-z\d)*][.])\s+(?=[A-Z*])|\n/)
    .map((sentence) =>
      sentence
        .trim()
        .replace(/^[ \t>]*(?:(?:[-+*]|\d+[.、)])[ \t]+)?/, '')
        .replace(/；$/, '。'),
    )
    .filter(
      (sentence) =>
        sentence.length >= 10 &&
        sentence.length <= 200 &&
        !/[✗❌？?]|^\*\*(例|Example|答案)|[：:]$/.test(sentence) &&
        isBalanced(sentence),
    );

/** A sentence that was cut inside a formula, a quotation or a stress would show its signs. */
const isBalanced = (text: string) =>
  (text.match(/\$/g) ?? []).length % 2 === 0 &&
  (text.match(/\*\*/g) ?? []).length % 2 === 0 &&
  (text.match(/[“（(《]/g) ?? []).length === (text.match(/[”）)》]/g) ?? []).length;

const unlike = (answer: string, list: (string | undefined)[]) =>
  [...new Set(list)].filter(
    (other): other is string => isAnswer(other) && plain(other) !== plain(answer),
  );

const plain = (text = '') => markdownToPlainText(text);
const unstressed = (text: string) => text.replaceAll('**', '');

export function shuffled<T>(list: readonly T[]): T[] {
  const rest = [...list];
  return list.map(() => rest.splice(Math.floor(Math.random() * rest.length), 1)[0]);
}
