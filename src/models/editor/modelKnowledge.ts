/*
 * Uploads a picked file as knowledge for a model while the caller's list shows its progress. A
 * file that breaks the limits or is an image is refused before the list is touched. Otherwise a
 * row marked as uploading is added, then replaced by the finished one or removed. The list belongs
 * to the caller and is changed only through functions handed to `change`.
 */
import { toErrorMessage } from '#api/errorText.ts';
import { uploadFile, withoutContents, type ResourceRecord } from '#api/resources.ts';
import type { AppConfig } from '#api/session.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { isImageFile } from '#base/files.ts';
import { textKey } from '#base/textKey.ts';
import { checkUpload, type Refusal } from '#composer/uploadRules.ts';
import type { ModelKnowledgeItem } from '#models/editor/modelRecord.ts';

interface Surroundings {
  limits: AppConfig['file'];
  change: (change: (items: ModelKnowledgeItem[]) => ModelKnowledgeItem[]) => void;
  refuse: (...refusal: Refusal) => void;
}

/** Puts a file into the list at once, and takes it out again when it doesn't arrive. */
export async function uploadKnowledge(picked: File, { limits, change, refuse }: Surroundings) {
  const refusal = checkUpload(picked, limits);
  if (refusal) return refuse(...refusal);
  if (isImageFile(picked)) return refuse(textKey('Unsupported file type.'));

  // The file has no id from the service until the upload ends, so this one marks its row.
  const itemId = crypto.randomUUID();
  const item: ModelKnowledgeItem = {
    type: 'file',
    file: '',
    id: null,
    url: '',
    name: picked.name,
    collection_name: '',
    status: 'uploading',
    size: picked.size,
    error: '',
    itemId,
  };
  // Works on the list as it is at that moment, so other rows added during the upload stay. A row
  // already taken out is not brought back, since nothing matches its id.
  const replace = (next?: ModelKnowledgeItem) =>
    change((items) => items.flatMap((one) => (one.itemId !== itemId ? [one] : next ? [next] : [])));

  change((items) => [...items, item]);
  try {
    const file: ResourceRecord | null = await uploadFile(readSessionToken(), picked);
    replace(
      file
        ? {
            ...item,
            file: withoutContents(file),
            id: file.id,
            url: file.id,
            collection_name: file.meta?.collection_name || file.collection_name || '',
            status: 'uploaded',
          }
        : undefined,
    );
  } catch (failure) {
    replace();
    refuse(toErrorMessage(failure, textKey('Failed to upload file.')));
  }
}
