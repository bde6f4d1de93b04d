/**
 * Patterns that look behind, for browsers that can't (Safari before 16.4). What stands before a match is
 * looked at afterwards. That serves for look-behinds that begin a pattern or one of its alternatives; others
 * are left out, so that more is found than should be.
 */
export class LookBehindRegExp extends RegExp {
  #source: string;
  /** Each finds one alternative, with all groups in their places. */
  #alternatives: { pattern: RegExp; conditions: { behind: RegExp; isWanted: boolean }[] }[];

  constructor(pattern: string | RegExp, flags = typeof pattern === 'string' ? '' : pattern.flags) {
    const source = typeof pattern === 'string' ? pattern : pattern.source;
    const alternatives = splitAlternatives(source).map((text) => takeBehinds(text, flags));
    const sources = alternatives.map(({ rest }) => rest);
    // Who only asks whether this is possible gets the true answer.
    if (!sources.join('')) throw new SyntaxError('Invalid regular expression: looks behind');
    super(sources.join('|'), flags);
    this.#source = source;
    this.#alternatives = alternatives.map(({ conditions }, place) => ({
      conditions,
      pattern: new RegExp(
        sources.map((text, other) => (other === place ? text : `(?!)(?:${text})`)).join('|'),
        flags.replace(/[gy]/g, '') + 'g',
      ),
    }));
  }

  get source() {
    return this.#source;
  }

  exec(text: string): RegExpExecArray | null {
    const remembers = this.global || this.sticky;
    const start = remembers ? this.lastIndex : 0;
    let first: RegExpExecArray | null = null;
    for (const { pattern, conditions } of this.#alternatives) {
      pattern.lastIndex = start;
      for (let match = pattern.exec(text); match; match = pattern.exec(text)) {
        if (first && match.index >= first.index) break;
        const before = text.slice(0, match.index);
        if (conditions.every(({ behind, isWanted }) => behind.test(before) === isWanted)) {
          first = match;
          break;
        }
        pattern.lastIndex = match.index + 1;
      }
    }
    if (this.sticky && first?.index !== start) first = null;
    if (remembers) this.lastIndex = first ? first.index + first[0].length : 0;
    return first;
  }
}

/** Goes through a pattern, and tells for each sign how many brackets are open around it. */
function walk(pattern: string, visit: (place: number, depth: number) => void) {
  let depth = 0;
  let isInClass = false;
  for (let place = 0; place < pattern.length; place++) {
    const sign = pattern[place];
    if (sign === ')' && !isInClass) depth -= 1;
    if (!isInClass) visit(place, depth);
    if (sign === '(' && !isInClass) depth += 1;
    if (sign === '[') isInClass = true;
    if (sign === ']') isInClass = false;
    if (sign === '\\') place += 1;
  }
}

function splitAlternatives(pattern: string) {
  const ends: number[] = [];
  walk(pattern, (place, depth) => {
    if (pattern[place] === '|' && !depth) ends.push(place);
  });
  return [...ends, pattern.length].map((end, one) =>
    pattern.slice(one ? ends[one - 1] + 1 : 0, end),
  );
}

function takeBehinds(alternative: string, flags: string) {
  const conditions: { behind: RegExp; isWanted: boolean }[] = [];
  let rest = alternative;
  for (let start = rest.search(/\(\?<[=!]/); start >= 0; start = rest.search(/\(\?<[=!]/)) {
    const inner = rest.slice(start + 4);
    let end = inner.length;
    walk(inner, (place, depth) => {
      if (depth < 0 && place < end) end = place;
    });
    if (!start)
      conditions.push({
        behind: new RegExp(`(?:${inner.slice(0, end)})(?![^])`, flags.replace(/[gy]/g, '')),
        isWanted: rest[3] === '=',
      });
    rest = rest.slice(0, start) + inner.slice(end + 1);
  }
  return { rest, conditions };
}

/** Where patterns can't look behind, those that do are made of this class. */
export function completeRegExp() {
  const Native = RegExp;
  try {
    new Native('(?<=a)b');
  } catch {
    const make = (...[pattern, flags]: [string, string?]) =>
      /\(\?<[=!]/.test(String(pattern))
        ? new LookBehindRegExp(pattern, flags)
        : new Native(pattern, flags);
    window.RegExp = new Proxy(Native, {
      construct: (_, args) => make(...(args as [string, string?])),
      apply: (_, __, args) => make(...(args as [string, string?])),
    });
  }
}
