/** "3." with a blank or word behind it, or "3、". */
const SURE = /^[ \t]*(?<number>\d{1,3})[ \t]*(?:\.(?!\d)|[．、])/gm;
/** "1.12+7=19" may be the first question or a sum with a decimal. */
const TIGHT =
  /(?:(^[ \t]*)|(?<=[^-−+×÷*/=√(\s])(?<!(?:[案解正]|answer)[:：])[ \t]+)(?<number>\d{1,3})\.(?=\d)/gim;
/** Below "二、计算题" and "参考答案：1. B" the numbers may begin again. */
const HEADING =
  /^(?=[ \t]*(?:[一二三四五六七八九十]{1,3}、|(?:参考)?(?:答案|answers?)[:：]?\s*1(?:[．、]|\.(?!\d))))/im;
/** A sum in the next line belongs to these words. */
const ASKS = /(?:[:：]|[计口笔]算|化简|解方程)\s*$/;
/** So do all sums below "2. 用竖式计算。" */
const LISTED =
  /(?:[计口笔简换]算|竖式|得数|化简|方程|未知数|填[上入]|大小)[^\d\n]{0,40}(?:\n[^\p{Script=Han}\n]*$)+/gmu;
const OWN = /(?:我|学生)的?(?:答案|作答|解答)|错解|my answer/i;
const ANSWER = new RegExp(`${OWN.source}|正确答案|correct answer`, 'i');
/** Directly below "正确答案：5" no working goes on. */
const ANSWERED = /(?:答案|作答|解答|错解|订正|错因|answer|reason)\s*[:：]\s*\S/i;
const isBelowAnswer = (text: string) => {
  const written = text.trimEnd();
  return ANSWERED.test(written.slice(written.lastIndexOf('\n') + 1));
};

interface Begin {
  index: number;
  number: number;
  isSure: boolean;
}

/**
 * "2.25的平方根" is a question with the number 2. Tells how many numbers there are, and gives the text with a blank
 * behind each of them and a line for each question.
 */
export function withNumbersApart(text: string): { count: number; text: string } {
  const numbers = new Set<number>();
  let last = 0;
  const sections = text.split(HEADING).map((section) => {
    const begins = numbersIn(section, last);
    const places = new Set(begins.map(({ index }) => index));
    for (const { number } of begins) numbers.add((last = number));
    return section.replace(TIGHT, (all, start: string | undefined, number: string, at: number) =>
      places.has(at) ? `${start ?? '\n'}${number}. ` : all,
    );
  });
  return { count: numbers.size, text: sections.join('') };
}

/** Those of one section; `last` is the number that came before it. */
function numbersIn(text: string, last: number): Begin[] {
  const all = (kind: RegExp) =>
    Array.from(text.matchAll(kind), ({ index, groups }): Begin => {
      return { index, number: Number(groups?.number), isSure: kind === SURE };
    });
  const [sure, tight] = [SURE, TIGHT].map(all);
  if (!sure.length) {
    const first = tight.findIndex(({ number }) => number === 1);
    // Above the first answer there may be a date or a score.
    const isTitled = first > 0 && OWN.test(text) && !OWN.test(text.slice(0, tight[first].index));
    const listed = isTitled ? tight.slice(first) : tight;
    const isCounted = listed.every(
      ({ number }, at) => number === 1 || number === (listed[at - 1]?.number ?? last) + 1,
    );
    return isCounted ? listed : [];
  }
  const begins = [...sure, ...tight].toSorted((one, other) => one.index - other.index);
  const lists = Array.from(text.matchAll(LISTED), ({ index, 0: { length } }) => {
    return { index, end: index + length };
  });
  const found: Begin[] = [];
  const isNumber = ({ index, number }: Begin, place: number) => {
    const previous = found.at(-1);
    const isNext = number === (previous?.number ?? last) + 1;
    const before = text.slice(previous?.index ?? 0, index);
    // Who copies only some questions leaves numbers out.
    if (previous && !isNext && (number < previous.number || !isBelowAnswer(before))) return false;
    // Only in a row of such questions one begins within the line.
    if (index && text[index - 1] !== '\n' && (!isNext || (previous?.isSure ?? true))) return false;
    let next = place + 1;
    while (begins[next] && !begins[next].isSure) next += 1;
    const following = begins[next]?.number;
    if (following === number) return false;
    const isFollowed = number > 0 && begins[place + 1]?.number === number + 1;
    if (!previous) return number === 1 || isNext || isFollowed;
    const isListed = lists.some(
      (list) => list.index > previous.index && list.index < index && index < list.end,
    );
    if (ASKS.test(before) || (isListed && following !== number + 1)) return false;
    const isAnswered = (end = begins[next]) => OWN.test(text.slice(index, end?.index));
    if (!isNext) return isAnswered();
    if (!ANSWER.test(before))
      return isFollowed || !ANSWER.test(text.slice(index, begins[next]?.index));
    // Above numbers that begin again, "3.16 错题" is a heading.
    const isAmongAnswers = isBelowAnswer(before) && !(following < number);
    return isAmongAnswers || isAnswered(begins[place + 1]);
  };
  for (const [place, begin] of begins.entries())
    if (begin.isSure || isNumber(begin, place)) found.push(begin);
  return found;
}
