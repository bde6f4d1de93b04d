import { isRecord, type Json } from '../base/http.ts';

/** An event as pages of the client read it. */
export interface AnswerEvent {
  type: string;
  data?: unknown;
}

/** Answers arrive as text, and now and then as an event beside the text. */
export type AnswerPiece = string | AnswerEvent;

/** The connection to a model is gone: nothing more will come, and nobody says so. */
export class BrokenOff extends Error {}

/** Why there is no answer, in words for whoever has asked. */
export class NoAnswer extends Error {}

export const messageOf = (error: unknown) =>
  error instanceof Error ? error.message : String(error);

export const textChunk = (content: string): AnswerEvent => ({
  type: 'chat:completion',
  data: { choices: [{ delta: { content } }] },
});

/** Keeps in a stored message what a page would keep of this piece. */
export function applyPiece(message: Json, piece: AnswerPiece) {
  if (typeof piece === 'string') {
    message.content = `${message.content}${piece}`;
    return;
  }
  const data = isRecord(piece.data) ? piece.data : {};
  switch (piece.type) {
    case 'chat:completion':
      for (const field of ['sources', 'usage']) if (data[field]) message[field] = data[field];
      if (data.selected_model_id) message.selectedModelId = data.selected_model_id;
      break;
    case 'status':
      append(message, 'statusHistory', data);
      break;
    case 'source':
      if (data.type === 'code_execution') replaceOrAppend(message, 'code_executions', data);
      else append(message, 'sources', data);
      break;
    case 'files':
      message.files = data.files;
      break;
    case 'embeds':
      message.embeds = data.embeds;
      break;
    case 'replace':
      message.content = data.content;
      break;
    case 'chat:message:error':
      message.error = data.error;
      break;
  }
}

const listIn = (message: Json, field: string) => (message[field] ??= []) as Json[];

function append(message: Json, field: string, entry: Json) {
  listIn(message, field).push(entry);
}

function replaceOrAppend(message: Json, field: string, entry: Json) {
  const list = listIn(message, field);
  const place = list.findIndex(({ id }) => id === entry.id);
  if (place < 0) list.push(entry);
  else list[place] = entry;
}

/** Puts so many pieces of text into one. Whatever breaks off, what had come by then arrives. */
export async function* inBlocks(
  pieces: AsyncIterable<AnswerPiece>,
  size: number,
): AsyncGenerator<AnswerPiece> {
  let block: string[] = [];
  function* flush() {
    if (block.length) yield block.join('');
    block = [];
  }
  try {
    for await (const piece of pieces) {
      if (typeof piece === 'string') {
        block.push(piece);
        if (block.length >= size) yield* flush();
      } else {
        yield* flush();
        yield piece;
      }
    }
  } finally {
    yield* flush();
  }
}
