import { decodeXML } from 'entities';
import { strFromU8, unzipSync } from 'fflate';
import { withFormulas } from '#base/formulaXml.ts';
import { smallText } from '#base/smallText.ts';

const SLIDES = 'ppt/presentation.xml';

/** The text of each slide of a presentation, in the order shown, with its number and the speaker's notes. */
export function readSlides(bytes: Uint8Array): string[] {
  const isNeeded = ({ name }: { name: string }) => /^ppt\/.*\.(xml|rels)$/.test(name);
  const files = unzipSync(bytes, { filter: isNeeded });
  const read = (name: string) => (name in files ? strFromU8(files[name]) : '');

  /** What a part of the presentation refers to: the kind and place of each, by the name that it gives them. */
  const linksOf = (name: string) => {
    const links = read(name.replace(/[^/]+$/, '_rels/$&.rels')).match(/<Relationship\s[^>]*>/g);
    return new Map(
      links?.map((link) => {
        const of = (field: string) => new RegExp(`\\s${field}="([^"]*)"`).exec(link)?.[1] ?? '';
        const [target, base] = [of('Target'), `file:///${name}`];
        const place = URL.canParse(target, base) ? new URL(target, base).pathname.slice(1) : '';
        return [of('Id'), { kind: of('Type').split('/').at(-1), place }];
      }),
    );
  };

  const links = linksOf(SLIDES);
  const slides = [...read(SLIDES).matchAll(/<p:sldId\s[^>]*r:id="([^"]*)"/g)].map(([, id]) => {
    const name = links.get(id)?.place ?? '';
    const parts = [...linksOf(name).values()];
    const textIn = (kind: string) =>
      parts.flatMap((part) => (part.kind === kind ? linesIn(read(part.place)) : [])).join('\n');
    const text = [linesIn(read(name)).join('\n'), textIn('diagramData')].filter(Boolean).join('\n');
    return { text, notes: textIn('notesSlide') };
  });

  const isChinese = /\p{Script=Han}/u.test(slides.map(({ text }) => text).join(''));
  return slides.map(({ text, notes }, index) => {
    if (!text && !notes) return '';
    const said = notes && (isChinese ? `备注：${notes}` : `Notes: ${notes}`);
    const number = isChinese ? `第 ${index + 1} 页：` : `Slide ${index + 1}: `;
    return number + [text, said].filter(Boolean).join('\n');
  });
}

/** The paragraphs, and the rows of tables, without what the program fills in itself, such as today's date. */
function linesIn(xml: string): string[] {
  const own = withFormulas(
    xml.replace(/<(a:fld|mc:Fallback)\b[^]*?<\/\1>/g, ''),
    (text) => `<a:t>${text}</a:t>`,
  );
  const small = own.replace(
    /(<a:rPr\s[^>]*baseline="(-?)[1-9](?:(?!<\/a:r>)[^])*?<a:t>)([^<]*)/g,
    (_, before: string, low: string, text: string) =>
      before + smallText(text, low ? 'subscript' : 'superscript'),
  );
  const rows = small.replace(/<a:tr\b[^]*?<\/a:tr>/g, (row) => {
    const cells = row.split('</a:tc>').slice(0, -1);
    return `<a:t>${cells.map((cell) => paragraphsIn(cell).join(' ')).join(' | ')}</a:t></a:p>`;
  });
  return paragraphsIn(rows).map((line) => decodeXML(line).trim());
}

const paragraphsIn = (xml: string) =>
  xml
    .split(/<\/a:p>|<a:br\b/)
    .map((part) => Array.from(part.matchAll(/<a:t(?:\s[^>]*)?>([^<]*)/g), ([, text]) => text))
    .map((texts) => texts.join(''))
    .filter((line) => line.trim());
