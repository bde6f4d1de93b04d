import { toErrorMessage } from '#api/errorText.ts';
import {
  addFileToLibraryById,
  getLibraryById,
  resetLibraryById,
  type KnowledgeBase,
} from '#api/knowledge.ts';
import { uploadFile } from '#api/resources.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { isImageFile } from '#base/files.ts';
import { textKey } from '#base/textKey.ts';
import type { TextValues } from '#locales/translator.ts';

/** A file on its way. It stands above the files that are there. */
export interface TemporaryFileRow {
  itemId: string;
  name: string;
  size: number;
}

interface Surroundings {
  id: string;
  /** Megabytes; null for any size. */
  maxSize?: number | null;
  /** The base as the service has it after each change. */
  onChange: (base: KnowledgeBase) => void;
  /** Tells how something went. */
  tell: (tone: 'success' | 'error', text: string, values?: TextValues) => void;
  /** Lets the person crop a single picture. */
  preparePicture?: (file: File) => Promise<File>;
}

/** Every way for files into one knowledge base. */
export class KnowledgeUploads {
  rows = $state.raw<TemporaryFileRow[]>([]);
  /** While several files go in, one after the other. */
  progress = $state.raw<{ done: number; total: number } | null>(null);
  /** The files of the last batch that the base doesn't have. */
  failed = $state.raw<string[]>([]);

  #around: Surroundings;

  constructor(around: Surroundings) {
    this.#around = around;
  }

  /** True once the file is stored and belongs to the base. */
  async uploadKnowledgeFile(picked: File, { quiet = false } = {}): Promise<boolean> {
    const { id, maxSize, onChange, tell, preparePicture } = this.#around;
    const itemId = crypto.randomUUID();
    let fallback = textKey('Failed to upload file.');
    try {
      const isPicture = !quiet && isImageFile(picked);
      const file = isPicture && preparePicture ? await preparePicture(picked) : picked;
      const refusal = refusalOf(file, maxSize);
      if (refusal) {
        if (!quiet) tell('error', ...refusal);
        return false;
      }
      this.rows = [{ itemId, name: file.name, size: file.size }, ...this.rows];
      const token = readSessionToken();
      const stored = await uploadFile(token, file, { knowledge_id: id });
      fallback = textKey('Failed to add file.');
      onChange(await addFileToLibraryById(token, id, stored.id));
      if (!quiet) tell('success', textKey('File added successfully.'));
      return true;
    } catch (failure) {
      if (!quiet) tell('error', toErrorMessage(failure, fallback));
      return false;
    } finally {
      this.rows = this.rows.filter((row) => row.itemId !== itemId);
    }
  }

  async uploadKnowledgeFiles(files: File[]) {
    const { tell } = this.#around;
    if (this.progress) return tell('error', textKey('Wait until the other files are uploaded.'));
    if (!files.length) return tell('error', textKey('File not found.'));
    this.failed = [];
    if (files.length === 1) return void (await this.uploadKnowledgeFile(files[0]));

    const total = files.length;
    this.progress = { done: 0, total };
    for (const [index, file] of files.entries()) {
      if (!(await this.uploadKnowledgeFile(file, { quiet: true })))
        this.failed = [...this.failed, file.name];
      this.progress = { done: index + 1, total };
    }
    this.progress = null;
    const done = total - this.failed.length;
    if (done === total) tell('success', textKey('Uploaded {{count}} files.'), { count: total });
    else tell('error', textKey('Uploaded {{done}} of {{total}} files.'), { done, total });
  }

  /** Puts a folder in the place of all files. Nothing is deleted before the folder has been read. */
  async resetAndSyncDirectory(pick: () => Promise<File[] | null>) {
    const { id, onChange, tell } = this.#around;
    const isBusy = () => this.progress !== null || this.rows.length > 0;
    const files = isBusy() ? [] : await pick();
    if (!files) return;
    // Others may have been dropped on the page while the person chose.
    if (isBusy()) return tell('error', textKey('Wait until the other files are uploaded.'));
    if (!files.length) return tell('error', textKey('File not found.'));
    try {
      const token = readSessionToken();
      const { data } = await getLibraryById(token, id);
      if (data?.file_ids?.length) {
        onChange(await resetLibraryById(token, id));
        tell('success', textKey('Knowledge reset successfully.'));
      }
    } catch (failure) {
      const fallback = textKey('Operation failed. Please try again later.');
      return tell('error', toErrorMessage(failure, fallback));
    }
    await this.uploadKnowledgeFiles(files);
  }
}

function refusalOf({ size }: File, maxSize?: number | null): [string, TextValues?] | null {
  if (!size) return [textKey('You cannot upload an empty file.')];
  if (maxSize != null && size > maxSize * 1024 * 1024)
    return [textKey('File size should not exceed {{maxSize}} MB.'), { maxSize }];
  return null;
}
