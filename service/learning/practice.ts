/*
 * Puts together practices from what somebody got wrong and marks the answers they hand in.
 * `practiseWith` ranks the weak points, gathers filed mistakes and stored questions for them, asks
 * a model to fill what is short, and stores the result with `correct` still null. `submitPractice`
 * later marks that stored practice, moves the reviews of the mistakes it came from and files other
 * wrong answers in the wrongbook. Reviews, mistakes and marks are what `weakPointsOf` reads, so
 * each submission shapes the next choice.
 */
import { randomUUID } from 'node:crypto';
import type { Context } from 'hono';
import { now, refuse, textOf, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Mistake, Practice, PracticeQuestion } from '../records.ts';
import { zoneOf } from '../school/hours.ts';
import { isPoint } from '../school/mastery.ts';
import { modelFor } from './asking.ts';
import { markAnswers, optionOf } from './marking.ts';
import { answerOf, collectMistakes, optionsOf, questionKey, questionOf } from './mistakes.ts';
import { makeQuestions } from './questions.ts';
import { knowledgePointsOf } from './report.ts';
import { isDue, reviewed, reviewOrder } from './spacing.ts';

/**
 * The place of a letter here is the index of its option: `submitPractice` reads answers by it, and
 * `asked` turns down mistakes with more options than there are letters.
 */
export const LETTERS = 'ABCDEFGH';
const MOST_POINTS = 10;
const MASTERED = 0.7;
/** From this share on, an answer in words counts as right. */
const RIGHT_ENOUGH = 0.6;
/** Answers are typed into one line. */
const LONGEST_ANSWER = 60;

/** What somebody knows least, by their mistakes, the reviews of those, and what they have practised. */
export function weakPointsOf({ mistakes, practices }: Platform, owner: string) {
  // Each entry is a point with a share from 0 to 1. A mistake counts once for each of its points.
  // Practices not yet submitted and answers that couldn't be decided add nothing.
  const evidence = [
    ...mistakes
      .all({ owner })
      .flatMap((mistake) =>
        knowledgePointsOf(mistake.data).map((name) => ({ name, share: knownShare(mistake) })),
      ),
    ...practices
      .all({ owner })
      .flatMap(({ items, correct }) =>
        (correct ?? []).flatMap((isRight, index) =>
          isRight === null ? [] : [{ name: items[index].knowledge_point, share: Number(isRight) }],
        ),
      ),
  ].filter(({ name }) => isPoint(name));
  return [...Map.groupBy(evidence, ({ name }) => name)]
    .map(([knowledge_point, list]) => {
      // Little is known from a single answer: each point starts half mastered.
      const sum = list.reduce((total, { share }) => total + share, 0.5);
      // One wrong answer gives (0.5 + 0) / 2 = 0.25, one right answer 0.75, which is enough to
      // leave the list. Two right and one wrong give 2.5 / 4, rounded to 0.63, which is not.
      const mastery = Math.round((sum / (list.length + 1)) * 100) / 100;
      return { knowledge_point, mastery, list };
    })
    .filter(({ mastery }) => mastery < MASTERED)
    .toSorted((one, other) => one.mastery - other.mastery || other.list.length - one.list.length)
    .slice(0, MOST_POINTS)
    .map(({ knowledge_point, mastery }) => ({ knowledge_point, mastery }));
}

/** Grows with the time after which a mistake is to be reviewed again. */
function knownShare({ review }: Mistake) {
  if (review?.status === 'mastered') return 1;
  // Without a review it is 0.2, with an interval of 10 it is 0.4, and from 30 on it stays at 0.8,
  // so that only a mastered mistake counts in full.
  return 0.2 + Math.min(0.6, (review?.interval ?? 0) / 50);
}

interface Wish {
  /** Empty for whatever needs practice most. */
  point: string;
  size: number;
  model: string;
}

