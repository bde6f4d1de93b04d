/*
 * Finds one sum or linear equation in free text and writes out its solution. workOut normalises
 * the signs, cuts out the formula and passes each side of the equals sign to read, a recursive
 * descent parser that calculates directly with pairs of x coefficient and constant. Equations then
 * go to solve, while plain sums are answered on the spot. Whatever the parser cannot handle is
 * thrown inside it and comes out as null.
 */
import type { Language } from './topics.ts';

/** A value of the form `x · unknown + rest`. */
export interface Linear {
  x: number;
  rest: number;
}

/**
 * The back reference demands the same separator twice: 2026-12-24 is a date, 2026-12/24 is not.
 */
const DATE = /^\d{4}([-/])\d{1,2}\1\d{1,2}$/;

/** What nobody here reads. Without it the rest would be another sum: 200×15%, 1 1/2+1, 9:30+40, □-5=3 */
const UNREAD =
  /[%‰√π°|…\\⁰¹⁴-⁹]|\.\.|\d\s*(?:[:∶]\s*\d|又|余|分之)|\d\.?\s+\d|\.\d+\.|[□△○_]\s*[-−+*/×÷]/;
/**
 * A lone letter counts as an unknown only next to a digit, bracket or operator, so the letters of
 * ordinary words are passed over.
 */
const LETTERS = /(?<=[\d)+*/×÷=−-]\s?)[a-z](?![a-z])|(?<![a-z])[a-z](?=\s?[-−+*/×÷=])/gi;

/** Works out a sum or a linear equation that the text is about; null when there is none. */
export function workOut(text: string, language: Language): string | null {
  // The order matters: full-width signs become ASCII first, so the later patterns need to know one
  // form only. A leading list number is dropped, but 2.5 at the start survives because a digit
  // follows its point.
  const plain = text
    .replace(/[！-～]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
    .replace(/(?<=\d),(?=\d{3}(?!\d))/g, '')
    .replace(/[[{]/g, '(')
    .replace(/[\]}]/g, ')')
    .replace(/^\s*(?:\(\d{1,2}\)|\d{1,2}(?:[、)]|\.(?!\d)))\s*/, '')
    .replaceAll('²', '^2')
    .replaceAll('³', '^3');
  const [unknown = 'x', ...others] = new Set(plain.match(LETTERS)?.map((one) => one.toLowerCase()));
  if (UNREAD.test(plain) || others.length) return null;
  // A match must end in a digit, x or closing bracket, which cuts the tail off "12×(3+4)÷2 = ?".
  const found = plain
    .replaceAll(new RegExp(`(?<![a-z])${unknown}(?![a-z])`, 'gi'), 'x')
    .match(/[-−(\d.x][\d.x\s+\-−*/×÷()=^]*[\dx)]/g)
    ?.find((part) => /\S\s*[+\-−*/×÷=]/.test(part))
    ?.trim();
  if (!found || DATE.test(found)) return null;
  const [left, right, ...more] = found.split('=').map(read);
  // Without an equals sign right is undefined, which is fine for a sum; null means that a side was
  // there but could not be read.
  if (!left || right === null || more.length) return null;
  if (right && (left.x || right.x)) {
    // Other letters are solved as x and put back afterwards, so the English wording in solve must
    // contain no x besides the unknown.
    if (unknown === 'x') return solve(found, left, right, language);
    // In 5m+3m=8m it is a unit.
    return left.x === right.x ? null : solve(found, left, right, language).replaceAll('x', unknown);
  }

  // Numbers with a stroke between them may as well be a date or some pages.
  const [sum] = found.split('=');
  // The formula has to make up a fair part of the text: for 3-4 the whole text may have at most 22
  // characters.
  if (left.x || !/\S\s*[+\-−*/×÷^]/.test(sum) || text.length > found.length * 2 + 16) return null;
  const result = round(left.rest);
  // Tells rounding from floating-point noise: 0.1+0.2 still counts as exactly 0.3, while 10/3 is
  // shown as about 3.333333.
  const isExact = Math.abs(result - left.rest) < 1e-9 * Math.max(1, Math.abs(result));
  const equation = `$$${pretty(sum.trim())} ${isExact ? '=' : String.raw`\approx`} ${result}$$`;
  return language === 'zh'
    ? `${equation}\n\n先算括号，再算乘除，最后算加减，结果${isExact ? '' : '约'}是 **${result}**。`
    : `${equation}\n\nBrackets first, then multiplication and division, then the rest: the result is ${isExact ? '' : 'about '}**${result}**.`;
}

/**
 * Collects x on the left and numbers on the right: 2(x-3) = 10 arrives as 2x-6 and 10, becomes 2x
 * = 16 and gives 8.
 */
