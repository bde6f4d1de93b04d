/*
 * Serves chats: lists, search, export, import, sharing, and the changes to a single chat. Requests
 * pass through one of three lookups: `named` for changes by the owner, `reviewed` where an
 * administrator may also step in, and `sharedTo` for shared copies. Lists go out as short rows or
 * as full conversations, depending on the route. Except for the shared view, which is registered
 * first, the routes stand behind `active`.
 */
import { type Context, Hono } from 'hono';
import { stream } from 'hono/streaming';
import { ownThoughts } from '../answers/afterthoughts.ts';
import {
  conversationOf,
  createChat,
  holdsMessages,
  removeChats,
  rowOf,
  saveChat,
  shareChat,
  tagOf,
  takeOverChat,
} from '../answers/chats.ts';
import { searchChats } from '../answers/chatSearch.ts';
import { familyOf } from '../answers/folders.ts';
import {
  active,
  administrator,
  bodyOf,
  isRecord,
  type Json,
  MAX_IMPORT_MB,
  notFound,
  now,
  pageOf,
  partOf,
  refuse,
  textOf,
  type Visit,
} from '../base/http.ts';
import { jsonInParts } from '../base/parts.ts';
import type { Selection } from '../base/store.ts';
import { mayReview, mine, permitted } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Chat } from '../records.ts';

const PAGE_SIZE = 60;

