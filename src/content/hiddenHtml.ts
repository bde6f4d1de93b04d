import { raised, startsWithTag } from '#content/htmlTags.ts';
import { decodeMarkdownEntities } from '#content/htmlText.ts';

/** A model's thoughts: while one is open, all that follows belongs to it. */
const THOUGHTS = 'think|thinking';
/** Elements whose content nobody is meant to read. */
const UNREAD = 'script|style|template|noscript|iframe|object|svg|canvas|head';
const PLAYERS = 'audio|video';
const BARE = 'embed|source|meta|link|base|param';

interface HiddenParts {
  /** Goes with its content. */
  whole: string;
  /** Takes the rest of the text along where it never closes. */
  open: string;
  /** Of these, lone tags go too. */
  tags: string;
  replacement: string;
}

function hide(text: string, { whole, open, tags, replacement }: HiddenParts): string {
  const steps = [
    /<!--[\s\S]*?-->/g,
    new RegExp(`<(${whole})\\b[^>]*>[\\s\\S]*?</\\1\\s*>`, 'gi'),
    new RegExp(`<(?:${open})\\b(?![^>]*/>)[^>]*>[\\s\\S]*$`, 'i'),
    new RegExp(`</?(?:${tags})\\b[^>]*>`, 'gi'),
  ];
  // What is left may form a new element around the gap.
  for (let pass = 0; pass < 6 && text.includes('<'); pass++) {
    const next = steps.reduce((rest, step) => rest.replace(step, replacement), text);
    if (next === text) break;
    text = next;
  }
  return text;
}

/** For text that becomes one plain line. "什么是 <script> 标签？" speaks of a tag and keeps it. */
export function blankHiddenHtml(text: string): string {
  const open = `${THOUGHTS}|details`;
  return hide(text, { whole: `${UNREAD}|${open}`, open, tags: open, replacement: ' ' });
}

/** For text that is read as Markdown, which shows the tags that it speaks of; encoded ones are found as well. */
export function dropHiddenElements(text: string): string {
  return hide(decodeMarkdownEntities(text), {
    whole: `${UNREAD}|${THOUGHTS}|${PLAYERS}`,
    open: THOUGHTS,
    tags: THOUGHTS,
    replacement: '',
  });
}

/** The text without hidden elements; encoded tags are found as well. */
export function stripMarkdownHiddenHtml(text: string | null | undefined): string {
  const whole = `${UNREAD}|${THOUGHTS}|${PLAYERS}`;
  return hide(decodeMarkdownEntities(text), {
    whole,
    open: whole,
    tags: `${whole}|${BARE}`,
    replacement: '',
  });
}

const BLOCK_TAGS = new RegExp(
  '</?(?:address|article|aside|blockquote|caption|dd|details|div|dl|dt|fieldset|figcaption|figure|' +
    'footer|form|h[1-6]|header|main|nav|ol|p|pre|section|summary|table|tbody|tfoot|thead|ul)\\b[^>]*>',
  'gi',
);

/** What a reader would see of the HTML, as plain text with line breaks. */
export function extractMarkdownHtmlText(html: string | null | undefined): string {
  const text = stripMarkdownHiddenHtml(html)
    .replace(/<img\b[^>]*>/gi, (tag) => {
      const alt = /\salt\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]+))/i.exec(tag);
      return alt?.[1] ?? alt?.[2] ?? alt?.[3] ?? '';
    })
    .replace(/<sup\b[^>]*>([^<]*)<\/sup>/gi, (_, inside: string) => raised(inside))
    .replace(/<br\b[^>]*>/gi, '\n')
    .replace(/<li\b[^>]*>/gi, '\n• ')
    .replace(/<\/(?:li|tr)\s*>/gi, '\n')
    .replace(/<\/t[dh]\s*>/gi, '\t')
    .replace(BLOCK_TAGS, '\n')
    .replace(/<\/?[a-z][^>]*>/gi, (tag) => (startsWithTag(tag) ? '' : tag));
  return decodeMarkdownEntities(text)
    .replace(/\r\n?/g, '\n')
    .replace(/\u00a0/g, ' ')
    .replace(/[ \t]*\n[ \t]*/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}
