import { mayUse, mayUseFile } from '../base/access.ts';
import { isRecord, textOf } from '../base/http.ts';
import { passagesAbout } from '../base/passages.ts';
import type { Platform } from '../platform.ts';
import type { KnowledgeBase, Passage } from '../records.ts';
import type { AnswerPiece } from './pieces.ts';
import type { Question } from './question.ts';

/** A file sent along whose text the model may read: all of it, or what a knowledge base found in it. */
export interface Reading {
  id: string;
  name: string;
  text: string;
  passages: Pick<Passage, 'page' | 'text'>[];
}

/** Only what the person may read: an id in a request proves nothing. */
export function readingsOf(platform: Platform, { body, person, text: question }: Question) {
  const { knowledgeBases, resources } = platform;
  const sent = Array.isArray(body.files) ? body.files.filter(isRecord) : [];
  const readings = sent.flatMap((file): Reading[] => {
    if (file.type === 'collection') {
      const base = knowledgeBases.get(textOf(file.id));
      return base && mayUse(person, base) ? readingsIn(platform, base, question) : [];
    }
    const stored = resources.get(textOf(file.id));
    const known = stored && mayUseFile(platform, person, stored) ? stored : null;
    const text = (known ? (known.data.content ?? '') : textOf(file.content)).trim();
    const name = textOf(file.name) || (known?.filename ?? '');
    return [
      { id: textOf(file.id), name, text, passages: [{ page: null, text: text.slice(0, 600) }] },
    ];
  });
  return readings.filter(({ text }) => text);
}

/** The files of a knowledge base that speak about the question, each with its best passages. */
function readingsIn(platform: Platform, base: KnowledgeBase, question: string): Reading[] {
  const byFile = Map.groupBy(passagesAbout(platform, base, question), ({ file_id }) => file_id);
  return [...byFile].map(([id, passages]) => ({
    id,
    name: platform.resources.get(id)?.filename ?? '',
    text: passages.map(({ text }) => text).join('\n\n'),
    passages,
  }));
}

/** Tells the page which files the answer draws on. */
export function* nameReadings(readings: Reading[]): Iterable<AnswerPiece> {
  if (!readings.length) return;
  yield {
    type: 'status',
    data: { action: 'sources_retrieved', count: readings.length, done: true },
  };
  const sources = readings.map(({ id, name, passages }) => ({
    source: { id, name, type: 'file' },
    document: passages.map(({ text }) => text),
    metadata: passages.map(({ page }) => ({
      source: id,
      file_id: id,
      name,
      ...(page !== null && { page }),
    })),
    distances: passages.map((_, index) => 0.9 - index / 20),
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
