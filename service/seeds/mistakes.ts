/*
 * Loads the notebooks of mistakes with their source files and similar questions, and later the
 * chats filed under them. Owners in the data may be account ids or names and are resolved to ids
 * first, so people must be seeded before. The chats need the notebooks, whose folders are made
 * only when the first chat asks for one.
 */
import { newFolder } from '../answers/folders.ts';
import type { Json } from '../base/http.ts';
import { questionKey } from '../learning/mistakes.ts';
import type { Platform } from '../platform.ts';
import type { Mistake, Notebook, Review } from '../records.ts';
import { world } from './world.ts';

interface MistakesWorld {
  settings: { owner: string; auto_collect: boolean }[];
  /**
   * file_ids and folder_id are missing here because seeding sets them; files and items become
   * records of their own.
   */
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

interface ChatsWorld {
  chats: {
    id: string;
    owner: string;
    wrongbook_id: string;
    title: string;
    tags: string[];
    chat: Json;
    created_at: number;
    updated_at: number;
  }[];
}

/** What the students of the demo school got wrong this year, in every shape that sources have stored. */
export function seedMistakes(platform: Platform) {
  const { contents, mistakes, notebooks, people, resources, variants } = platform;
  const materials = world<Record<string, string>>('materials');
  const { settings, wrongbooks } = world<MistakesWorld>('mistakes');
  // Some pupils are known by their full name.
  const idOf = (person: string) => people.get(person)?.id ?? people.find({ name: person })?.id;
  // A setting for somebody who isn't found is passed over.
  for (const { owner, auto_collect } of settings) {
    const id = idOf(owner);
    if (id) people.change(id, { collects_mistakes: auto_collect });
  }
  // A younger brother has one, too.
  const others = world<Pick<MistakesWorld, 'wrongbooks'>>('family').wrongbooks;
  for (const { items, files = [], ...notebook } of [...wrongbooks, ...others]) {
    const owner = idOf(notebook.owner);
    // Without an owner the whole notebook is left out, with its files and mistakes.
    if (!owner) continue;
    for (const { id, filename, created_at } of files) {
      // The text is looked up by the file's id, so every file listed needs its entry in the
      // materials; Buffer.from throws without one.
      const text = materials[id];
      // The size below counts bytes, not characters: a Chinese character usually takes three in
      // UTF-8.
      const bytes = Buffer.from(text);
      contents.put(id, bytes);
      resources.put({
        id,
        owner,
        filename,
        meta: { name: filename, size: bytes.length, content_type: 'text/plain' },
        data: { status: 'completed', content: text },
        created_at,
        updated_at: created_at,
      });
    }
    const file_ids = files.map(({ id }) => id);
    // The folder stays null until seedArchivedChats files a chat here.
    notebooks.put({
      ...notebook,
      description_code: notebook.description_code ?? null,
      owner,
      folder_id: null,
      file_ids,
    });
    for (const { variants: similar = [], variants_generated = false, ...item } of items) {
      // Review state and feedback leave meta and become fields of the mistake, with null and an
      // empty list when absent. What remains of meta is stored as it is.
      const { review_state: review = null, teacher_feedback: feedback = [], ...meta } = item.meta;
      mistakes.put({
        ...item,
        owner,
        notebook_id: notebook.id,
        source_file_id: item.source_file_id ?? null,
        known_by: questionKey(item.data),
        schema: {},
        meta,
        review,
        feedback,
      });
      // Similar questions become records that point back to their mistake, numbered from 1:
      // "m1-variant-1", "m1-variant-2". One flag on the mistake decides whether all of them are
      // shown.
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

/** The chats that a student has filed, in the folder of their notebook. */
export function seedArchivedChats(platform: Platform) {
  const { chats, chatContents, notebooks } = platform;
  for (const { wrongbook_id, chat, ...fields } of world<ChatsWorld>('archived-chats').chats) {
    // The owner comes from the notebook, where it is already an account id, and not from the
    // chat's own field.
    const { name, owner, folder_id } = notebooks.get(wrongbook_id)!;
    // The first chat of a notebook makes the folder and notes it there. The notebook is read again
    // for each chat, so the next ones find that folder and no second one is made.
    const folder = folder_id ?? newFolder(platform, owner, name).id;
    if (!folder_id) notebooks.change(wrongbook_id, { folder_id: folder });
    // The conversation is kept apart from the chat's entry, under the same id.
    chatContents.put({ id: fields.id, chat });
    chats.put({
      id: fields.id,
      owner,
      title: fields.title,
      folder_id: folder,
      pinned: false,
      archived: false,
      share_id: null,
      tags: fields.tags,
      meta: {},
      version: 1,
      created_at: fields.created_at,
      updated_at: fields.updated_at,
    });
  }
}