/** Chats: their lists, each single one, and what happens to it. */
export function conversations(platform: Platform) {
  const { chats, chatContents, folders, sharedChats } = platform;
  // Newest changes come first unless `part` says otherwise, and `part` can also narrow the result
  // to one page.
  const own = (c: Context<Visit>, match: Partial<Chat> = {}, part: Selection<Chat> = {}) =>
    chats.all({ owner: c.var.person.id, ...match }, { latest: 'updated_at', ...part });
  const full = (list: Chat[]) => list.map((chat) => conversationOf(platform, chat));
  // This cuts a page out of a list that is already filtered and sorted in memory; `ownPage` has
  // the store select the page instead.
  const page = (c: Context, list: Chat[]) =>
    c.json(pageOf(list, c.req.query('page'), PAGE_SIZE).map(rowOf));
  const ownPage = (c: Context<Visit>, match: Partial<Chat>) =>
    c.json(own(c, match, partOf(c.req.query('page'), PAGE_SIZE)).map(rowOf));

  const archiveAll = (c: Context<Visit>, archived: boolean) =>
    platform.store.together(() => {
      // Only chats in the opposite state are picked, so those already where they should be are not
      // written again.
      for (const { id } of own(c, { archived: !archived })) chats.change(id, { archived });
      return true;
    });

  const named = (c: Context<Visit>) => mine(c, chats);
  // A folder that is unknown or someone else's becomes null, so a new or imported chat lands
  // outside folders instead of being refused.
  const folderOf = (c: Context<Visit>, id: unknown) =>
    folders.get(textOf(id))?.owner === c.var.person.id ? textOf(id) : null;

  // Reading and deleting a single chat go through this check on its owner; pinning, moving,
  // tagging and saving use `named`.
  const reviewed = (c: Context<Visit>) =>
    permitted(c, chats, (person, { owner }) => mayReview(platform, person, owner));

  /**
   * Administrators review a chat under the address of its id, as if it were shared. How its owner wants to be
   * answered is for nobody else.
   */
  const sharedTo = (c: Context<Visit>) => {
    // The id is tried as that of a share first, and only then as that of a chat under review.
    const shared = sharedChats.get(c.req.param('id')!) ?? underReview(c);
    const { system: _own, ...chat } = shared.chat;
    return { ...shared, chat };
  };
  const underReview = (c: Context<Visit>) => {
    // The person may be absent here, because the shared view runs ahead of `active`. Anyone but an
    // administrator gets the same answer as for an id that doesn't exist.
    if (c.var.person?.role !== 'admin') return notFound(c);
    const chat = reviewed(c);
    return { ...chat, chat: conversationOf(platform, chat).chat as Json };
  };

  return new Hono<Visit>()
    .get('/share/:id', (c) => {
      const { id, owner, title, chat, updated_at } = sharedTo(c);
      // The share's own id is given as `share_id`, and the owner appears under `user_id`.
      return c.json({ id, title, chat, updated_at, share_id: id, user_id: owner });
    })
    .use(active)

    .get('/', (c) => {
      // Any non-empty value switches a flag on. Without flags the list holds only chats that are
      // neither pinned, archived nor in a folder.
      const { include_pinned, include_folders } = c.req.query();
      return ownPage(c, {
        archived: false,
        ...(!include_pinned && { pinned: false }),
        ...(!include_folders && { folder_id: null }),
      });
    })
    .get('/pinned', (c) => ownPage(c, { archived: false, pinned: true }))
    .get('/archived', (c) => {
      const { query = '', order_by, direction } = c.req.query();
      // The whole archive is read because the title filter and the sorting must come before the
      // page is cut. An empty query matches every title.
      const found = own(c, { archived: true }).filter(({ title }) =>
        title.toLowerCase().includes(query.toLowerCase()),
      );
      return page(c, sortChats(found, order_by, direction));
    })
    .get('/search', (c) =>
      c.json(
        searchChats(
          platform,
          c.var.person.id,
          c.req.query('text') ?? '',
          partOf(c.req.query('page'), PAGE_SIZE),
        ).map(rowOf),
      ),
    )
    .get('/folder/:id', (c) => {
      // What lies in folders of the folder belongs to it.
      const inside = [...familyOf(platform, mine(c, folders))];
      // The result runs folder by folder, newest first within each, not newest first overall. The
      // `/list` route below covers just the one folder and is paged.
      return c.json(full(inside.flatMap((folder_id) => own(c, { folder_id, archived: false }))));
    })
    .get('/folder/:id/list', (c) => ownPage(c, { folder_id: c.req.param('id'), archived: false }))

    .get('/all', (c) => c.json(full(own(c))))
    .get('/all/archived', (c) => c.json(full(own(c, { archived: true }))))
    .get('/all/tags', (c) => {
      const names = own(c).flatMap(({ tags }) => tags);
      // Names are made unique before sorting, so a tag used on many chats is listed once.
      return c.json([...new Set(names)].toSorted((a, b) => a.localeCompare(b, 'zh-CN')).map(tagOf));
    })
    .get('/all/db', administrator, (c) => {
      c.header('Content-Type', 'application/json');
      // The export is written part by part instead of being built up as one text. Waiting for each
      // write keeps pace with the reader, and the loop ends once the reader has gone.
      return stream(c, async (out) => {
        for await (const part of jsonInParts(chats.all(), (chat) => conversationOf(platform, chat)))
          if (out.aborted) break;
          else await out.write(part);
      });
    })
    .get('/list/user/:id', administrator, (c) => {
      const { query = '', order_by, direction } = c.req.query();
      const owner = c.req.param('id');
      // Being an administrator is not enough here: the right to review this particular owner is
      // checked as well.
      if (!mayReview(platform, c.var.person, owner)) notFound(c);
      const found = chats
        .all({ owner })
        .filter(({ title }) => title.toLowerCase().includes(query.toLowerCase()));
      return page(c, sortChats(found, order_by, direction));
    })

    .post('/new', async (c) => {
      const { chat, folder_id, key } = await bodyOf(c);
      // The answer to the first try may have been lost on its way.
      const known = textOf(key) && chats.find({ owner: c.var.person.id, key: textOf(key) });
      // A repeated key returns the chat that the first request made. An empty key skips the
      // lookup, so requests without one make a new chat each time.
      if (known) return c.json(conversationOf(platform, known));
      const content = isRecord(chat) ? chat : {};
      const named = { ...content, title: firstTitleOf(content) };
      const created = createChat(platform, c.var.person.id, named, {
        folder_id: folderOf(c, folder_id),
        ...(textOf(key) && { key: textOf(key) }),
      });
      platform.answers.adopt(created);
      return c.json(conversationOf(platform, created));
    })
    .post('/import', async (c) => {
      const { chats: records } = await bodyOf(c, MAX_IMPORT_MB);
      // Entries that aren't records are dropped silently, and anything but a list imports nothing.
      const list = Array.isArray(records) ? records.filter(isRecord) : [];
      // The chats are created in one `together` call. A time that is missing, zero or not a number
      // falls back to now, and a `chat` that isn't a record becomes an empty one.
      const imported = platform.store.together(() =>
        list.map(({ chat, meta, pinned, folder_id, created_at, updated_at }) =>
          createChat(platform, c.var.person.id, isRecord(chat) ? chat : {}, {
            meta: isRecord(meta) ? meta : {},
            pinned: pinned === true,
            folder_id: folderOf(c, folder_id),
            created_at: Number(created_at) || now(),
            updated_at: Number(updated_at) || now(),
          }),
        ),
      );
      return c.json(full(imported));
    })
    .delete('/', (c) => {
      removeChats(platform, own(c));
      return c.json(true);
    })
    .post('/archive/all', (c) => c.json(archiveAll(c, true)))
    .post('/unarchive/all', (c) => c.json(archiveAll(c, false)))

    .post('/:id/clone/shared', (c) => {
      // Copying from `sharedTo` means that the copy comes without the owner's `system` field.
      return c.json(conversationOf(platform, takeOverChat(platform, c.var.person.id, sharedTo(c))));
    })

    .get('/:id', (c) => c.json(conversationOf(platform, reviewed(c))))
    .post('/:id', async (c) => {
      const { chat, version } = await bodyOf(c);
      const stored = named(c);
      const fields = isRecord(chat) ? chat : {};
      // Who knows an older conversation reads the newer one first. Without a version it is told to replace it.
      const isBehind = typeof version === 'number' && version !== (stored.version ?? 0);
      // With version 7 stored, a save that carries messages and names version 5 is refused with
      // 409, while one without messages still goes through. A chat without a version counts as 0.
      if (isBehind && holdsMessages(fields)) {
        refuse(c, 409, '对话已在别处更新。', 'The chat has changed elsewhere.');
      }
      return c.json(conversationOf(platform, saveChat(platform, stored, fields)));
    })
    .delete('/:id', (c) => {
      removeChats(platform, [reviewed(c)]);
      return c.json(true);
    })

    .get('/:id/pinned', (c) => c.json(named(c).pinned))
    .post('/:id/pin', async (c) => {
      // It switches over, as archiving does, unless it is told what for: sent twice, that stays.
      const { pinned = !named(c).pinned } = await bodyOf(c);
      return c.json(rowOf(chats.change(named(c).id, { pinned: pinned === true })));
    })
    .post('/:id/archive', async (c) => {
      // The default applies only when the field is left out: an empty body flips the state, `true`
      // sets it, and any other value, null included, clears it.
      const { archived = !named(c).archived } = await bodyOf(c);
      return c.json(rowOf(chats.change(named(c).id, { archived: archived === true })));
    })
    .post('/:id/folder', async (c) => {
      const { id } = named(c);
      const { folder_id } = await bodyOf(c);
      // Into a folder that is gone it doesn't go, nor out of the one that it is in.
      const folder = folder_id ? mine(c, folders, textOf(folder_id)) : null;
      // An empty `folder_id` takes the chat out of its folder.
      return c.json(rowOf(chats.change(id, { folder_id: folder?.id ?? null })));
    })
    .post('/:id/clone', async (c) => {
      const original = named(c);
      const title = textOf((await bodyOf(c)).title) || copyTitle(original.title);
      // Where no content is stored this is undefined, and the spread below then leaves a copy with
      // just its title. Folder and tags are handed on; the pinned and archived states are not.
      const content = chatContents.get(original.id)?.chat;
      const copy = createChat(
        platform,
        c.var.person.id,
        { ...content, title },
        {
          folder_id: original.folder_id,
          tags: original.tags,
        },
      );
      return c.json(conversationOf(platform, copy));
    })

    .post('/:id/share', (c) => {
      const chat = named(c);
      return c.json({ id: shareChat(platform, chat), chat_id: chat.id });
    })
    .delete('/:id/share', (c) => {
      const { share_id } = named(c);
      // A chat that was never shared answers false without touching the shares.
      return c.json(!!share_id && sharedChats.delete(share_id));
    })

    .get('/:id/tags', (c) => c.json(named(c).tags.map(tagOf)))
    .post('/:id/tags', async (c) => {
      const name = textOf((await bodyOf(c)).name).trim();
      const { id, tags } = named(c);
      if (!name) refuse(c, 400, '请输入标签名称。', 'Please enter a tag name.');
      // Tags are compared by the id that `tagOf` gives, so two spellings with one id count as the
      // same tag. The newly sent spelling replaces the old one and moves to the end.
      const others = tags.filter((tag) => tagOf(tag).id !== tagOf(name).id);
      return c.json(chats.change(id, { tags: [...others, name] }).tags.map(tagOf));
    })
    .delete('/:id/tags', async (c) => {
      const removed = tagOf(textOf((await bodyOf(c)).name)).id;
      const { id, tags } = named(c);
      const kept = tags.filter((tag) => tagOf(tag).id !== removed);
      return c.json(chats.change(id, { tags: kept }).tags.map(tagOf));
    });
}

