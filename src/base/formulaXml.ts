import { decodeXML, escapeText } from 'entities';

/** One element of a formula. Whatever is none of the known ones only surrounds others. */
interface Part {
  name: string;
  /** Its attributes, as they are written. */
  fields: string;
  children: (Part | string)[];
}

const TAG = /<(\/?)(?:[\w-]+:)?([\w-]+)((?:"[^"]*"|'[^']*'|[^<>"'])*?)(\/?)>|([^<]+)/g;

function parse(xml: string): Part {
  const open: Part[] = [{ name: '', fields: '', children: [] }];
  for (const [, end, name, fields, isAlone, text] of xml.matchAll(TAG)) {
    const { children } = open.at(-1)!;
    if (text) children.push(decodeXML(text).replace(/\s+/g, ' '));
    else if (end)
      open.length = Math.max(
        1,
        open.findLastIndex((part) => part.name === name),
      );
    else {
      const part = { name, fields, children: [] };
      children.push(part);
      if (!isAlone) open.push(part);
    }
  }
  return open[0];
}

const partsOf = ({ children }: Part) => children.filter((child) => typeof child !== 'string');
const find = (part: Part, name: string) => partsOf(part).find((child) => child.name === name);

/** What Word says about a part, such as the sign of its brackets; undefined where it says nothing. */
function setting(part: Part, name: string): string | undefined {
  const settings = partsOf(part).find((child) => child.name.endsWith('Pr'));
  const fields = settings && find(settings, name)?.fields;
  return fields && decodeXML(/val=["']?([^"']*)/.exec(fields)?.[1] ?? '');
}

const FUNCTIONS =
  /^(?:sin|cos|tan|cot|sec|csc|log|ln|lg|lim|max|min|exp|det|gcd|arcsin|arccos|arctan)$/;
/** Signs above letters, whether they come alone or to be joined with a letter. */
const ABOVE: Record<string, string> = {
  '→': 'overrightarrow',
  '\u20d7': 'overrightarrow',
  '¯': 'overline',
  '‾': 'overline',
  '―': 'overline',
  '\u0305': 'overline',
  '^': 'hat',
  '\u0302': 'hat',
  '~': 'tilde',
  '\u0303': 'tilde',
  '˙': 'dot',
  '\u0307': 'dot',
};

function writeText(text: string): string {
  const plain = text
    // Letters that were made slanted, and signs that only join or align.
    .replace(/[\u{1d400}-\u{1d7ff}]/gu, (letter) => letter.normalize('NFKC'))
    .replace(/[&\u2061-\u2064\u200b]/g, '')
    .replaceAll('−', '-');
  if (FUNCTIONS.test(plain.trim())) return `\\${plain.trim()} `;
  return plain
    .replace(/\\/g, '\\backslash ')
    .replace(/[{}%#$_]/g, '\\$&')
    .replace(/[\p{Script=Han}，。、；：？！（）]+/gu, '\\text{$&}');
}

/** The text of a run, without what is said about it. */
const textIn = (part: Part): string =>
  part.children
    .map((child) => {
      if (typeof child === 'string') return child;
      return child.name.endsWith('Pr') ? '' : textIn(child);
    })
    .join('');

const writeAll = (part?: Part): string => (part ? partsOf(part).map(write).join('') : '');

const group = (tex = '') => `{${tex.trim()}}`;
/** A letter needs no brackets to carry a power, or to be one. */
const close = (tex: string) => (/^\s*[^\s\\{}]\s*$/u.test(tex) ? tex.trim() : group(tex));
const small = (sign: '^' | '_', tex: string) => (tex.trim() ? sign + close(tex) : '');
const above = (sign: string, tex: string) =>
  ABOVE[sign] ? `\\${ABOVE[sign]}${group(tex)}` : `\\overset${group(sign)}${group(tex)}`;
const matrix = (lines: string[]) => `\\begin{matrix} ${lines.join(' \\\\ ')} \\end{matrix}`;

const partsNamed = (part: Part, name: string) =>
  partsOf(part).filter((child) => child.name === name);
const rowsOf = (part: Part, row: string, cell: string) =>
  partsNamed(part, row).map((line) => partsNamed(line, cell).map(writeAll).join(' & '));

function brackets(part: Part): string {
  const side = (place: string, usual: string) =>
    (setting(part, place) ?? usual).replace(/[{}]/, '\\$&') || '.';
  const content = partsNamed(part, 'e')
    .map(writeAll)
    .join(setting(part, 'sepChr') ?? '|');
  return `\\left${side('begChr', '(')} ${content} \\right${side('endChr', ')')}`;
}

function write(part: Part): string {
  /** Word names the pieces of a formula, pages put them in order. */
  const of = (name: string) => writeAll(find(part, name));
  const at = (place: number) => {
    const child = partsOf(part)[place];
    return child ? write(child) : '';
  };
  switch (part.name) {
    case 'r':
    case 'mi':
    case 'mn':
    case 'mo':
      return writeText(textIn(part));
    case 'mtext':
      return `\\text${group(textIn(part))}`;
    case 'f':
      return `\\frac${group(of('num'))}${group(of('den'))}`;
    case 'mfrac':
      return `\\frac${group(at(0))}${group(at(1))}`;
    case 'sSup':
    case 'sSub':
    case 'sSubSup':
    case 'sPre':
      return close(of('e')) + small('_', of('sub')) + small('^', of('sup'));
    case 'msup':
      return close(at(0)) + small('^', at(1));
    case 'msub':
      return close(at(0)) + small('_', at(1));
    case 'msubsup':
      return close(at(0)) + small('_', at(1)) + small('^', at(2));
    case 'nary': {
      const sign = setting(part, 'chr') ?? '∫';
      return `${sign}${small('_', of('sub'))}${small('^', of('sup'))} ${of('e')}`;
    }
    case 'limLow':
      return of('e').trim() + small('_', of('lim'));
    case 'limUpp':
      return of('e').trim() + small('^', of('lim'));
    case 'munder':
      return at(0).trim() + small('_', at(1));
    case 'munderover':
      return at(0).trim() + small('_', at(1)) + small('^', at(2));
    case 'mover':
      return above(at(1).trim(), at(0));
    case 'acc':
      return above(setting(part, 'chr') ?? '^', of('e'));
    case 'bar':
      return `\\${setting(part, 'pos') === 'top' ? 'overline' : 'underline'}${group(of('e'))}`;
    case 'rad': {
      const degree = of('deg').trim();
      return `\\sqrt${degree && `[${degree}]`}${group(of('e'))}`;
    }
    case 'msqrt':
      return `\\sqrt${group(writeAll(part))}`;
    case 'mroot':
      return `\\sqrt[${at(1).trim()}]${group(at(0))}`;
    case 'd':
      return brackets(part);
    case 'm':
      return matrix(rowsOf(part, 'mr', 'e'));
    case 'mtable':
      return matrix(rowsOf(part, 'mtr', 'mtd'));
    case 'eqArr':
      return matrix(partsNamed(part, 'e').map(writeAll));
    case 'semantics':
      return at(0);
    default:
      return part.name.endsWith('Pr') ? '' : writeAll(part);
  }
}

/** Writes a formula, as Word and pages keep it, in TeX. */
export const texOf = (xml: string) => writeAll(parse(xml)).replace(/ {2,}/g, ' ').trim();

/** A document of an office program with its formulas as text. `wrap` makes a run of such a text. */
export const withFormulas = (xml: string, wrap: (text: string) => string) =>
  xml.replace(/<m:oMath(?:\s[^>]*)?>[^]*?<\/m:oMath>/g, (formula) => {
    const tex = texOf(formula);
    return tex && wrap(escapeText(`$${tex}$`));
  });