function solve(equation: string, left: Linear, right: Linear, language: Language) {
  const zh = language === 'zh';
  const x = left.x - right.x;
  const rest = right.rest - left.rest;
  if (!x) {
    const always = !rest;
    if (zh)
      return always
        ? '两边完全相同，任何 $x$ 都是解。'
        : '未知数消掉后两边不相等，这个方程没有解。';
    return always
      ? 'Both sides are the same, so every $x$ solves it.'
      : 'The unknown drops out and the two sides differ, so there is no solution.';
  }
  const steps = zh
    ? [
        '写下方程',
        '把含 $x$ 的项移到左边，其余移到右边',
        '两边同时除以 $x$ 的系数',
        '代回原方程检查，两边相等',
      ]
    : [
        'Write the equation down',
        'Bring the terms with $x$ to the left and the others to the right',
        'Divide both sides by the number in front of $x$',
        'Put it back into the equation to check that both sides agree',
      ];
  const colon = zh ? '：' : ': ';
  return [
    `1. ${steps[0]}${colon}$${pretty(equation)}$`,
    `2. ${steps[1]}${colon}$${round(x)}x = ${round(rest)}$`,
    `3. ${steps[2]}${colon}$x = ${round(rest / x)}$`,
    `4. ${steps[3]}${zh ? '。' : '.'}`,
  ].join('\n');
}

/** Reads one side by the usual rules of precedence; null when it makes no sense. */
export function read(side: string): Linear | null {
  const tokens = side.match(/\d+(?:\.\d+)?|[xX]|[-−+*/×÷()√^]/g) ?? [];
  // The nested functions share this cursor; each leaves it on the first token it did not use.
  let at = 0;

  const sum = (): Linear => {
    let value = product();
    while (/^[-−+]$/.test(tokens[at] ?? '')) {
      const sign = tokens[at++] === '+' ? 1 : -1;
      const next = product();
      value = { x: value.x + sign * next.x, rest: value.rest + sign * next.rest };
    }
    return value;
  };
  const product = (): Linear => {
    let value = fraction();
    // A bracket, letter, root or digit without an operator multiplies too, at the same rank as
    // division: 6÷2(1+2) goes left to right and gives 9.
    while (/^([*/×÷(xX√]|\d)/.test(tokens[at] ?? '')) {
      const divides = /^[/÷]$/.test(tokens[at]);
      if (/^[*/×÷]$/.test(tokens[at])) at++;
      value = divides ? divide(value, fraction()) : multiply(value, fraction());
    }
    return value;
  };
  // Beside ÷, a stroke makes a fraction: 6÷2/3 is 9.
  const fraction = (): Linear => {
    let value = factor();
    while (tokens[at] === '/' && side.includes('÷')) {
      at++;
      value = divide(value, factor());
    }
    return value;
  };
  const factor = (): Linear => {
    const value = part();
    if (tokens[at] !== '^') return value;
    at++;
    // The exponent is read by factor itself, so powers group from the right: 2^3^2 is 2^9.
    return constant(value, factor(), (base, exponent) => base ** exponent);
  };
  const part = (): Linear => {
    const token = tokens[at++];
    if (token === '√') return constant(part(), undefined, Math.sqrt);
    // The minus takes a whole factor, power included, so -2^2 is -4.
    if (token === '-' || token === '−') return multiply({ x: 0, rest: -1 }, factor());
    if (token === '(') {
      const value = sum();
      if (tokens[at++] !== ')') throw new SyntaxError('A bracket stays open');
      return value;
    }
    if (/^x$/i.test(token ?? '')) return { x: 1, rest: 0 };
    if (!/^\d/.test(token ?? '')) throw new SyntaxError('A number is missing');
    return { x: 0, rest: Number(token) };
  };

  try {
    const value = sum();
    // Leftover tokens, such as an extra closing bracket, make the side unreadable. The finite
    // check turns away 5/0 and the root of a negative number.
    return at === tokens.length && Number.isFinite(value.x + value.rest) ? value : null;
  } catch {
    return null;
  }
}

function multiply(one: Linear, other: Linear): Linear {
  if (one.x && other.x) throw new RangeError('Not linear');
  // With one x coefficient known to be zero, no square term can arise: 2 times (x-3) gives 2 for x
  // and -6 for the rest.
  return { x: one.x * other.rest + other.x * one.rest, rest: one.rest * other.rest };
}

/** What only numbers can be taken for. */
function constant(
  one: Linear,
  other: Linear = { x: 0, rest: 0 },
  work: (one: number, other: number) => number,
): Linear {
  if (one.x || other.x) throw new RangeError('Not linear');
  return { x: 0, rest: work(one.rest, other.rest) };
}

function divide(one: Linear, other: Linear): Linear {
  if (other.x) throw new RangeError('Not linear');
  return { x: one.x / other.rest, rest: one.rest / other.rest };
}

const round = (value: number) => Number(value.toFixed(6));

/**
 * When ÷ is present, strokes stay as fraction strokes, in line with how read groups them;
 * otherwise they are shown as division signs.
 */
const pretty = (sum: string) =>
  sum
    .replace(/[*×]/g, String.raw`\times `)
    .replace(sum.includes('÷') ? /÷/g : /\//g, String.raw`\div `)
    .replaceAll('−', '-');