/** Due mistakes come first, then prepared questions, then what a connected model writes. */
export async function practiseWith(
  platform: Platform,
  c: Context<Visit>,
  { point, size, model }: Wish,
): Promise<Practice> {
  const { mistakes, practices, practiceQuestions } = platform;
  const owner = c.var.person.id;
  const weak = weakPointsOf(platform, owner).map(({ knowledge_point }) => knowledge_point);
  const filed = reviewOrder(mistakes.all({ owner }, { latest: 'created_at' }));
  const stored = practiceQuestions.all();
  const names = [
    ...filed.flatMap(({ data }) => knowledgePointsOf(data)),
    ...stored.map(({ knowledge_point }) => knowledge_point),
  ];
  // The order matters: prepared questions are sorted by it, so the weakest point comes first, or
  // the typed one.
  const wanted = point ? pointsLike(point, names) : weak;
  const isWanted = (name: string) => wanted.includes(name);

  // Where no point was asked for, mistakes without any point and those that are due take part too,
  // though no weak point names them.
  const own = filed.filter((mistake) => {
    const points = knowledgePointsOf(mistake.data);
    return points.some(isWanted) || (!point && (!points.length || isDue(mistake)));
  });
  const [due, later] = [true, false].map((state) =>
    own
      .filter((mistake) => isDue(mistake) === state)
      .flatMap((mistake) => asked(mistake, isWanted)),
  );
  const prepared = stored
    .filter(({ knowledge_point }) => isWanted(knowledge_point))
    .toSorted(
      (one, other) => wanted.indexOf(one.knowledge_point) - wanted.indexOf(other.knowledge_point),
    );
  // Keys are kept with their repeats, since `times` counts in how many places a question was
  // already asked.
  const seen = practices.all({ owner }).flatMap(({ items }) => items.map(keyOf));
  const times = (question: PracticeQuestion) =>
    seen.filter((key) => key === keyOf(question)).length;
  const all = [...due, ...prepared, ...later];
  // A later entry overwrites an earlier one in a Map, so the list is reversed to keep the copy
  // that stands first in `all`: a due mistake wins over the same prepared question and keeps its
  // `mistake_id`. The sort is stable, so it reorders only by how often a question was seen.
  const known = [
    ...new Map(all.toReversed().map((question) => [keyOf(question), question])).values(),
  ]
    .toReversed()
    .map((question) => ({ question, seen: times(question) }))
    .toSorted((one, other) => one.seen - other.seen)
    .map(({ question }) => question);

  const items = known.slice(0, size);
  const topic = point || weak[0];
  if (items.length < size && topic && (await modelFor(platform, c.var.person, model))) {
    const about = own.map(({ data }) => `${questionOf(data)}\n${textOf(data.analysis)}`);
    const material = [topic, ...about].join('\n\n');
    const wishes = {
      count: size - items.length,
      kinds: ['choice' as const, 'blank' as const],
      difficulty: 'mixed' as const,
    };
    // What is known already is enough to start with.
    const made = await makeQuestions(platform, c, material, wishes, model).catch((failure) => {
      // With nothing else to offer the failure goes on to the caller, rather than being taken for
      // a lack of questions.
      if (items.length) return [];
      throw failure;
    });
    // These carry no `mistake_id`, so a wrong answer to one is filed as a mistake of its own.
    for (const { question: stem, options, answer, analysis } of made)
      items.push({ id: randomUUID(), knowledge_point: topic, stem, options, answer, analysis });
  }
  if (!items.length) {
    refuse(
      c,
      422,
      point
        ? '还没有这个知识点的题目，请换一个知识点。'
        : '还没有可以练习的题目。先把做错的题加入错题本。',
      point
        ? 'There are no questions on this yet. Choose another knowledge point.'
        : 'There is nothing to practise yet. Add some mistakes to your wrongbook first.',
    );
  }
  return practices.put({
    id: randomUUID(),
    owner,
    knowledge_point: point,
    items,
    correct: null,
    created_at: now(),
  });
}

/** Whoever types 浮力 also means 称重法测浮力; and 浮力的方向, where there is nothing closer than 浮力. */
function pointsLike(point: string, names: string[]): string[] {
  // For 浮力的方向 among 浮力 and 力, nothing contains the typed words, so 浮力 is taken. 力 is left out, as
  // a single character would turn up in too many points.
  const [typed, known] = [point.toLowerCase(), [...new Set(names)]];
  const within = known.filter((name) => name.toLowerCase().includes(typed));
  const around = known.filter((name) => name.length > 1 && typed.includes(name.toLowerCase()));
  return [point, ...(within.length ? within : around)];
}

