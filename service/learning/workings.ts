import { type Linear, read } from '../answers/demo/sums.ts';

export interface CheckedWorking {
  isRight: boolean;
  /** The step that is wrong, as it was written. */
  step: string;
  /** What it should say. */
  instead: string;
}

const RAISED = '⁰¹²³⁴⁵⁶⁷⁸⁹⁻';
const LOWERED = '0123456789-';

/**
 * Checks what can be worked out in an answer: sums, chains of them, and linear equations with their
 * solution. Null where there is nothing of the kind.
 */
export function checkWorking(text: string): CheckedWorking | null {
  const steps = stepsIn(text);
  let isChecked = false;
  for (const { step, sides } of steps) {
    const [first, ...others] = sides.filter(({ value }) => !value.x);
    const wrong = others.find((side) => !isEqual(first, side));
    if (wrong)
      return { isRight: false, step, instead: `${first.text} = ${exact(first.value.rest)}` };
    isChecked ||= others.length > 0;
  }

  const equations = steps.filter(({ sides }) => sides.length > 1 && sides.some(isUnknown));
  for (const letter of new Set(equations.map((equation) => equation.letter))) {
    const own = equations.filter((equation) => equation.letter === letter);
    const solution = own.findLast(({ sides }) => isBare(sides[0]));
    const root = rootOf(own[0]);
    if (!solution || isBare(own[0].sides[0]) || root === null) continue;
    isChecked = true;
    const wrong = own.find((equation) => {
      const other = rootOf(equation);
      return other === null || Math.abs(other - root) > 0.006 * Math.max(1, Math.abs(root));
    });
    if (wrong) return { isRight: false, step: wrong.step, instead: `${letter} = ${exact(root)}` };
  }
  return isChecked ? { isRight: true, step: '', instead: '' } : null;
}

interface Side {
  text: string;
  value: Linear;
}
interface Step {
  step: string;
  letter: string;
  sides: Side[];
}

