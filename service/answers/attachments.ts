import { isRecord, textOf } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { AnswerPiece } from './pieces.ts';
import type { Question } from './question.ts';

/** A file sent along whose text the model may read. */
export interface Reading {
  id: string;
  name: string;
  text: string;
}

/** Only the person's own files: an id in a request proves nothing. */
export function readingsOf({ resources }: Platform, { body, person }: Question): Reading[] {
  const files = Array.isArray(body.files) ? body.files.filter(isRecord) : [];
  return files
    .map((file) => {
      const stored = resources.get(textOf(file.id));
      const text = stored?.owner === person.id ? stored.data.content : textOf(file.content);
      return { id: textOf(file.id), name: textOf(file.name), text: (text ?? '').trim() };
    })
    .filter(({ text }) => text);
}

/** Tells the page which files the answer draws on. */
export function* nameReadings(readings: Reading[]): Iterable<AnswerPiece> {
  if (!readings.length) return;
  yield {
    type: 'status',
    data: { action: 'sources_retrieved', count: readings.length, done: true },
  };
  const sources = readings.map(({ id, name, text }) => ({
    source: { id, name, type: 'file' },
    document: [text.slice(0, 600)],
    metadata: [{ source: id, file_id: id, name }],
    distances: [0.9],
  }));
  yield { type: 'chat:completion', data: { sources } };
}

/** Providers can't open our addresses: pictures travel inside the message. */
export function pictureFor({ resources, contents }: Platform, question: Question, address: string) {
  const [, id = address] = /\/resources\/([^/]+)\/content/.exec(address) ?? [];
  const stored = resources.get(id);
  if (stored?.owner !== question.person.id) return address;
  const bytes = Buffer.from(contents.get(id) ?? []);
  return `data:${stored.meta.content_type};base64,${bytes.toString('base64')}`;
}
