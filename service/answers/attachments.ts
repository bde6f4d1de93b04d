import { isRecord, type Json, textOf } from '../base/http.ts';
import { type NoText, textInPicture } from '../base/fileText.ts';
import { passagesAbout, passagesIn, passagesOf } from '../base/passages.ts';
import { PORTION } from '../base/portions.ts';
import { mayUse, mayUseFile } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Chat, KnowledgeBase, Person } from '../records.ts';
import type { ResolvedModel } from './catalogue.ts';
import { turnsOf } from './chats.ts';
import { languageOf } from './demo/topics.ts';
import { type Excerpt, excerptOf } from './excerpt.ts';
import { familyOf } from './folders.ts';
import type { AnswerPiece } from './pieces.ts';
import type { Question } from './question.ts';

/** What was sent along and the model may read: a file, what a knowledge base found in it, or an earlier chat. */
export interface Reading extends Excerpt {
  id: string;
  type: 'file' | 'chat';
  name: string;
  /** The chats of its folder that there was no room for. */
  others?: { folder: string; count: number };
}

/** The same for all folders. */
export const leftOut = (readings: Reading[]) => [
  ...new Set(readings.flatMap(({ others }) => (others?.count ? others : []))),
];

/** What was sent along, and what the model itself knows about the question. */
export function readingsOf(
  platform: Platform,
  { body, chatId, messages, person }: Question,
  { knowledge, readsFiles }: Pick<ResolvedModel, 'knowledge' | 'readsFiles'>,
) {
  const sent = readsFiles && Array.isArray(body.files) ? body.files.filter(isRecord) : [];
  const asked = messages
    .filter(({ role }) => role === 'user')
    .map(({ content }) => content)
    .reverse();
  const readings = [
    ...sent.flatMap((file) => readingsFrom(platform, person, file, asked)),
    // Whoever built the model lends it what they may read themselves, also to those who may not. Who has left lends
    // what is still theirs.
    ...knowledge.flatMap(({ item, lenders }) =>
      lenders.flatMap((id) => {
        const gone = id ? { ...person, id, role: 'user' as const } : person;
        return readingsFrom(platform, platform.people.get(id) ?? gone, item, asked, false);
      }),
    ),
  ];
  // Of itself the chat knows already.
  const ids = new Set([chatId]);
  return readings.filter(({ id, text }) => text && !(id && ids.has(id)) && ids.add(id));
}

/** Only what the person may read: an id in a request proves nothing. The newest question comes first. */
function readingsFrom(
  platform: Platform,
  person: Person,
  file: Json,
  asked: string[],
  isAskedFor = true,
): Reading[] {
  const { knowledgeBases, resources } = platform;
  if (file.type === 'collection') {
    const base = knowledgeBases.get(textOf(file.id));
    return base && mayUse(person, base)
      ? readingsIn(platform, base, asked[0] ?? '', isAskedFor)
      : [];
  }
  if (file.type === 'chat' || file.type === 'folder') return talksIn(platform, person, file, asked);
  const stored = resources.get(textOf(file.id));
  const known = stored && mayUseFile(platform, person, stored) ? stored : null;
  const text = known ? (known.data.content ?? '') : textOf(file.content);
  const parts = known ? passagesOf(known) : passagesIn(text);
  const name = textOf(file.name) || (known?.filename ?? '');
  return [{ id: textOf(file.id), type: 'file', name, ...excerptOf(text, parts, asked) }];
}

/** What is read of the chats in a folder: the latest ones, as much of each as fits. */
const MOST_CHATS = 10;

/** A chat, or those in a folder. */
function talksIn(
  platform: Platform,
  { id: owner }: Person,
  { type, id }: Json,
  asked: string[],
): Reading[] {
  const { chats, folders } = platform;
  const folder = type === 'folder' && folders.get(textOf(id));
  const matches = folder
    ? [...familyOf(platform, folder)].map((folder_id) => ({ owner, folder_id, archived: false }))
    : [{ owner, id: textOf(id) }];
  const found = matches
    .flatMap((match) => chats.all(match, { latest: 'updated_at', count: MOST_CHATS }))
    .toSorted((one, other) => other.updated_at - one.updated_at)
    .slice(0, MOST_CHATS);
  const count = matches.reduce((sum, match) => sum + chats.count(match), 0) - found.length;
  const others = folder ? { folder: folder.name, count } : undefined;
  return found.map((chat) => {
    const text = talkOf(platform, chat);
    const excerpt = excerptOf(text, passagesIn(text), asked, PORTION / found.length);
    return { id: chat.id, type: 'chat', name: chat.title, ...excerpt, others };
  });
}