/** Joins numbers, as in 17÷5=3……2, 6:3=2 and 12,000. What is cut there would say something else. */
const JOINT = /[%‰:∶,|[\]…₀-₉]|\d\s+[\d(]/;
/** In words: 17÷5=3余2, 2又1/2, 3分之1. */
const SPOKEN_JOINT =
  /(?<=[\d)])\s*(?:[乘除加减余又比点]以?上?去?|分之|r(?:em(?:ainder)?)?)\s*(?=[\d(])/gi;

/** {[(5+3)×2]-6}÷2 */
const OUTER_BRACKETS = /[[{]([^[\]{}]*)[\]}]/g;
const roundAroundSum = (whole: string, inner: string) =>
  /[-−+*×÷/]/.test(inner) ? `(${inner})` : whole;

function stepsIn(text: string): Step[] {
  const plain = text
    // Also the tick of a teacher: √ 5×6=30
    .replace(/^\s*[-*•]\s+|，|√[ \t]+/gm, '\n')
    // Units say nothing about the sum: 180÷3=60（千米/时）
    .replace(/[（(][^（）()]*\p{Script=Han}[^（）()]*[）)]/gu, ' ')
    .replace(/[！-～]/g, (sign) => String.fromCharCode(sign.charCodeAt(0) - 0xfee0))
    .replace(SPOKEN_JOINT, '…')
    .replace(/…+|⋯+|\.{2,}/g, '…')
    // □-5=3, 原价-20=80
    .replace(/[^-−+*/×÷=√^().\da-z\s⁰¹²³⁴-⁹,;:!、。"'|$\\{}[\]][ \t]*(?=[-−])/giu, '…')
    .replace(/,(?!\d{3}(?!\d))|(?<!\d\s*)[:,]|(?<=^|\s)\|(?=\s|$)/gm, '\n')
    .replace(/[⁰¹²³⁴⁵⁶⁷⁸⁹⁻]+/g, (power) => {
      return `^(${[...power].map((sign) => LOWERED[RAISED.indexOf(sign)]).join('')})`;
    })
    .replace(/\\times|\\cdot/g, '×')
    .replace(/\\div/g, '÷')
    .replace(/\\sqrt\{([^{}]*)\}/g, '√($1)')
    .replace(/\\d?frac\{([^{}]*)\}\{([^{}]*)\}/g, '(($1)÷($2))')
    .replace(OUTER_BRACKETS, roundAroundSum)
    .replace(OUTER_BRACKETS, roundAroundSum)
    .replace(/[$*{}]/g, (sign) => (sign === '*' ? '×' : ''))
    // Units, such as cm². The x of x/2 is none.
    .replace(
      /(?<=\d)[ \t]*(?:[a-zA-Z]{2,}|[ \t][a-zA-Z](?!\/))(?:\^\(?[23]\)?)?(?![a-zA-Z\d^])(?![ \t]*[-+×÷=\d])/g,
      ' ',
    )
    // Small questions in one line: (1) 3+4=7 (2) 5+6=11
    .replace(/(?<=^|[\da-z)]\s+|\n\s*)\(\d{1,2}\)\s*(?=[\da-z(√])/gi, '\n')
    .replace(/(=\s*-?[\d./]+)\s+(?!\d{3}(?!\d))(?=-?[\da-z(√][^=\n]*=)/gi, '$1\n');
  return plain.split(/[^-−+*/×÷=√^().\da-z\s%‰:∶,|[\]…₀-₉]|\n|\s{2,}|\.(?!\d)/i).flatMap((part) => {
    const letters = new Set(part.match(/[a-z]/gi));
    if (!part.includes('=') || letters.size > 1 || /[a-z]{2}/i.test(part)) return [];
    if (JOINT.test(part)) return [];
    const [letter = ''] = letters;
    const texts = part.split('=').map((side) => side.trim());
    const sides = texts.flatMap((side): Side[] => {
      const value = side && read(letter ? side.replaceAll(letter, 'x') : side);
      return value ? [{ text: shown(side), value }] : [];
    });
    // Of a chain that can't be read as a whole, nothing is said.
    return sides.length === texts.filter(Boolean).length && sides.length > 1
      ? [{ step: shown(part.trim()), letter, sides }]
      : [];
  });
}

/** A step as people write it. */
const shown = (step: string) =>
  step
    .replace(/\^\((-?\d+)\)/g, (_, power: string) =>
      [...power].map((sign) => RAISED[LOWERED.indexOf(sign)]).join(''),
    )
    .replace(/\(\((\w+)\)÷\((\w+)\)\)/g, '$1/$2');

const isUnknown = ({ value }: Side) => value.x !== 0;
const isBare = ({ value }: Side) => value.x === 1 && value.rest === 0;

function rootOf({ sides }: Step): number | null {
  const [left, right] = [sides[0].value, sides.at(-1)!.value];
  const x = left.x - right.x;
  return x ? (right.rest - left.rest) / x : null;
}

/** A result may be rounded to the places that are written. */
function isEqual({ value: { rest: exact } }: Side, { text, value: { rest: said } }: Side) {
  const [, places = ''] = /^-?\d+\.(\d+)$/.exec(text) ?? [];
  const slack = places ? 0.5 * 10 ** -places.length : 0;
  return Math.abs(exact - said) <= slack + 1e-9 * Math.max(1, Math.abs(exact));
}

/** 0.75, but 5/6: whoever learns it by heart must not learn a rounded number. */
function exact(value: number) {
  const rounded = Number(value.toFixed(4));
  if (Math.abs(value - rounded) < 1e-9) return rounded;
  for (let below = 3; below < 1000; below += 1) {
    const above = Math.round(value * below);
    if (Math.abs(value - above / below) < 1e-9) return `${above}/${below}`;
  }
  return rounded;
}
