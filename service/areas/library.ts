/*
 * Serves knowledge bases: listing and searching them, creating and changing them, and adding,
 * removing or exporting their files. A base holds only the ids of its files; the records live in
 * resources and the bytes in contents. Routes for one base fetch it through a reading or a writing
 * check, and changes end in one helper that stamps the time and describes the result for the
 * asking person. Lists are filtered first and cut into pages last, so totals count everything that
 * matched.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { emptyBase, removeBase } from '../answers/knowledgeBases.ts';
import { archiveOf } from '../base/archive.ts';
import {
  active,
  administrator,
  bodyOf,
  now,
  pageOf,
  refuse,
  requireShort,
  textOf,
  type Visit,
} from '../base/http.ts';
import { forgetPassages, readPassages, rereadAll } from '../base/passages.ts';
import { mayUse, mine, permitted, ruleFrom } from '../people/access.ts';
import { maskedContact } from '../people/accounts.ts';
import type { Platform } from '../platform.ts';
import { FILE_FACTS, type FileFacts, type KnowledgeBase, type Person } from '../records.ts';

const PAGE = 30;

/** Knowledge bases: uploaded files that belong together, and who may read them. */
export function library(platform: Platform) {
  const { contents, knowledgeBases, people, resources, store } = platform;
  const readable = (c: Context<Visit>) => permitted(c, knowledgeBases, mayUse);
  // The update, file, reset and delete routes take their base from here, so reading rights alone
  // change nothing.
  const writable = (c: Context<Visit>) =>
    permitted(c, knowledgeBases, (person, base) => mayUse(person, base, 'write'));

  /** Files that were deleted since are left out. */
  const filesOf = ({ file_ids }: KnowledgeBase) => resources.brief(file_ids, FILE_FACTS);
  // Null once the owner is gone, which happens because a base open to everybody outlives its
  // author. The contact is masked, since other readers see it.
  const nameOf = (id: string) => {
    const owner = people.get(id);
    return owner ? { name: owner.name, email: maskedContact(owner) } : null;
  };
  // The owner's id and the plain list of files are taken out of the spread and come back as user
  // and data. The write_access field depends on who asks, so a description made for one person
  // must not be sent to another.
  const described = (base: KnowledgeBase, person: Person) => {
    const { file_ids, owner, ...fields } = base;
    return {
      ...fields,
      data: { file_ids },
      meta: { file_count: file_ids.length },
      write_access: mayUse(person, base, 'write'),
      user: nameOf(owner),
    };
  };
  // The time is written after the given fields, so a caller cannot set another one by accident.
  const change = (c: Context<Visit>, { id }: KnowledgeBase, fields: Partial<KnowledgeBase>) =>
    c.json(described(knowledgeBases.change(id, { ...fields, updated_at: now() }), c.var.person));

  /** The latest first, as far as the person may read them and asks for them. */
  function basesFor(c: Context<Visit>) {
    const { person } = c.var;
    const { query = '', view_option } = c.req.query();
    return knowledgeBases.all({}, { latest: 'updated_at' }).filter((base) => {
      const isOwn = base.owner === person.id;
      if (view_option === 'created' && !isOwn) return false;
      // An administrator may open everything, which nobody has shared for that.
      const asGuest = { ...person, role: 'user' as const };
      // A private base of a teacher shows up in an administrator's unfiltered list, but not under
      // "shared", because an ordinary user with the same id could not read it. Other values of
      // view_option leave both own and foreign bases in.
      if (view_option === 'shared' && (isOwn || !mayUse(asGuest, base))) return false;
      // The line break keeps a search word from matching across the end of the name and the start
      // of the description.
      return mayUse(person, base) && holds(`${base.name}\n${base.description}`, query);
    });
  }

  /** One page of files, without their texts: each is asked for when somebody opens it. */
  function pageOfFiles<File extends FileFacts>(c: Context<Visit>, files: File[]) {
    const { query = '', view_option, order_by = '', direction, page } = c.req.query();
    const isWanted = ({ owner, filename }: File) =>
      (view_option !== 'created' || owner === c.var.person.id) &&
      (view_option !== 'shared' || owner !== c.var.person.id) &&
      holds(filename, query);
    // The filter makes a new array, so sorting and reversing in place leave the caller's list as
    // it was.
    const wanted = files.filter(isWanted);
    const compare = ORDERS[order_by];
    if (compare) wanted.sort(compare);
    // Sorting is ascending, and the list is then turned round unless "asc" was asked for: times 1,
    // 3, 2 become 1, 2, 3 and then 3, 2, 1. Without a known order the given list is simply
    // reversed.
    if (!compare || direction !== 'asc') wanted.reverse();
    const items = pageOf(wanted, page, PAGE).map((facts) => {
      // Full records are loaded only for the files of this page. The facts are spread last, so
      // what a caller added to them, such as the collection in the file search, reaches the page.
      const { data, ...file } = resources.get(facts.id)!;
      return {
        ...file,
        ...facts,
        name: file.filename,
        data: { ...data, content: undefined },
        user: nameOf(file.owner),
      };
    });
    return { items, total: wanted.length };
  }

  return (
    new Hono<Visit>()
      .use(active)
      .get('/', (c) => {
        const page = pageOf(basesFor(c), c.req.query('page'), PAGE);
        return c.json(page.map((base) => described(base, c.var.person)));
      })
      .get('/search', (c) => {
        const bases = basesFor(c);
        const items = pageOf(bases, c.req.query('page'), PAGE);
        return c.json({
          items: items.map((base) => described(base, c.var.person)),
          total: bases.length,
        });
      })
      .get('/search/files', (c) => {
        const bases = knowledgeBases.all().filter((base) => mayUse(c.var.person, base));
        // A file in two readable bases is listed twice, each time with the base it was found in.
        const files = bases.flatMap((base) =>
          filesOf(base).map((file) => ({ ...file, collection: { id: base.id, name: base.name } })),
        );
        return c.json(pageOfFiles(c, files));
      })
      .post('/reindex', administrator, async (c) => {
        await rereadAll(platform);
        return c.json(true);
      })
      .post('/create', async (c) => {
        const { name, description, access_control } = await bodyOf(c);
        const created_at = now();
        const base = knowledgeBases.put({
          id: randomUUID(),
          owner: c.var.person.id,
          name: requireName(c, name),
          description: requireShort(c, 'text', description).trim(),
          file_ids: [],
          access_control: ruleFrom(c, platform, 'knowledge', access_control),
          is_read: true,
          created_at,
          updated_at: created_at,
        });
        return c.json(described(base, c.var.person));
      })

      .get('/:id', (c) => {
        const base = readable(c);
        return c.json({
          ...described(base, c.var.person),
          files: filesOf(base).map((file) => ({ ...file, meta: { name: file.filename } })),
        });
      })
      .get('/:id/files', (c) => c.json(pageOfFiles(c, filesOf(readable(c)))))
      .get('/:id/export', (c) => {
        const files = filesOf(readable(c)).map(({ id, filename }) => ({
          name: filename,
          // Where the bytes are gone, the archive gets an empty file under that name instead of
          // the export failing.
          read: () => contents.get(id) ?? new Uint8Array(),
        }));
        return c.body(archiveOf(files), 200, { 'Content-Type': 'application/zip' });
      })
      // Which files there are only the three ways below decide: a page may know an older list.
      .post('/:id/update', async (c) => {
        // A name or description that was not sent is left out of the change. Writing undefined for
        // it would overwrite the stored text.
        const { name, description, access_control } = await bodyOf(c);
        const base = writable(c);
        return change(c, base, {
          ...(name !== undefined && { name: requireName(c, name, base.name) }),
          ...(description !== undefined && {
            description: requireShort(c, 'text', description, base.description).trim(),
          }),
          access_control: ruleFrom(c, platform, 'knowledge', access_control, base.access_control),
        });
      })
      .post('/:id/file/add', async (c) => {
        const { file_id } = await bodyOf(c);
        // Looked up after the body has arrived. Nothing is awaited from here to the change, so the
        // list of files that gets extended is the current one and no parallel request is
        // overwritten.
        const base = writable(c);
        const file = mine(c, resources, textOf(file_id));
        readPassages(platform, base.id, file);
        // The set keeps a repeated request harmless: adding b to a, b gives a, b again.
        return change(c, base, { file_ids: [...new Set([...base.file_ids, file.id])] });
      })
      // The file stays its owner's, and in the chats that hold it.
      .post('/:id/file/remove', async (c) => {
        const { file_id } = await bodyOf(c);
        const base = writable(c);
        // Forgotten for this base and this file together, because the same file may belong to
        // other bases, too.
        forgetPassages(platform, base.id, textOf(file_id));
        return change(c, base, { file_ids: base.file_ids.filter((id) => id !== file_id) });
      })
      .post('/:id/reset', (c) => {
        const base = writable(c);
        // Emptying the base and clearing its list succeed or fail as one, so the list never names
        // files whose passages are already gone.
        return store.together(() => {
          emptyBase(platform, base);
          return change(c, base, { file_ids: [] });
        });
      })
      .delete('/:id/delete', (c) => {
        removeBase(platform, writable(c));
        return c.json(true);
      })
  );
}

/**
 * Each word must occur somewhere, in whatever order and case, also inside a longer word: "frac 7"
 * finds "Grade 7 Fractions". An empty query splits into one empty word, which every text contains.
 */
const holds = (text: string, words: string) => {
  const lower = text.toLowerCase();
  return words
    .toLowerCase()
    .split(/\s+/)
    .every((word) => lower.includes(word));
};

/**
 * Digits compare as numbers, so "Unit 2" comes before "Unit 10".
 */
const { compare: compareNames } = new Intl.Collator('zh-CN', { numeric: true });
const ORDERS: Record<string, (one: FileFacts, other: FileFacts) => number> = {
  name: (one, other) => compareNames(one.filename, other.filename),
  created_at: (one, other) => one.created_at - other.created_at,
  updated_at: (one, other) => one.updated_at - other.updated_at,
};

/**
 * Trimmed after the length check, so a name made of blanks becomes empty and is refused like a
 * missing one.
 */
function requireName(c: Context, name: unknown, known?: string) {
  const title = requireShort(c, 'name', name, known).trim();
  return title || refuse(c, 400, '请输入知识库名称。', 'Please enter a name.');
}
