import { mayReadFile, mayUse } from '../base/access.ts';
import { isRecord, type Json, textOf } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { AnswerPiece } from './pieces.ts';
import type { Question } from './question.ts';

/** A file sent along whose text the model may read. */
export interface Reading {
  id: string;
  name: string;
  text: string;
}

/** Only what the person may read: an id in a request proves nothing. */
export function readingsOf(platform: Platform, { body, person }: Question): Reading[] {
  const { knowledgeBases, resources } = platform;
  const sent = Array.isArray(body.files) ? body.files.filter(isRecord) : [];
  const files = sent.flatMap((file): Json[] => {
    const base = file.type === 'collection' && knowledgeBases.get(textOf(file.id));
    return base && mayUse(person, base) ? base.file_ids.map((id) => ({ id })) : [file];
  });
  return files
    .map((file) => {
      const stored = resources.get(textOf(file.id));
      const known = stored && mayReadFile(platform, person, stored) ? stored : null;
      return {
        id: textOf(file.id),
        name: textOf(file.name) || (known?.filename ?? ''),
        text: (known ? (known.data.content ?? '') : textOf(file.content)).trim(),
      };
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
