import { detailsOfType } from '#content/detailsBlocks.ts';
import { decodeEntitiesOnce } from '#content/htmlText.ts';

/** What stays out of the files that people save: a model's thoughts, its tools, identifiers, secrets, picture data. */

const words = (list: string) => list.trim().split(/\s+/);

const HIDDEN_PARTS = new Set(
  words(`reasoning reasoning_content thinking thought trace traces debug tool tool_call tool_calls
    tool_result tool_results tool_output function_call function_result code_interpreter code_execution`),
);
const PICTURE_PARTS = new Set(words('image image_url input_image output_image generated_image'));
const HIDDEN_KEYS = new Set([
  ...HIDDEN_PARTS,
  ...words(`uuid type role timestamp created_at updated_at metadata meta usage model model_name headers
    price cost logprobs url uri href src image images image_url thumbnail_url file files attachment attachments`),
]);
const SECRET_WORD =
  /(?:^|_)(?:ids?|tokens?|secret|password|authorization|api_key|fingerprint|provider|pricing)(?:_|$)/;

export function isHiddenExportKey(key: string): boolean {
  const name = key
    .replace(/([a-z\d])([A-Z])/g, '$1_$2')
    .replaceAll('-', '_')
    .toLowerCase();
  return HIDDEN_KEYS.has(name) || SECRET_WORD.test(name);
}

const typeOf = (part: Record<string, unknown>) => String(part.type ?? '').toLowerCase();

export const isHiddenPart = (part: Record<string, unknown>) => HIDDEN_PARTS.has(typeOf(part));

export const isPicturePart = (part: Record<string, unknown>) =>
  PICTURE_PARTS.has(typeOf(part)) || 'image_url' in part || 'imageUrl' in part;

const ELEMENTS =
  words(`think thinking analysis reason reasoning thought trace tool tool_calls tool_call
  tool_response tool_result tool_output function_call function_result code_interpreter code_execution`);

/** What is shown as code speaks of tags. A block begun before it takes it along. */
const CODE =
  /(?<code>(?<=^|\n)[^\S\n]*(?<fence>`{3,}|~{3,})[^]*?(?:\n[^\S\n]*\k<fence>|$)|(?<!`)(?<tick>`+)(?!`)[^\n]*?(?<!`)\k<tick>(?!`))/;

/** Folded blocks of what a model thought and did. Any other says something to the reader. */
const HIDDEN_DETAILS = [
  detailsOfType(
    'reasoning(?:_content)?|thinking|thought|tool_(?:calls?|results?|output)|code_interpreter|code_execution|trace',
  ),
  /<details\b[^>]*>\s*<summary>\s*(?:Thinking(?:…|\.\.\.)|Thought for[^<]*|思考(?!题)[^<]*|Tool Executed|Executing\.\.\.|Analyzed|Analyzing\.\.\.)\s*<\/summary>[^]*?<\/details>/,
];

/** Whole elements; one that never closes takes the rest of the text along. */
const HIDDEN_BLOCKS = [
  ...ELEMENTS.map((name) => new RegExp(`<${name}(?:\\s[^>]*)?>[^]*?(?:</${name}\\s*>|$)`)),
  /<\|begin_of_thought\|>[^]*?(?:<\|end_of_thought\|>|$)/,
  /◁think▷[^]*?(?:◁\/think▷|$)/,
  ...HIDDEN_DETAILS,
];

function without(blocks: RegExp[]) {
  const pattern = new RegExp([CODE, ...blocks].map(({ source }) => source).join('|'), 'gi');
  return (text: string) => text.replace(pattern, (...match) => match.at(-1).code ?? '');
}
const strip = without(HIDDEN_BLOCKS);

/** The text as it was written, without what the model thought and looked up. */
export const stripHiddenDetails = without(HIDDEN_DETAILS);

export function stripHiddenExportBlocks(text: string): string {
  const open = strip(text);
  // What was escaped is read as written, unless it hides something.
  const decoded = decodeEntitiesOnce(open);
  const stripped = strip(decoded);
  return stripped === decoded ? open : stripped;
}

const PICTURE_PATH = /\.(?:avif|gif|heic|heif|jpe?g|png|svg|webp)$/i;
const SIGNED =
  /(?:^|[-_])(?:(?:access|security)[-_]?token|auth|credential|expires?|key|policy|sig|signature|token)(?:[-_]|$)/i;

/** Pictures shrink to their label, and addresses that carry a signature lose it. */
export function maskExportMediaUrls(text: string): string {
  return text
    .replace(/(?:data:image\/|blob:)[^\s<>"']*/g, () => `[Image]`)
    .replace(/https?:\/\/[^\s<>"']*/g, (found) => {
      const [after] = /[\])},.;!?]*$/.exec(found) ?? [''];
      const address = found.slice(0, found.length - after.length);
      if (!URL.canParse(address)) return found;
      const { origin, pathname, searchParams } = new URL(address);
      if (PICTURE_PATH.test(pathname)) return `[Image]${after}`;
      const isSigned = [...searchParams.keys()].some((name) => SIGNED.test(name));
      return isSigned ? origin + pathname + after : found;
    });
}
