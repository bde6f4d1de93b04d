/*
 * Deletes the files that belong to a knowledge base alone, either to empty it or as the first step
 * of removing it.
 */
import { forgetPassages } from '../base/passages.ts';
import type { Platform } from '../platform.ts';
import type { KnowledgeBase } from '../records.ts';

/** Files that were uploaded for this knowledge base go with it, unless another one holds them. */
export function emptyBase(platform: Platform, base: KnowledgeBase) {
  const { knowledgeBases, resources } = platform;
  forgetPassages(platform, base.id);
  const others = knowledgeBases.all().filter(({ id }) => id !== base.id);
  const inUse = new Set(others.flatMap(({ file_ids }) => file_ids));
  // If this base holds a and b and another holds b, only a can go, and only if its meta names this
  // base. The list in base.file_ids stays as it is.
  const ids = base.file_ids.filter(
    (id) => !inUse.has(id) && resources.get(id)?.meta.knowledge_id === base.id,
  );
  resources.delete(ids);
}

export function removeBase(platform: Platform, base: KnowledgeBase) {
  platform.store.together(() => {
    emptyBase(platform, base);
    platform.knowledgeBases.delete(base.id);
  });
}
