import type { Json } from '../base/http.ts';
import { questionKey } from '../learning/mistakes.ts';
import type { Platform } from '../platform.ts';
import type { Mistake, Notebook, Review } from '../records.ts';
import { world } from './world.ts';

interface MistakesWorld {
  settings: { owner: string; auto_collect: boolean }[];
  wrongbooks: (Omit<Notebook, 'file_ids' | 'folder_id'> & {
    files?: { id: string; filename: string; created_at: number }[];
    items: (Pick<Mistake, 'id' | 'data' | 'created_at' | 'updated_at'> & {
      source_file_id?: string;
      meta: Json & { review_state?: Review; teacher_feedback?: Json[] };
      variants?: Json[];
      variants_generated?: boolean;
    })[];
  })[];
}

/** What the students of the demo school got wrong this year, in every shape that sources have stored. */
export function seedMistakes({ mistakes, notebooks, people, resources, variants }: Platform) {
  const { settings, wrongbooks } = world<MistakesWorld>('mistakes');
  // Some pupils are known by their full name.
  const idOf = (person: string) => people.get(person)?.id ?? people.find({ name: person })?.id;
  for (const { owner, auto_collect } of settings) {
    const id = idOf(owner);
    if (id) people.change(id, { collects_mistakes: auto_collect });
  }
  for (const { items, files = [], ...notebook } of wrongbooks) {
    const owner = idOf(notebook.owner);
    if (!owner) continue;
    for (const { id, filename, created_at } of files) {
      resources.put({
        id,
        owner,
        filename,
        meta: { name: filename, size: 0, content_type: 'application/pdf' },
        data: { status: 'completed', content: '' },
        created_at,
        updated_at: created_at,
      });
    }
    const file_ids = files.map(({ id }) => id);
    notebooks.put({
      ...notebook,
      description_code: notebook.description_code ?? null,
      owner,
      folder_id: null,
      file_ids,
    });
    for (const { variants: similar = [], variants_generated = false, ...item } of items) {
      const { review_state: review = null, teacher_feedback: feedback = [], ...meta } = item.meta;
      mistakes.put({
        ...item,
        owner,
        notebook_id: notebook.id,
        source_file_id: item.source_file_id ?? null,
        question_key: questionKey(item.data),
        schema: {},
        meta,
        review,
        feedback,
      });
      for (const [index, data] of similar.entries()) {
        variants.put({
          id: `${item.id}-variant-${index + 1}`,
          owner,
          mistake_id: item.id,
          data,
          is_shown: variants_generated,
          created_at: item.created_at,
        });
      }
    }
  }
}
