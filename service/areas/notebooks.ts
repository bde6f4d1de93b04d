/*
 * Serves the HTTP routes for notebooks of mistakes and for reviewing what they hold. Both route
 * groups are built from the one platform object and run `active` ahead of their handlers. A
 * notebook or mistake named in the address is looked up through `mine`, and answers are shaped by
 * `described`, `describedMistake` or `reviewOf` instead of sending the stored record as it is. The
 * review routes write their state onto the same mistakes that the notebook routes list, so both
 * groups work on shared data. Handlers that read a body await it first and look the record up
 * afterwards, which leaves no pause between lookup and change.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { newFolder, removeFolder } from '../answers/folders.ts';
import { noteIfRoom } from '../base/folder.ts';
import {
  active,
  bodyOf,
  incomplete,
  isRecord,
  type Json,
  now,
  recordOf,
  refuse,
  requireShort,
  requireShortRecord,
  textOf,
  type Visit,
} from '../base/http.ts';
import { openMarks } from '../learning/examAttempts.ts';
import {
  addMistake,
  describedMistake,
  newNotebook,
  notebooksOf,
  questionKey,
  reviewOf,
} from '../learning/mistakes.ts';
import { knowledgePointsOf } from '../learning/report.ts';
import { isDue, isRating, reviewed, reviewOrder } from '../learning/spacing.ts';
import { moreLike } from '../learning/variants.ts';
import { mine } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Mistake, Notebook } from '../records.ts';
import { zoneOf } from '../school/hours.ts';

const LONGEST_PAGE = 200;
/**
 * Compared exactly, case included. Renaming a notebook leaves the stored flag alone, so giving it
 * one of these names again brings the mark back in answers.
 */
const DEFAULT_NAMES = ['错题本', 'Wrongbook'];

