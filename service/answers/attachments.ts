import { isRecord, type Json, textOf } from '../base/http.ts';
import { type NoText, textInPicture } from '../base/fileText.ts';
import { passagesAbout } from '../base/passages.ts';
import { mayUse, mayUseFile } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { KnowledgeBase, Passage, Person } from '../records.ts';
import type { ResolvedModel } from './catalogue.ts';
import type { AnswerPiece } from './pieces.ts';
import type { Question } from './question.ts';

/** A file sent along whose text the model may read: all of it, or what a knowledge base found in it. */
export interface Reading {
  id: string;
  name: string;
  text: string;
  passages: Pick<Passage, 'page' | 'text'>[];
}

/** What was sent along, and what the model itself knows about the question. */
export function readingsOf(
  platform: Platform,
  { body, person, text }: Question,
  { knowledge, readsFiles }: Pick<ResolvedModel, 'knowledge' | 'readsFiles'>,
) {
  const sent = readsFiles && Array.isArray(body.files) ? body.files.filter(isRecord) : [];
  const readings = [
    ...sent.flatMap((file) => readingsFrom(platform, person, file, text)),
    // Whoever built the model lends it what they may read themselves, also to those who may not.
    ...knowledge.flatMap(({ item, owner }) => {
      const lender = platform.people.get(owner) ?? person;
      return itemsIn(item).flatMap((one) => readingsFrom(platform, lender, one, text, false));
    }),
  ];
  const ids = new Set<string>();
  return readings.filter(({ id, text }) => text && !(id && ids.has(id)) && ids.add(id));
}

/** Older models name their knowledge bases in two other ways. */
function itemsIn(item: Json): Json[] {
  const { type, id, collection_name, collection_names } = item;
  if (Array.isArray(collection_names))
    return collection_names.map((name) => ({ type: 'collection', id: name }));
  if (type === 'file') return [item];
  return [{ type: 'collection', id: id ?? collection_name }];
}

/** Only what the person may read: an id in a request proves nothing. */
function readingsFrom(
  platform: Platform,
  person: Person,
  file: Json,
  question: string,
  isAskedFor = true,
): Reading[] {
  const { knowledgeBases, resources } = platform;
  if (file.type === 'collection') {
    const base = knowledgeBases.get(textOf(file.id));
    return base && mayUse(person, base) ? readingsIn(platform, base, question, isAskedFor) : [];
  }
  const stored = resources.get(textOf(file.id));
  const known = stored && mayUseFile(platform, person, stored) ? stored : null;
  const text = (known ? (known.data.content ?? '') : textOf(file.content)).trim();
  const name = textOf(file.name) || (known?.filename ?? '');
  return [
    { id: textOf(file.id), name, text, passages: [{ page: null, text: text.slice(0, 600) }] },
  ];
}

/** The files of a knowledge base that speak about the question, each with its best passages. */
function readingsIn(
  platform: Platform,
  base: KnowledgeBase,
  question: string,
  isAskedFor: boolean,
): Reading[] {
  const found = passagesAbout(platform, base, question, isAskedFor);
  const byFile = Map.groupBy(found, ({ file_id }) => file_id);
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

/** What is written in the pictures of the newest message, or why nobody knows. */
export function textsInPictures(platform: Platform, question: Question, stop: AbortSignal) {
  const asked = question.messages.findLast(({ role }) => role === 'user');
  const read = (address: string) => {
    const [, data = ''] = pictureFor(platform, question, address).split(';base64,');
    const bytes = Buffer.from(data, 'base64');
    return textInPicture(question.person.id, bytes, stop).catch((why: NoText) => {
      stop.throwIfAborted();
      return why;
    });
  };
  return Promise.all((asked?.images ?? []).map(read));
}
