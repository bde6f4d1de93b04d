import { createRequire } from 'node:module';
import { fromChineseNumeral } from './chineseNumerals.ts';
import { plainAnswer } from './plainAnswer.ts';

/** Part of a formula, as far as it is looked at here. */
interface Formula {
  type: string;
  name?: string;
  op?: string;
  value?: unknown;
  traverse: (visit: (part: Formula, path: string) => void) => void;
  compile: () => { evaluate: (scope: object) => unknown };
}
let library: { parse: (text: string) => Formula } | undefined;

/** The library takes as long to load as half the service, so it waits for the first formula. */
function parse(text: string) {
  library ??= createRequire(import.meta.url)('mathjs/number') as NonNullable<typeof library>;
  return library.parse(text);
}

const LIKENESSES = ['same', 'likely', 'unclear', 'different'] as const;
/**
 * What two short answers have in common as numbers, quantities or formulas. `likely`: the same value in a form
 * that may not be what was asked for, such as 2(x+1) for 2x+2. `unclear`: no such comparison decides it.
 */
export type Likeness = (typeof LIKENESSES)[number];

/** Longer ones are no single value. */
const LONGEST = 120;

export function compareValues(wanted: string, typed: string, question = ''): Likeness {
  const said = asMeant(typed, wanted, question);
  if (Math.max(wanted.length, said.length) > LONGEST) return 'unclear';
  const [right, given] = [wanted, said].map((text) => named(fromChineseNumeral(text)));
  if (right.name && given.name && right.name !== given.name) return 'unclear';
  const likeness = compareAlone(right.value, given.value, question);
  if (likeness !== 'same') return likeness;
  // "y = 2x + 1" says more than "2x + 1", but "x = 3" no more than "3".
  const lacksName = right.name !== given.name && /[a-z]/i.test(withoutUnit(right.value));
  // Nor does a result say how it was found.
  const isWorked = right.isWorked || given.isWorked;
  const isForm = ASKS_FORM.test(question) && writtenAs(right.value) !== writtenAs(given.value);
  // Whoever copies the number from the question has not answered either, and 40500 is not read as 四万五百.
  const isCopied =
    (/\d/.test(said) && plainAnswer(question).includes(said)) ||
    /[读写]作(?![业文])/.test(question);
  const isOther = isForm || (isCopied && writtenAs(wanted) !== writtenAs(said));
  return lacksName || isWorked || isOther ? 'likely' : 'same';
}

/** Many keyboards have no ×, and "____万" has the last sign of 32万 already. */
function asMeant(typed: string, wanted: string, question: string) {
  const said = /[a-z]/i.test(wanted) ? typed : typed.replaceAll(/(?<=\d) ?x ?(?=\d)/gi, '*');
  const [, scale = ''] = /(?:[_＿]|[（(]\s*[)）])\s*([万亿])/.exec(question) ?? [];
  return wanted.includes(scale) && /^[\d.]+$/.test(said) ? said + scale : said;
}

/** Where the way a number is written is the answer. */
const ASKS_FORM =
  /科学[记计]数|化[为成简]|最简|分解|[小分]数表示|填[小分]数|精确|保留|四舍五入|[成用以]幂|scientific|standard form|simplif|simplest|\bround|prime factors|as an? (?:fraction|decimal|percent|mixed|power)/i;

const writtenAs = (text: string) => {
  const { value } = named(text);
  return signsIn(formulaOf(QUANTITY.exec(value)?.[1] ?? value));
};

function compareAlone(right: string, given: string, question: string): Likeness {
  if (right === given) return 'same';
  const times = [right, given].every((text) => CLOCK.test(text)) && !/比|ratio/i.test(question);
  if (times) return right.replace(/^0/, '') === given.replace(/^0/, '') ? 'same' : 'different';
  const ratio = compareRatios(right, given);
  if (ratio) return ratio;
  const points = comparePoints(right, given);
  if (points) return points;
  const substances = compareSubstances(right, given);
  if (substances) return substances;
  const likeness = compareQuantities(right, given, question) ?? compareFormulas(right, given);
  // Not every keyboard has x², some copies lose it, phones begin with a capital, and "In 1949" may be 1949.
  const [one, other] = [right, given].map((text) =>
    text
      .replace(/^(?:[a-z]{2,} )+(?=\d[\d.:]*$)/i, '')
      .replaceAll(/\^|(?<!\d) | (?!\d)/g, '')
      .toLowerCase(),
  );
  return likeness === 'different' && one === other ? 'unclear' : likeness;
}