/** Notebooks of mistakes: what went wrong, from wherever it came. */
export function notebooks(platform: Platform) {
  const { folders, mistakes, notebooks, people, resources, store } = platform;
  const named = (c: Context<Visit>) => mine(c, notebooks);
  const described = (notebook: Notebook) => ({
    ...notebook,
    // Once it has a name of its own, no page shows the default one.
    is_default: notebook.is_default && DEFAULT_NAMES.includes(notebook.name),
    item_count: mistakes.count({ notebook_id: notebook.id }),
  });
  // An account without a stored choice passes `undefined`, which the default turns into
  // collecting.
  const settingsOf = (collects = true) => ({ auto_collect: collects, master_enabled: true });

  return (
    new Hono<Visit>()
      .use(active)
      .get('/', (c) => {
        const query = textOf(c.req.query('query')).trim().toLowerCase();
        // An empty query is part of any text, so it lists them all. The line break keeps a word
        // from matching across the two fields: with name "ab" and description "cd", "bc" finds
        // nothing.
        const found = notebooksOf(platform, c.var.person).filter(({ name, description }) =>
          `${name}\n${description}`.toLowerCase().includes(query),
        );
        return c.json(found.map(described));
      })
      .post('/', async (c) => {
        const form = await bodyOf(c);
        const fields = {
          name: requireName(c, form),
          description: requireShort(c, 'text', form.description).trim(),
        };
        // Asked after the body has arrived and with no await before the notebook is made, so two
        // requests at once can't both find the list empty.
        const isFirst = !notebooksOf(platform, c.var.person).length;
        return c.json(
          described(
            newNotebook(platform, c.var.person, {
              ...fields,
              description_code: null,
              is_default: isFirst,
            }),
          ),
        );
      })
      .get('/settings', (c) => c.json(settingsOf(c.var.person.collects_mistakes)))
      .put('/settings', async (c) => {
        const { auto_collect } = await bodyOf(c);
        // Only a real boolean is stored; the text "true" or the number 1 gets the answer for an
        // incomplete request.
        if (typeof auto_collect !== 'boolean') return incomplete(c);
        people.change(c.var.person.id, { collects_mistakes: auto_collect });
        return c.json(settingsOf(auto_collect));
      })

      .put('/item/:id', async (c) => {
        const { schema, data, meta } = await bodyOf(c);
        const { id, ...mistake } = mine(c, mistakes);
        // A part that isn't a record is left out, so sending `meta` alone keeps the stored
        // `schema` and `data`. `known_by` is derived from the question and has to change together
        // with `data`, or the mistake would still be known by its old wording.
        const fields = {
          ...(isRecord(schema) && { schema: requireShortRecord(c, schema, mistake.schema) }),
          ...(isRecord(data) && {
            data: requireShortRecord(c, data, mistake.data),
            known_by: questionKey(data),
          }),
          ...(isRecord(meta) && { meta: requireShortRecord(c, ownMeta(meta), mistake.meta) }),
        };
        // Editing an item counts as a change to its notebook too. It comes after the fields are
        // checked, so a request refused there doesn't move the time.
        notebooks.change(mistake.notebook_id, { updated_at: now() });
        return c.json(describedMistake(c, mistakes.change(id, { ...fields, updated_at: now() })));
      })
      .delete('/item/:id', (c) => {
        const { id } = mine(c, mistakes);
        return c.json(mistakes.delete(id));
      })

      .get('/:id', (c) => {
        // Runs before the items are counted, so `item_count` reflects the store as `openMarks`
        // leaves it.
        noteIfRoom(() => openMarks(platform, c.var.person));
        return c.json(described(named(c)));
      })
      .put('/:id', async (c) => {
        const form = await bodyOf(c);
        const { id, name, description } = named(c);
        // A missing description keeps the stored one. Text that equals it after trimming counts as
        // unchanged, so " Algebra " sent over "Algebra" keeps `description_code`.
        const text =
          form.description === undefined
            ? description
            : requireShort(c, 'text', form.description, description).trim();
        return c.json(
          described(
            notebooks.change(id, {
              ...(form.name !== undefined && { name: requireName(c, form, name) }),
              description: text,
              // Words of its own take the place of those that every language has.
              ...(text !== description && { description_code: null }),
              updated_at: now(),
            }),
          ),
        );
      })
      .delete('/:id', (c) => {
        const { id, folder_id } = named(c);
        // The folder and the notebook go in one step, so neither is left behind without the other.
        // A notebook whose folder is already gone is simply deleted.
        store.together(() => {
          const folder = folder_id && folders.get(folder_id);
          if (folder) removeFolder(platform, folder);
          notebooks.delete(id);
        });
        return c.json(true);
      })
      .post('/:id/ensure-folder', (c) => {
        const notebook = named(c);
        // Makes repeated calls harmless: while the folder exists, it is kept. An id whose folder
        // has been deleted doesn't count, and a new folder takes its place.
        if (notebook.folder_id && folders.get(notebook.folder_id))
          return c.json(described(notebook));
        const folder = newFolder(platform, notebook.owner, notebook.name);
        return c.json(described(notebooks.change(notebook.id, { folder_id: folder.id })));
      })

      .get('/:id/items', (c) => {
        const notebook_id = named(c).id;
        const from = wholeNumber(c.req.query('skip'), 0);
        // Without a limit a page has 30 items; 500 is cut to 200, and text that is no number gives
        // 0.
        const count = Math.min(LONGEST_PAGE, wholeNumber(c.req.query('limit'), 30));
        const page = mistakes.all({ notebook_id }, { latest: 'created_at', from, count });
        // `total` counts the whole notebook and not the page, so a client can tell whether more
        // follows.
        return c.json({
          items: page.map((mistake) => describedMistake(c, mistake)),
          total: mistakes.count({ notebook_id }),
        });
      })
      // Whoever writes a mistake by hand means it, also when it is there already.
      .post('/:id/items', async (c) => {
        const { source_file_id, schema, data, meta } = await bodyOf(c);
        const notebook = named(c);
        if (!isRecord(data)) return incomplete(c);
        // Only `data` must be sent. `schema` and `meta` pass through `recordOf` first, and an
        // empty file id is stored as null.
        const mistake = addMistake(platform, notebook, {
          source_file_id: textOf(source_file_id) || null,
          schema: requireShortRecord(c, recordOf(schema)),
          data: requireShortRecord(c, data),
          meta: requireShortRecord(c, ownMeta(recordOf(meta))),
        });
        return c.json(describedMistake(c, mistake));
      })

      .get('/:id/files', (c) => {
        // The list holds ids only, and a file may have been deleted since; those come back
        // undefined and are filtered out below.
        const files = named(c).file_ids.map((id) => resources.get(id));
        // Setting `content` to undefined drops it from the JSON, so the list carries the rest of
        // each file's data without its text.
        return c.json(
          files
            .filter((file) => file !== undefined)
            .map(({ data, ...file }) => ({ ...file, data: { ...data, content: undefined } })),
        );
      })
      .delete('/:id/files/:file', (c) => {
        const { id, file_ids } = named(c);
        const file = c.req.param('file');
        // Takes the file off this notebook's list and doesn't delete the resource. An id that
        // isn't listed changes nothing there and is still answered with true.
        notebooks.change(id, { file_ids: file_ids.filter((known) => known !== file) });
        return c.json(true);
      })
  );
}