const MACHINERY = /<details type="(reasoning|tool_calls)"[\s\S]*?<\/details>\s*/g;

/** What was said in a chat, without what the models thought. */
const talkOf = (platform: Platform, { id }: Chat) =>
  turnsOf(platform, id)
    .map(({ asked, reply }) => {
      const [question, answer] = languageOf(asked) === 'zh' ? ['问：', '答：'] : ['Q: ', 'A: '];
      return `${question}${asked}\n\n${answer}${reply.replace(MACHINERY, '')}`;
    })
    .join('\n\n');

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
    type: 'file',
    name: platform.resources.get(id)?.filename ?? '',
    text: passages.map(({ text }) => text).join('\n\n'),
    passages,
    isCut: false,
  }));
}

/** Tells the page which files the answer draws on, also when none of those sent along can be read any more. */
export function* nameReadings(
  readings: Reading[],
  { body, say }: Pick<Question, 'body' | 'say'>,
): Iterable<AnswerPiece> {
  const isAskedFor = Array.isArray(body.files) && body.files.length > 0;
  if (!readings.length && !isAskedFor) return;
  yield {
    type: 'status',
    data: { action: 'sources_retrieved', count: readings.length, done: true },
  };
  const cut = readings.filter(({ isCut }) => isCut).map(({ name }) => `“${name}”`);
  if (cut.length) {
    const description = say(
      `内容很长，只读了有关的部分：${cut.join('、')}`,
      `Long, so only what fits the question was read: ${cut.join(', ')}`,
    );
    yield { type: 'status', data: { action: 'partly_read', description, done: true } };
  }
  for (const { folder, count } of leftOut(readings)) {
    const description = say(
      `“${folder}”里只读了最近的 ${MOST_CHATS} 段对话，还有 ${count} 段没有读`,
      `Of “${folder}” the latest ${MOST_CHATS} chats were read, ${count} more were not`,
    );
    yield { type: 'status', data: { action: 'partly_read', description, done: true } };
  }
  if (!readings.length) return;
  const sources = readings.map(({ id, type, name, passages }) => ({
    source: { id, name, type },
    document: passages.map(({ text }) => text),
    metadata: passages.map(({ page }) => ({
      source: id,
      ...(type === 'file' && { file_id: id }),
      name,
      ...(page !== null && { page }),
    })),
  }));
  yield { type: 'chat:completion', data: { sources } };
}

/** Providers can't open our addresses: pictures travel inside the message. */
export function pictureFor(
  { resources, contents }: Platform,
  { person }: Pick<Question, 'person'>,
  address: string,
) {
  const [, id = address] = /\/resources\/([^/]+)\/content/.exec(address) ?? [];
  const stored = resources.get(id);
  if (stored?.owner !== person.id) return address;
  const bytes = Buffer.from(contents.get(id) ?? []);
  return `data:${stored.meta.content_type};base64,${bytes.toString('base64')}`;
}

/** What is written in a picture that somebody has sent, or why nobody knows. */
export function textAt(
  platform: Platform,
  asker: Pick<Question, 'person'>,
  address: string,
  stop?: AbortSignal,
) {
  const [, data = ''] = pictureFor(platform, asker, address).split(';base64,');
  const bytes = Buffer.from(data, 'base64');
  return textInPicture(asker.person.id, bytes, stop).catch((why: NoText) => {
    stop?.throwIfAborted();
    return why;
  });
}

/** The same for all pictures of the newest message. */
export function textsInPictures(platform: Platform, question: Question, stop: AbortSignal) {
  const asked = question.messages.findLast(({ role }) => role === 'user');
  const read = (address: string) => textAt(platform, question, address, stop);
  return Promise.all((asked?.images ?? []).map(read));
}
