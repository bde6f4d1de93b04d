import { toErrorMessage } from '#api/errorText.ts';
import {
  addFileToLibraryById,
  getLibraryById,
  removeFileFromLibraryById,
  type KnowledgeBase,
} from '#api/knowledge.ts';
import { throughOutages } from '#api/outages.ts';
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
  /** Makes a picture fit to be stored. Only a single one is shown to the person for that. */
  preparePicture?: (file: File, alone: boolean) => Promise<File>;
}

/** Every way for files into one knowledge base. */
export class KnowledgeUploads {
  rows = $state.raw<TemporaryFileRow[]>([]);
  /** While several files go in, one after the other. */
  progress = $state.raw<{ done: number; total: number } | null>(null);
  /** The files of the last batch that the base doesn't have. */
  failed = $state.raw<string[]>([]);
  /** The files in whose place a folder came. They go when all of it is there. */
  replaced = $state.raw<string[]>([]);

  #around: Surroundings;
  #replacing = false;

  constructor(around: Surroundings) {
    this.#around = around;
  }

  /** True once the file is stored and belongs to the base. */
  async uploadKnowledgeFile(picked: File, { quiet = false } = {}): Promise<boolean> {
    const { id, maxSize, onChange, tell, preparePicture } = this.#around;
    const itemId = crypto.randomUUID();
    let fallback = textKey('Failed to upload file.');
    try {
      const isPicture = picked.size > 0 && isImageFile(picked);
      const file = isPicture && preparePicture ? await preparePicture(picked, !quiet) : picked;
      const refusal = refusalOf(file, maxSize);
      if (refusal) {
        if (!quiet) tell('error', ...refusal);
        return false;
      }
      this.rows = [{ itemId, name: file.name, size: file.size }, ...this.rows];
      const token = readSessionToken();
      const upload = () => uploadFile(token, file, { knowledge_id: id });
      const stored = await (quiet ? throughOutages(upload) : upload());
      fallback = textKey('Failed to add file.');
      const add = () => addFileToLibraryById(token, id, stored.id);
      onChange(await (quiet ? throughOutages(add) : add()));
      if (!quiet) tell('success', textKey('File added successfully.'));
      return true;
    } catch (failure) {
      if (!quiet) tell('error', toErrorMessage(failure, fallback));
      return false;
    } finally {
      this.rows = this.rows.filter((row) => row.itemId !== itemId);
    }
  }

  /** True when the base has got all of them. */
  async uploadKnowledgeFiles(files: File[]): Promise<boolean> {
    const { tell } = this.#around;
    if (this.progress) return this.#refuse(textKey('Wait until the other files are uploaded.'));
    if (!files.length) return this.#refuse(textKey('File not found.'));
    this.failed = this.replaced = [];
    if (files.length === 1) return this.uploadKnowledgeFile(files[0]);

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
    return done === total;
  }

  /**
   * Puts a folder in the place of all files. Whatever happens on the way, the base keeps the earlier
   * files until it has the new ones.
   */
  async resetAndSyncDirectory(pick: () => Promise<File[] | null>) {
    const isBusy = () => this.#replacing || this.progress !== null || this.rows.length > 0;
    const files = isBusy() ? [] : await pick();
    if (!files) return;
    // Others may have been dropped on the page while the person chose.
    if (isBusy()) return this.#refuse(textKey('Wait until the other files are uploaded.'));
    this.#replacing = true;
    try {
      const { data } = await getLibraryById(readSessionToken(), this.#around.id);
      const isThere = await this.uploadKnowledgeFiles(files);
      if (files.length) this.replaced = data?.file_ids ?? [];
      if (isThere) await this.removeReplaced();
    } catch (failure) {
      this.#refuse(toErrorMessage(failure, textKey('Operation failed. Please try again later.')));
    }
    this.#replacing = false;
  }

  async removeReplaced() {
    const { id, onChange } = this.#around;
    try {
      for (const file of this.replaced) {
        onChange(await removeFileFromLibraryById(readSessionToken(), id, file));
        this.replaced = this.replaced.filter((other) => other !== file);
      }
    } catch (failure) {
      this.#refuse(toErrorMessage(failure, textKey('Operation failed. Please try again later.')));
    }
  }

  #refuse(text: string) {
    this.#around.tell('error', text);
    return false;
  }
}

function refusalOf({ size }: File, maxSize?: number | null): [string, TextValues?] | null {
  if (!size) return [textKey('You cannot upload an empty file.')];
  if (maxSize != null && size > maxSize * 1024 * 1024)
    return [textKey('File size should not exceed {{maxSize}} MB.'), { maxSize }];
  return null;
}