/** When each mistake comes up again, and more questions like it. */
export function reviews(platform: Platform) {
  const { mistakes, notebooks, reviewRecords, store, variants } = platform;
  const named = (c: Context<Visit>) => mine(c, notebooks);
  /** The mistake of this notebook that the address names. */
  const itemOf = (c: Context<Visit>) => {
    // Both parts of the address have to fit: owning the mistake isn't enough if it sits in another
    // notebook.
    const mistake = mine(c, mistakes, c.req.param('item') ?? '');
    return mistake.notebook_id === named(c).id ? mistake : mine(c, mistakes, '');
  };
  const change = (mistake: Mistake, review: Mistake['review']) =>
    reviewOf(mistakes.change(mistake.id, { review }));

  return new Hono<Visit>()
    .use(active)
    .get('/:id/review/queue', (c) => {
      const all = mistakes.all({ notebook_id: named(c).id }, { latest: 'created_at' });
      const open = reviewOrder(all);
      // Filtered from the ordered list, so due mistakes keep their review order.
      const due = open.filter((mistake) => isDue(mistake));
      const wanted = c.req.query('due_only') === 'true' ? due : open;
      // The limit cuts `items` alone. With 45 due and the usual limit of 20, 20 items go out and
      // `due_count` is still 45.
      return c.json({
        items: wanted
          .slice(0, wholeNumber(c.req.query('limit'), 20))
          .map((mistake) => ({ item: describedMistake(c, mistake), state: reviewOf(mistake) })),
        due_count: due.length,
      });
    })
    .post('/:id/review/plan', async (c) => {
      const { item_ids } = await bodyOf(c);
      const notebook = named(c);
      // Ids that are unknown or belong to another notebook are dropped silently. As the notebook
      // came through `mine`, this check also keeps out other people's mistakes.
      const wanted = (Array.isArray(item_ids) ? item_ids : [])
        .map((id) => mistakes.get(textOf(id)))
        .filter((mistake) => mistake?.notebook_id === notebook.id) as Mistake[];
      // Taken once, so that the whole plan falls due at the same moment.
      const at = now();
      const states = store.together(() =>
        wanted.map((mistake) => {
          const { review } = mistake;
          const status = review?.status === 'learning' ? 'learning' : 'new';
          // The order of the spreads matters: the stored review overrides the null, then `status`
          // and `due_at` override the stored review. A mistake never reviewed becomes new, with
          // `reviewed_at` null and due now.
          return change(mistake, { reviewed_at: null, ...review, status, due_at: at });
        }),
      );
      return c.json({ states, added_count: states.length });
    })
    .post('/:id/item/:item/review', async (c) => {
      const { result } = await bodyOf(c);
      const mistake = itemOf(c);
      // Checked before the loop, so an unknown rating leaves no review records behind.
      if (!isRating(result)) return incomplete(c);
      // One record per knowledge point: a mistake with three of them, rated "good", adds three
      // right answers. Ratings other than "good" and "easy" count as wrong.
      for (const knowledge_point of knowledgePointsOf(mistake.data)) {
        reviewRecords.put({
          id: randomUUID(),
          owner: mistake.owner,
          knowledge_point,
          is_right: result === 'good' || result === 'easy',
          created_at: now(),
        });
      }
      return c.json(change(mistake, reviewed(mistake.review, result, now(), zoneOf(c.var.person))));
    })

    .get('/:id/item/:item/variants', (c) => {
      const items = variants.all({ mistake_id: itemOf(c).id, is_shown: true });
      return c.json({ items, count: items.length });
    })
    .post('/:id/item/:item/variants', async (c) => {
      const { model_id, count } = await bodyOf(c);
      // Held between 1 and 10: 25 gives 10, -2 gives 1, and 2.6 gives 3. Zero, or anything that is
      // no number, gives 3.
      const wanted = Math.min(10, Math.max(1, Math.round(Number(count)) || 3));
      const made = await moreLike(platform, c, itemOf(c), textOf(model_id), wanted);
      // It may have been deleted while a model was writing.
      const mistake = itemOf(c);
      const created_at = now();
      // The former set is hidden, not deleted, in the same step that stores the new one. As this
      // comes after the model has answered, a failed call leaves the former set showing.
      const items = store.together(() => {
        for (const { id } of variants.all({ mistake_id: mistake.id, is_shown: true }))
          variants.change(id, { is_shown: false });
        return made.map((data) =>
          variants.put({
            id: randomUUID(),
            owner: mistake.owner,
            mistake_id: mistake.id,
            data,
            is_shown: true,
            created_at,
          }),
        );
      });
      return c.json({ items, count: items.length });
    });
}

/** Reviews and notes are the service's own to write. */
const ownMeta = ({ review_state: _review, teacher_feedback: _notes, ...meta }: Json) => meta;

/**
 * The fallback stands in only for a missing value. "2.7" gives 2, while "-5" and "abc" give 0 and
 * not the fallback.
 */
const wholeNumber = (text: string | undefined, otherwise: number) =>
  Math.max(0, Math.floor(Number(text ?? otherwise)) || 0);

/**
 * The name is trimmed before it is tested, so one made of spaces is refused like an empty one.
 */
function requireName(c: Context, { name }: Json, known?: string) {
  return (
    requireShort(c, 'name', name, known).trim() ||
    refuse(c, 400, '请输入错题本名称。', 'Please name the wrongbook.')
  );
}