function sortChats(list: Chat[], column = 'updated_at', direction = 'desc') {
  // Anything other than `asc` sorts downwards.
  const sign = direction === 'asc' ? 1 : -1;
  if (column === 'title') {
    return list.toSorted((one, other) => sign * one.title.localeCompare(other.title, 'zh-CN'));
  }
  // An unknown column falls back to the time of the last change, so a query value is never used as
  // a field name directly.
  const field = column === 'created_at' ? column : 'updated_at';
  return list.toSorted((one, other) => sign * (one[field] - other[field]));
}

/** Until an answer names a chat, and where none ever does, its first question does. */
function firstTitleOf({ title, messages }: Json): string {
  const [question] = Array.isArray(messages) ? messages : [];
  const content = isRecord(question) ? textOf(question.content) : '';
  // An empty title and the two default ones count as unnamed. With 'New Chat' and a first message
  // that has text, the title is drawn from that message; without text, 'New Chat' stays.
  const isNamed = !['', '新对话', 'New Chat'].includes(textOf(title));
  return isNamed || !content
    ? textOf(title)
    : ownThoughts([{ role: 'user', content, images: [] }]).title;
}

/**
 * One Han character is enough for the Chinese ending: 'Trip' becomes 'Trip (copy)', while 'Trip
 * 北京' gets '（副本）'.
 */
const copyTitle = (title: string) =>
  /\p{Script=Han}/u.test(title) ? `${title}（副本）` : `${title} (copy)`;
