import { setImmediate as nextTurn } from 'node:timers/promises';
import type { Platform } from '../platform.ts';
import type { KnowledgeBase, Passage, Resource } from '../records.ts';

/** Long enough to hold a thought, short enough that a few of them fit into a question. */
const LENGTH = 600;

/** Parts a page from the next in the text of a document. */
export const PAGE_BREAK = '\n\f';
const HAS_PAGES = /\.(pdf|pp[st][xm]|potx)$/i;

export type Part = Pick<Passage, 'page' | 'text'>;

/** Cuts a text between its paragraphs, and within one only where it is too long. */
export function passagesIn(text: string, hasPages = false): Part[] {
  const pages = hasPages ? text.split('\f') : [text];
  return pages.flatMap((page, number) =>
    cut(page).map((passage) => ({ page: hasPages ? number : null, text: passage })),
  );
}

export const passagesOf = ({ data, filename }: Resource) =>
  passagesIn(data.content ?? '', HAS_PAGES.test(filename));

/** As much as fits of what is too long, up to the end of a line or sentence where there is one. */
const SENTENCES = /^[^]{300,600}(?<=[\n。！？]|[.!?] )/;

function cut(text: string) {
  const passages: string[] = [];
  let passage = '';
  for (const paragraph of text.split(/\n\s*\n/)) {
    if (passage && passage.length + paragraph.length > LENGTH) {
      passages.push(passage);
      passage = '';
    }
    passage += (passage && '\n\n') + paragraph.trim();
    while (passage.length > 2 * LENGTH) {
      const [part] = SENTENCES.exec(passage) ?? [passage.slice(0, LENGTH)];
      passages.push(part);
      passage = passage.slice(part.length);
    }
  }
  return [...passages, passage].filter((part) => part.trim());
}

/** Takes the passages of one file, or of all, out of a knowledge base. */
export function forgetPassages({ passages }: Platform, base_id: string, file_id?: string) {
  passages.deleteAll(file_id === undefined ? { base_id } : { base_id, file_id });
}

/** What a knowledge base finds of a file is what stands in it now. */
export function readPassages(platform: Platform, base_id: string, file: Resource) {
  const { passages, store } = platform;
  store.together(() => {
    forgetPassages(platform, base_id, file.id);
    for (const [index, passage] of passagesOf(file).entries()) {
      passages.put({ id: `${base_id}/${file.id}/${index}`, base_id, file_id: file.id, ...passage });
    }
  });
}

/** After the text of a file has changed. */
export function rereadFile(platform: Platform, file: Resource) {
  for (const { id, file_ids } of platform.knowledgeBases.all()) {
    if (file_ids.includes(file.id)) readPassages(platform, id, file);
  }
}

export function rereadBase(platform: Platform, { id, file_ids }: KnowledgeBase) {
  const { knowledgeBases, resources } = platform;
  forgetPassages(platform, id);
  for (const file_id of file_ids) {
    const file = resources.get(file_id);
    if (file) readPassages(platform, id, file);
  }
  knowledgeBases.change(id, { is_read: true });
}

/** Nothing is found in any knowledge base until it is read anew. */
export function emptyIndex({ knowledgeBases, passages, store }: Platform) {
  store.together(() => {
    passages.deleteAll();
    for (const { id } of knowledgeBases.all()) knowledgeBases.change(id, { is_read: true });
  });
}

/**
 * Reads every knowledge base anew, while others go on. One that is asked before its turn reads itself, also after
 * a restart.
 */
export async function rereadAll(platform: Platform) {
  const { knowledgeBases, store } = platform;
  const ids = knowledgeBases.all().map(({ id }) => id);
  store.together(() => ids.forEach((id) => knowledgeBases.change(id, { is_read: false })));
  for (const id of ids) {
    await nextTurn();
    const base = knowledgeBases.get(id);
    if (base && !base.is_read) rereadBase(platform, base);
  }
}

/**
 * The passages that say most about a question. Where none does, the base begins to tell, unless nobody has
 * asked for it.
 */
export function passagesAbout(
  platform: Platform,
  base: KnowledgeBase,
  question: string,
  isAskedFor = true,
  count = platform.settings.read('retrieval').TOP_K,
) {
  const { passages } = platform;
  if (!base.is_read) rereadBase(platform, base);
  const found = passages.closest(question, { base_id: base.id }, count);
  return found.length || !isAskedFor ? found : passages.all({ base_id: base.id }, { count });
}