/** A mistake as a question, if it can be answered in one line or by an option. */
function asked({ id, data }: Mistake, isWanted: (point: string) => boolean): PracticeQuestion[] {
  const options = optionsOf(data);
  const answer = answerOf(data);
  const stem = questionOf(data);
  const isShort = answer.trim() && answer.length <= LONGEST_ANSWER;
  // With options, the answer must be found among them, or no choice could be marked right.
  const fits = options.length
    ? options.length <= LETTERS.length && optionOf(options, answer) >= 0
    : isShort;
  if (!stem || !fits) return [];
  const points = knowledgePointsOf(data);
  const knowledge_point = points.find(isWanted) ?? points[0] ?? '';
  const analysis = textOf(data.analysis);
  // `mistake_id` leads `submitPractice` back to the mistake, whose review it then moves.
  return [{ id, mistake_id: id, knowledge_point, stem, options, answer, analysis }];
}

const keyOf = ({ stem, options }: PracticeQuestion) => questionKey({ question: stem, options });

const rightAnswer = ({ options = [], answer }: PracticeQuestion) =>
  options[optionOf(options, answer)] ?? answer;

/**
 * Marks the answers and files the wrong ones. Whoever submits again replaces their earlier answers. What can't be decided
 * is neither right nor wrong: its student sees the answer that was expected.
 */
export async function submitPractice(
  platform: Platform,
  c: Context<Visit>,
  { id, items }: Practice,
  responses: string[],
) {
  // Letters become the text of their option: C takes the third. The dash stands in for an empty
  // response, because `indexOf('')` is 0 and would choose the first option.
  const given = items.map(({ options }, index) => {
    const response = responses[index] ?? '';
    return options?.length ? (options[LETTERS.indexOf(response || '-')] ?? '') : response;
  });
  // Marking is awaited before `store.together`, whose callback runs without awaiting anything.
  const marks = await markAnswers(
    platform,
    c,
    items.map(({ stem, options, answer }, index) => ({
      question: stem,
      options,
      answer,
      given: given[index],
    })),
  );
  const correct = marks.map(({ share, pending }) => (pending ? null : share >= RIGHT_ENOUGH));
  const { mistakes, practices, store } = platform;
  const filed_count = store.together(() => {
    // Must be read before the change below sets `correct`. Submitting again replaces the marks but
    // doesn't move the reviews a second time.
    const isFirst = !practices.get(id)?.correct;
    practices.change(id, { correct });
    const wrong = items.flatMap((item, index) =>
      given[index].trim() && correct[index] === false
        ? [{ ...item, student_answer: given[index] }]
        : [],
    );
    // Mistakes that are still stored and got a decided answer. One removed since the practice was
    // made is missing here, so a wrong answer files it anew.
    const known = items.flatMap((item, index) => {
      const mistake = item.mistake_id && mistakes.get(item.mistake_id);
      const isRight = correct[index];
      return mistake && given[index].trim() && isRight !== null ? [{ mistake, isRight }] : [];
    });
    if (isFirst) {
      const zone = zoneOf(c.var.person);
      for (const { mistake, isRight } of known)
        mistakes.change(mistake.id, {
          review: reviewed(mistake.review, isRight ? 'good' : 'again', now(), zone),
        });
    }
    // These have their review moved already; filing them as well would count them twice.
    const kept = new Set(known.map(({ mistake }) => mistake.id));
    const { created, duplicates } = collectMistakes(
      platform,
      c.var.person,
      wrong
        .filter(({ mistake_id }) => !mistake_id || !kept.has(mistake_id))
        .map((item) => {
          const { stem, options = [], analysis, knowledge_point, student_answer } = item;
          const right = rightAnswer(item);
          const points = knowledge_point ? [knowledge_point] : [];
          return {
            data: {
              question: stem,
              type: options.length ? 'choice' : 'short',
              options,
              student_answer,
              answer: right,
              correct_answer: right,
              analysis,
              knowledge_points: points,
              tags: points,
            },
            meta: { source: 'practice', practice_id: id },
          };
        }),
    );
    // Duplicates count too. Where collecting is switched off, only wrong answers to stored
    // mistakes are left in the sum.
    return created.length + duplicates.length + known.filter(({ isRight }) => !isRight).length;
  });
  return {
    total_score: correct.filter(Boolean).length,
    items: items.map(({ id }) => ({ id })),
    answers: correct.map((isRight, index) => ({
      index,
      correct: isRight === true,
      ...(isRight === null && { expected: rightAnswer(items[index]) }),
    })),
    filed_count,
  };
}