/** "x = 3" and "F = G = 6 N" name what the last value is; "6 / 2 + 1 = 4" works it out. */
function named(text: string) {
  const [, result] = /^[\d\s.+*/^()√-]*\d[\d\s.+*/^()√-]*=\s*([^=<>,;或和]+)$/.exec(text) ?? [];
  if (result) return { name: '', value: result.trim(), isWorked: true };
  const [, name = '', value = text] =
    /^([\p{L}][\p{L}\d'_]{0,5})\s*=(?:[^=<>,;或和]*=)*\s*([^=<>,;或和]+)$/u.exec(text) ?? [];
  return { name: name.replaceAll('_', ''), value: value.trim(), isWorked: false };
}

const CLOCK = /^\d{1,2}:[0-5]\d$/;

function compareRatios(right: string, given: string): Likeness | undefined {
  const [one, other] = [right, given].map((text) => text.split(':').map((part) => numberOf(part)));
  if (one.length < 2 || one.length !== other.length) return;
  const isProportional = one.every((part, at) => isNear(part * other[0], other[at] * one[0]));
  if ([...one, ...other].some(Number.isNaN)) return;
  return isProportional ? 'same' : 'different';
}

/** (3, 5) is not (5, 3), and [0, 1) not (0, 1), but {3, 5} is {5, 3}. */
function comparePoints(right: string, given: string): Likeness | undefined {
  const [one, other] = [right, given].map((text) => /^([([{])(.+,.+)([)\]}])$/.exec(text));
  if (!one || !other) return;
  if (one[1] + one[3] !== other[1] + other[3]) return 'different';
  const [wanted, said] = [one, other].map(([, , inside]) => inside.split(','));
  if (wanted.length !== said.length) return 'unclear';
  const isSame = (part: string) => said.some((other) => compareAlone(part, other, '') === 'same');
  if (one[1] === '{') return wanted.every(isSame) ? 'same' : 'unclear';
  const all = wanted.map((part, at) => compareAlone(part, said[at], ''));
  return LIKENESSES.findLast((likeness) => all.includes(likeness));
}

// Chemistry

const ELEMENTS =
  'He Li Be Ne Na Mg Al Si Cl Ar Ca Sc Ti Cr Mn Fe Co Ni Cu Zn Ga Ge As Se Br Kr Rb Sr Zr Nb Mo Ag Cd Sn Sb Te Xe ' +
  'Cs Ba La Ce Pt Au Hg Pb Bi Rn Ra H B C N O F P S K V I W U';
const SUBSTANCE = new RegExp(`^\\d*(?:(?:${ELEMENTS.replaceAll(' ', '|')}|[()])\\d*)+[-+]?$`);
const isSubstance = (text: string) => SUBSTANCE.test(text);

/** Co is cobalt and CO a gas; what only looks like one of them may be a slip of the pen. */
function compareSubstances(one: string, other: string): Likeness | undefined {
  const [right, given] = [one, other].map((text) => text.replaceAll(/[\s^]/g, ''));
  if (!isSubstance(right) || !/[A-Z]/.test(right)) return;
  if (right === given) return 'same';
  const isSpelled = right.toLowerCase() === given.toLowerCase();
  // CU was written with the wrong key held down, but CO is known. H20 looks right on paper.
  const isSlip = isSpelled && given === given.toUpperCase() && !given.includes('CO');
  if (isSlip || right === given.replaceAll('0', 'O')) return 'unclear';
  // "No" is a word as well, and BC the same line as CB.
  const isSure =
    isSubstance(given) && (isSpelled || [right, given].every((text) => /[a-z\d]/.test(text)));
  if (isSure && !/^\d+$/.test(given)) return 'different';
  return isSpelled || /[a-z]|[A-Z]\d/.test(right) ? 'unclear' : undefined;
}

// Quantities

const CHINESE_UNITS = Object.entries({
  平方: '2',
  立方: '3',
  千米: 'km',
  公里: 'km',
  分米: 'dm',
  厘米: 'cm',
  毫米: 'mm',
  米: 'm',
  千克: 'kg',
  公斤: 'kg',
  毫克: 'mg',
  克: 'g',
  吨: 't',
  毫升: 'mL',
  升: 'L',
  小时: 'h',
  分钟: 'min',
  秒: 's',
  牛顿: 'N',
  牛: 'N',
  千帕: 'kPa',
  帕斯卡: 'Pa',
  帕: 'Pa',
  焦耳: 'J',
  焦: 'J',
  千瓦: 'kW',
  瓦特: 'W',
  瓦: 'W',
  伏特: 'V',
  伏: 'V',
  安培: 'A',
  安: 'A',
  欧姆: 'Ω',
  欧: 'Ω',
  摄氏度: '°C',
  度: '°',
  每: '/',
});
const SIMPLE_UNIT =
  /^(?:[kcdm]?m|[km]?g|t|m?L|h|min|m?s|k?N|[kM]?Pa|k?J|k?W|m?V|m?A|k?Ω|°C?|K|Hz)$/;
const QUANTITY =
  /^([-+]?[\d.,/*^()√π\s-]*[\d)π])\s*([a-zA-Zμ°Ω%一-龥][^+=<>√\s-]*(?:\s[a-zA-Z/][^+=<>√\s]*)?)$/;

const withoutUnit = (text: string) =>
  text.replace(QUANTITY, (whole, value, unit) => (isUnit(unit) ? value : whole));

/** As signs: 平方米 is m^2, and so is m2. */
function signsOf(unit: string) {
  let signs = unit.replace(/(平方|立方)([一-龥]?米)/g, '$2$1');
  for (const [word, sign] of CHINESE_UNITS) signs = signs.replaceAll(word, sign);
  return signs.replaceAll(/[\s^()]/g, '').replaceAll('·', '*');
}
const isUnit = (unit: string) =>
  signsOf(unit)
    .split(/[/*]/)
    .every((part) => SIMPLE_UNIT.test(part.replace(/-?\d$/, '')));

/** Whether a question asks for this unit: beside its blank, or anywhere if it has none. */
function asksFor(question: string, unit: string) {
  const asked = plainAnswer(question.replaceAll(/[_＿]{2,}|[（(]\s*[)）]/g, '□')).split('□');
  const places = asked.length > 1 ? asked.slice(1) : asked;
  const sign = signsOf(unit);
  return places.some((text) => {
    const signs = signsOf(text);
    const at = signs.indexOf(sign);
    const isWhole = !/^[a-z\d/*]/i.test(signs.slice(at + sign.length));
    return asked.length > 1 ? at === 0 && isWhole : at >= 0 && isWhole;
  });
}

function compareQuantities(right: string, given: string, question: string): Likeness | undefined {
  const [one, other] = [right, given].map((text) => {
    const [, value = text, unit = ''] = QUANTITY.exec(text) ?? [];
    return { value, unit };
  });
  if (!one.unit && !other.unit) return compareNumbers(one.value, other.value);
  const likeness = compareNumbers(one.value, other.value);
  if (!likeness) return;
  const [wanted, said] = [one, other].map(({ unit }) => signsOf(unit));
  if ([wanted, said].includes('%') && wanted !== said) {
    const [whole, part] = [one, other].map(({ value, unit }) =>
      unit === '%' ? `${value}*10^-2` : value,
    );
    // Perhaps the paper has the sign already.
    return likeness === 'same' ? 'likely' : compareNumbers(whole, part);
  }
  const unit = one.unit || other.unit;
  const isCounted = /^[一-龥]+$/.test(unit);
  if (wanted === said) return isCounted || isUnit(unit) ? likeness : undefined;
  if (!wanted || !said) {
    if (!isCounted && !isUnit(unit)) return;
    const isAsked = (one.unit && isUnit(unit)) || asksFor(question, unit);
    // 5m may also be five times m.
    const isTerm = [right, given].some((text) => /[\d)][a-z]{1,2}$/.test(text));
    if (isAsked && !(isTerm && likeness === 'same')) return likeness;
    return likeness === 'same' && !isCounted ? 'likely' : 'unclear';
  }
  if ([wanted, said].every((sign) => /^°C?$/.test(sign))) {
    return likeness === 'same' ? 'likely' : 'different';
  }
  if (![wanted, said].every((unit) => SIMPLE_UNIT.test(unit)))
    return isUnit(one.unit) ? 'unclear' : undefined;
  return likeness === 'same' ? 'different' : 'unclear';
}

// Numbers

const FINISHED = /^[-+]?[\d.]+(?:\/[\d.]+)?(?:\*10\^-?\d+)?$/;

function compareNumbers(right: string, given: string): Likeness | undefined {
  const [wanted, said] = [right, given].map(numberOf);
  if (Number.isNaN(wanted) || Number.isNaN(said)) return;
  const [one, other] = [right, given].map((text) => formulaOf(text).replaceAll(/[()\s]/g, ''));
  if (isNear(wanted, said)) {
    const isFinished = FINISHED.test(other) && isReduced(other);
    return isFinished || signsIn(one) === signsIn(other) ? 'same' : 'likely';
  }
  const isRounded = [
    [wanted, other],
    [said, one],
  ].some(([exact, text]) => {
    const [, decimals] = /^[-+]?\d+\.(\d+)$/.exec(String(text)) ?? [];
    return (
      decimals && Number(exact).toFixed(decimals.length) === Number(text).toFixed(decimals.length)
    );
  });
  const [rough, rest] = [right, given].map((text) => numberOf(text.replaceAll('π', '(3.14)')));
  return isRounded || isNear(rough, rest) ? 'likely' : 'different';
}

function isReduced(text: string) {
  let [top, below] = text.split('/').map((part) => Math.abs(Number(part)));
  if (!Number.isInteger(top) || !Number.isInteger(below)) return true;
  if (below === 1) return false;
  while (below) [top, below] = [below, top % below];
  return top === 1;
}

const isNear = (one: number, other: number) =>
  Math.abs(one - other) <= 1e-9 * Math.max(1e-9, Math.abs(one), Math.abs(other));

function numberOf(text: string) {
  const formula = read(formulaOf(text));
  return formula && !formula.variables.length ? Number(formula.at({})) : NaN;
}

// Formulas

const FUNCTIONS = ['sqrt', 'abs', 'sin', 'cos', 'tan', 'log'];
const NODES = [
  'ConstantNode',
  'SymbolNode',
  'OperatorNode',
  'ParenthesisNode',
  'FunctionNode',
  'RelationalNode',
];

/** As the library writes it: roots by name, and letters that stand together as factors. */
const formulaOf = (text: string) =>
  text
    .replaceAll(/(?<=\d),(?=\d{3}(?!\d))/g, '')
    // One and a half.
    .replaceAll(/(?<![\d./^*])(\d+) ?\((\d+)\)\/\((\d+)\)/g, '($1+$2/$3)')
    .replaceAll(/(?<![\d./^*])(\d+) (\d+)\/(\d+)/g, '($1+$2/$3)')
    .replaceAll(/√(\d+(?:\.\d+)?|[a-z])/gi, 'sqrt($1)')
    .replaceAll('√', 'sqrt')
    .replaceAll('π', ' pi ')
    .replaceAll(/(\d)%/g, '$1/100')
    .replaceAll('≤', '<=')
    .replaceAll('≥', '>=')
    .replaceAll(/[a-z]+/gi, (word) =>
      [...FUNCTIONS, 'pi'].includes(word) ? word : [...word].join(' '),
    );

function read(text: string) {
  let formula: Formula;
  try {
    formula = parse(text);
  } catch {
    return;
  }
  const variables = new Set<string>();
  let isKnown = text.trim() !== '';
  formula.traverse(({ type, name = '', op, value }, path) => {
    if (!NODES.includes(type) || op === '!' || op === "'") isKnown = false;
    if (type === 'ConstantNode' && typeof value !== 'number') isKnown = false;
    if (type === 'FunctionNode' && !FUNCTIONS.includes(name)) isKnown = false;
    if (type === 'SymbolNode' && path !== 'fn' && name !== 'pi') variables.add(name);
  });
  if (!isKnown) return;
  let compiled: ReturnType<Formula['compile']> | undefined;
  return {
    variables: [...variables],
    /** What has no value there, or is no school formula, is no number. */
    at(scope: object): unknown {
      try {
        compiled ??= formula.compile();
        return compiled.evaluate(scope);
      } catch {
        return NaN;
      }
    },
  };
}

const signsIn = (text: string) => [...text.replaceAll(/[\s()*+]/g, '')].toSorted().join('');

const GRID = 41;
/** Fewer places where both have a value say nothing. */
const ENOUGH = 5;

/** Formulas are the same if they are it for many values of their letters, also next to the numbers in them. */
function compareFormulas(right: string, given: string): Likeness {
  const isFormula = (text: string) =>
    /[\d+\-*/^√<>≤≥]/.test(text) && !/[a-z]{4}/i.test(text.replace(/sqrt/g, ''));
  if (![right, given].every(isFormula)) return 'unclear';
  const [one, other] = [right, given].map((text) => read(formulaOf(text)));
  if (!one || !other) return 'unclear';
  const names = [...new Set([...one.variables, ...other.variables])];
  const edges = [...`${right} ${given}`.matchAll(/\d+(?:\.\d+)?/g)]
    .map(([number]) => Number(number))
    .flatMap((edge) => [edge, -edge, edge + 0.3, 0.3 - edge]);
  const points = [...Array.from({ length: GRID }, (_, at) => (at - 20) / 2), ...edges];
  let compared = 0;
  for (const at of points.keys()) {
    const scope = Object.fromEntries(
      names.map((name, place) => [name, points[(at * (2 * place + 1) + place) % points.length]]),
    );
    const [wanted, said] = [one.at(scope), other.at(scope)];
    if (typeof wanted !== typeof said) return 'different';
    if (typeof wanted === 'boolean' ? wanted !== said : isApart(Number(wanted), Number(said)))
      return 'different';
    if (typeof wanted === 'boolean' || Number.isFinite(Number(wanted) + Number(said))) compared++;
  }
  if (compared < ENOUGH) return 'unclear';
  return signsIn(right) === signsIn(given) ? 'same' : 'likely';
}

const isApart = (one: number, other: number) => Number.isFinite(one + other) && !isNear(one, other);
