import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import {
  active,
  bodyOf,
  isRecord,
  type Json,
  notFound,
  now,
  pageOf,
  textOf,
  type Visit,
} from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Chat } from '../records.ts';

const PAGE_SIZE = 60;

export function conversations(platform: Platform) {
  const { chats, chatContents } = platform;
  const listOf = (c: Context<Visit>, match: Partial<Chat> = {}) =>
    chats
      .all({ owner: c.var.person.id, archived: false, ...match })
      .toSorted((one, other) => other.updated_at - one.updated_at);

  return new Hono<Visit>()
    .use(active)

    .get('/', (c) => {
      const { page, include_pinned, include_folders } = c.req.query();
      const list = listOf(c).filter(
        (chat) => (include_pinned || !chat.pinned) && (include_folders || !chat.folder_id),
      );
      return c.json(pageOf(list, page, PAGE_SIZE).map(rowOf));
    })
    .get('/pinned', (c) => c.json(listOf(c, { pinned: true }).map(rowOf)))

    .post('/new', async (c) => {
      const { chat, folder_id } = await bodyOf(c);
      const record = createChat(platform, c.var.person.id, isRecord(chat) ? chat : {}, {
        folder_id: textOf(folder_id) || null,
      });
      return c.json(conversationOf(platform, record));
    })

    .get('/:id', (c) => c.json(conversationOf(platform, ownChat(c, platform))))
    .post('/:id', async (c) => {
      const { id } = ownChat(c, platform);
      const { chat } = await bodyOf(c);
      return c.json(saveChat(platform, id, isRecord(chat) ? chat : {}));
    })
    .delete('/:id', (c) => {
      const { id } = ownChat(c, platform);
      chats.delete(id);
      chatContents.delete(id);
      return c.json(true);
    });
}

/** The chat that the address names; to everybody but its owner it does not exist. */
export function ownChat(c: Context, platform: Platform): Chat {
  const chat = platform.chats.get(c.req.param('id') ?? '');
  return chat?.owner === c.var.person.id ? chat! : notFound(c);
}

export const rowOf = ({
  id,
  title,
  created_at,
  updated_at,
  folder_id,
  pinned,
  archived,
}: Chat) => ({
  id,
  title,
  created_at,
  updated_at,
  folder_id,
  pinned,
  archived,
});

/** A chat with its messages, as pages open it. */
export function conversationOf(platform: Platform, { owner, tags, ...chat }: Chat) {
  const content = platform.chatContents.get(chat.id)?.chat ?? {};
  return {
    ...chat,
    user_id: owner,
    meta: { ...chat.meta, tags },
    chat: { ...content, title: chat.title },
  };
}

export function createChat(
  platform: Platform,
  owner: string,
  chat: Json,
  fields: Partial<Chat> = {},
) {
  const created_at = now();
  const id = randomUUID();
  platform.chatContents.put({ id, chat: { ...chat, id } });
  return platform.chats.put({
    id,
    owner,
    title: textOf(chat.title) || 'New Chat',
    folder_id: null,
    pinned: false,
    archived: false,
    share_id: null,
    tags: [],
    meta: {},
    created_at,
    updated_at: created_at,
    ...fields,
  });
}

/** Takes over the fields sent and keeps the others. */
export function saveChat(platform: Platform, id: string, fields: Json) {
  const content = platform.chatContents.get(id)?.chat ?? {};
  platform.chatContents.put({ id, chat: { ...content, ...fields } });
  const chat = platform.chats.change(id, {
    updated_at: now(),
    ...(textOf(fields.title) && { title: textOf(fields.title) }),
  });
  return conversationOf(platform, chat);
}
