/*
 * Loads each knowledge base with its documents, which are read from disk beside the JSON. The
 * bytes and the resource record share one id, and the base lists these ids in the order of its
 * documents.
 */
import { readFileSync } from 'node:fs';
import type { Platform } from '../platform.ts';
import type { KnowledgeBase } from '../records.ts';
import { world } from './world.ts';

interface SeededBase extends Omit<KnowledgeBase, 'file_ids'> {
  documents: { file: string; name: string; updated_at: number }[];
}

/** What the teachers and students of the demo school have collected. */
export function seedLibrary({ contents, knowledgeBases, resources }: Platform) {
  for (const { documents, ...base } of world<SeededBase[]>('knowledge')) {
    const file_ids = documents.map(({ file, name, updated_at }) => {
      const bytes = readFileSync(new URL(`./world/knowledge/${file}`, import.meta.url));
      // The ending is cut off: "notes.md" in base "kb" becomes "kb-notes". Names within a base
      // must therefore differ before the ending.
      const id = `${base.id}-${file.replace(/\.\w+$/, '')}`;
      contents.put(id, bytes);
      resources.put({
        id,
        owner: base.owner,
        filename: name,
        meta: { name, size: bytes.length, content_type: 'text/markdown', knowledge_id: base.id },
        data: { status: 'completed', content: bytes.toString() },
        created_at: updated_at,
        updated_at,
      });
      return id;
    });
    knowledgeBases.put({ ...base, file_ids });
  }
}
