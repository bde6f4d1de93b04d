import { isRecord, type Json, recordOf, textOf } from '../base/http.ts';
import type { AnswerPiece } from './pieces.ts';
import type { Say } from './question.ts';

type Part = { thought: string } | { text: string } | { image: string };
type Tags = [open: string, close: string][];

const USUAL_TAGS = ['think', 'thinking', 'reasoning', 'thought'].map((name): Tags[number] => [
  `<${name}>`,
  `</${name}>`,
]);

/** The marks between which a model writes what it thinks: the usual ones, none, or a pair of its own. */
export function thoughtTags(setting: unknown): Tags {
  if (setting === false) return [];
  const [open, close] = (Array.isArray(setting) ? setting : []).map((tag) => textOf(tag).trim());
  return open && close ? [[open, close]] : USUAL_TAGS;
}

/** What a provider sends, as the client keeps it: reasoning and tool calls are blocks within the text. */
export async function* readAnswer(
  chunks: AsyncIterable<unknown>,
  tags: Tags,
  say: Say,
  mayBeEmpty = false,
): AsyncGenerator<AnswerPiece> {
  const calls = new Map<unknown, Call>();
  const images: string[] = [];
  const splitter = new ThoughtSplitter(tags);
  let thinking = false;
  let written = '';
  let ended = false;

  function* write(parts: Iterable<Part>): Iterable<AnswerPiece> {
    for (const part of parts) {
      if ('image' in part) {
        images.push(part.image);
        yield { type: 'files', data: { files: images.map((url) => ({ type: 'image', url })) } };
      } else if ('thought' in part) {
        const start = `${written && '\n\n'}<details type="reasoning" done="true">\n`;
        yield (thinking ? '' : start) + escape(part.thought);
        thinking = true;
      } else {
        yield (thinking ? END_OF_THOUGHT : '') + part.text;
        thinking = false;
        written += part.text.trim();
      }
    }
  }

  try {
    for await (const chunk of chunks) {
      if (!isRecord(chunk)) continue;
      const { error, usage } = chunk;
      if (error) throw new Error(isRecord(error) ? textOf(error.message) : String(error));
      const choice = recordOf(Array.isArray(chunk.choices) ? chunk.choices[0] : null);
      const message = recordOf(choice.delta ?? choice.message);
      ended ||= !!choice.finish_reason;
      collectCalls(calls, message.tool_calls);
      yield* write(splitter.split(partsOf(message)));
      if (usage) yield { type: 'chat:completion', data: { usage } };
    }
    yield* write(splitter.rest());
  } finally {
    // However it ended, the text that follows is no thought.
    if (thinking) yield END_OF_THOUGHT;
  }

  for (const call of calls.values()) yield callBlock(call, say);
  if (calls.size && !written) {
    const names = Array.from(calls.values(), ({ name }) => `\`${name}\``).join(', ');
    yield say(
      `模型想调用工具 ${names}，这里没有接入。`,
      `The model wants to use ${names}, which is not connected here.`,
    );
  }
  if (!written && !calls.size && !images.length && !mayBeEmpty)
    throw new Error('The answer is empty.');
  if (!ended) throw new Error('The answer broke off.');
}

const END_OF_THOUGHT = '\n</details>\n\n';

const escape = (text: string) =>
  text
    .replaceAll('&', '&amp;')
    .replaceAll('<', '&lt;')
    .replaceAll('>', '&gt;')
    .replaceAll('"', '&quot;');

/** A message is one text, or a list of parts; reasoning has a field of its own with some providers. */
function* partsOf(message: Json): Iterable<Part> {
  const thought = textOf(message.reasoning_content) || textOf(message.reasoning);
  if (thought) yield { thought };
  const { content } = message;
  if (typeof content === 'string' && content) yield { text: content };
  for (const part of Array.isArray(content) ? content.filter(isRecord) : []) {
    const image = textOf(recordOf(part.image_url).url);
    if (part.type === 'thinking') yield { thought: plain(part.thinking) };
    else if (image) yield { image };
    else if (plain(part)) yield { text: plain(part) };
  }
  if (textOf(message.refusal)) yield { text: textOf(message.refusal) };
}

/** The text of a part, or of the parts in it. */
function plain(part: unknown): string {
  if (Array.isArray(part)) return part.map(plain).join('');
  return isRecord(part) ? textOf(part.text) || textOf(part.refusal) : textOf(part);
}

/** Parts what local models think from what they answer: they write both into one text, the thoughts first. */
class ThoughtSplitter {
  #tags: Tags;
  /** The mark that ends the thought being read. */
  #close = '';
  #answering = false;
  /** What may be the beginning of a mark. */
  #held = '';

  constructor(tags: Tags) {
    this.#tags = tags;
  }

  *split(parts: Iterable<Part>): Iterable<Part> {
    for (const part of parts) {
      if ('text' in part && !this.#answering) {
        this.#held += part.text;
        yield* this.#read();
      } else yield part;
    }
  }

  *rest(): Iterable<Part> {
    if (this.#held) yield this.#close ? { thought: this.#held } : { text: this.#held };
    this.#held = '';
  }

  *#read(): Iterable<Part> {
    if (this.#close) {
      const end = this.#held.indexOf(this.#close);
      const thought = end < 0 ? withoutBegun(this.#held, this.#close) : this.#held.slice(0, end);
      if (thought) yield { thought };
      this.#held = this.#held.slice(thought.length);
      if (end < 0) return;
      this.#held = this.#held.slice(this.#close.length).trimStart();
      this.#close = '';
    }
    const start = this.#held.trimStart();
    const tag = this.#tags.find(([open]) => start.startsWith(open));
    if (tag) {
      this.#close = tag[1];
      this.#held = start.slice(tag[0].length);
      yield* this.#read();
    } else if (!this.#tags.some(([open]) => open.startsWith(start))) {
      this.#answering = true;
      yield* this.rest();
    }
  }
}

/** The text up to where its end may turn out to be the mark. */
function withoutBegun(text: string, mark: string) {
  for (let length = Math.min(mark.length - 1, text.length); length > 0; length -= 1) {
    if (mark.startsWith(text.slice(-length))) return text.slice(0, -length);
  }
  return text;
}

interface Call {
  id: string;
  name: string;
  arguments: string;
}

/** Calls arrive whole or in pieces, which their index joins. */
function collectCalls(calls: Map<unknown, Call>, sent: unknown) {
  for (const part of Array.isArray(sent) ? sent.filter(isRecord) : []) {
    const place = part.index ?? calls.size;
    const known = calls.get(place) ?? { id: '', name: '', arguments: '' };
    const { name, arguments: given = '' } = recordOf(part.function);
    calls.set(place, {
      id: known.id || textOf(part.id),
      name: known.name || textOf(name),
      arguments: known.arguments + (typeof given === 'string' ? given : JSON.stringify(given)),
    });
  }
}

function callBlock(call: Call, say: Say) {
  const result = say('这里没有接入这个工具。', 'This tool is not connected here.');
  const attributes = Object.entries({ ...call, result }).map(
    ([name, value]) => `${name}="${escape(value)}"`,
  );
  // Written so, JSON means the same and ends no block.
  const given = call.arguments.replaceAll('<', '\\u003c').replaceAll('`', '\\u0060');
  const title = say('工具：', 'Tool: ') + escape(call.name);
  return `<details type="tool_calls" done="true" ${attributes.join(' ')}>\n<summary>${title}</summary>\n\`\`\`json\n${given}\n\`\`\`\n${result}\n</details>\n\n`;
}
