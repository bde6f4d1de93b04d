import { get } from 'svelte/store';
import { toErrorMessage } from '#api/errorText.ts';
import { uploadFile, withoutContents, type ResourceRecord } from '#api/resources.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { config, models, user } from '#app/stores.ts';
import { isImageFile, readFileDataUrl } from '#base/files.ts';
import { loadOnce } from '#base/loadOnce.ts';
import { textKey } from '#base/textKey.ts';
import type { ChatSession } from '#chat/session/chatSession.svelte.ts';
import type { ComposerFile } from '#chat/types.ts';
import { toast } from '#components/common/toast.ts';
import { capableModels, checkAttaching, checkUpload, type Refusal } from '#composer/uploadRules.ts';
import { i18n } from '#locales/i18n.ts';

const loadTextReader = loadOnce(() => import('#content/fileText.ts'));

function refuse([key, values]: Refusal) {
  toast.error(get(i18n).t(key, values));
}

/**
 * Turns whatever is picked, dropped or pasted into entries of the unsent message. An upload finds
 * its entry by `itemId`, also when the message has been sent meanwhile.
 */
export class Attachments {
  #session: ChatSession;
  #preparePicture: (picked: File) => Promise<File>;
  #queue: Promise<void> = Promise.resolve();
  /** The pictures added here by `itemId`: once uploaded they need not be fetched to be shown. */
  readonly previews = new Map<string, string>();

  constructor(session: ChatSession, preparePicture: (picked: File) => Promise<File>) {
    this.#session = session;
    this.#preparePicture = preparePicture;
  }

  get #composer() {
    return this.#session.composer;
  }

  /** Why nothing can be attached now. */
  get refusal(): Refusal | null {
    return checkAttaching(get(user), this.#session.effectiveModels, get(models));
  }

  /** Takes one batch after the other. One that doesn't fit is refused whole. */
  inputFilesHandler = async (files: File[]) => {
    const maxCount = get(config)?.file?.max_count;
    if (maxCount != null && this.#composer.files.length + files.length > maxCount)
      return refuse([
        textKey('You can only chat with a maximum of {{maxCount}} file(s) at a time.'),
        { maxCount },
      ]);
    this.#composer.batches += 1;
    this.#queue = this.#queue.then(async () => {
      for (const file of files) await this.prepareInputFile(file);
      this.#composer.batches -= 1;
      this.#session.retire();
    });
    await this.#queue;
  };

  /** Ends when the file is ready to go; its upload goes on. */
  async prepareInputFile(file: File) {
    const refusal = this.refusal ?? checkUpload(file, get(config)?.file);
    if (refusal) return refuse(refusal);
    if (!isImageFile(file)) return void this.uploadFileHandler(file);
    if (!capableModels(this.#session.effectiveModels, 'vision', get(models)).length)
      return refuse([textKey('Selected model(s) do not support image inputs')]);
    try {
      const picture = await this.#preparePicture(file);
      const url = await readFileDataUrl(picture);
      const entry = { type: 'image', url, content_type: picture.type };
      if (this.#session.temporary) this.#add(picture, { ...entry, status: 'uploaded' });
      else void this.uploadFileHandler(picture, false, entry);
    } catch (failure) {
      toast.error(toErrorMessage(failure));
    }
  }

  /** `process`: the service shall find the text in the file. */
  async uploadFileHandler(file: File, process = true, extra: Partial<ComposerFile> = {}) {
    const itemId = this.#add(file, extra);
    const read = this.#session.temporary ? extractText : (file: File) => upload(file, process);
    try {
      this.#composer.updateFile(itemId, { status: 'uploaded', ...(await read(file)) });
    } catch (failure) {
      const waits = this.#composer.files.some((entry) => entry.itemId === itemId);
      if (waits) {
        this.#composer.removeFile(itemId);
        toast.error(toErrorMessage(failure, 'Failed to upload file.'));
      }
      // A picture that was sent before it was uploaded has travelled in the message itself.
      else this.#composer.updateFile(itemId, { status: 'uploaded' });
    }
  }

  /** A long text that was pasted. It counts as text: neither number nor size of files matter. */
  attachText(text: string) {
    const name = `Pasted_Text_${Date.now()}.txt`;
    void this.uploadFileHandler(new File([text], name, { type: 'text/plain' }));
  }

  #add(file: File, fields: Partial<ComposerFile>): string {
    const itemId = crypto.randomUUID();
    const entry: ComposerFile = {
      type: 'file',
      file: '',
      id: null,
      url: '',
      name: file.name,
      collection_name: '',
      status: 'uploading',
      size: file.size,
      error: '',
      itemId,
      ...fields,
    };
    if (fields.url) this.previews.set(itemId, fields.url);
    this.#keep([...this.#composer.files, entry]);
    return itemId;
  }

  /** Adds a knowledge base, one of its files, or an earlier chat. False when it is there already. */
  addRecord(record: ComposerFile): boolean {
    const { files } = this.#composer;
    if (files.some(({ id }) => id === record.id)) return false;
    this.#keep([...files, { ...record, status: 'processed' }]);
    return true;
  }

  remove(entry: ComposerFile) {
    this.#keep(this.#composer.files.filter((file) => file !== entry));
  }

  /** What the models can't take, or the person may no longer send, doesn't stay. */
  dropAll(refusal: Refusal) {
    this.#keep([]);
    refuse(refusal);
  }

  #keep(files: ComposerFile[]) {
    this.#composer.files = files;
    this.#composer.keepDraft();
  }
}

async function upload(file: File, process: boolean): Promise<Partial<ComposerFile>> {
  const record = await uploadFile(readSessionToken(), file, null, process);
  if (!record?.id) throw new Error(textKey('Failed to upload file.'));
  const { collection_name, content_type } = { ...record, ...record.meta };
  return {
    file: withoutContents(record) as ResourceRecord,
    id: record.id,
    url: record.id,
    collection_name,
    ...(content_type ? { content_type: String(content_type) } : {}),
  };
}

/** Nothing of a temporary chat is uploaded: the text of its files goes into the message. */
async function extractText(file: File): Promise<Partial<ComposerFile>> {
  let content: string;
  try {
    const { extractContentFromFile } = await loadTextReader();
    content = await extractContentFromFile(file);
  } catch (failure) {
    const error = get(i18n).t(toErrorMessage(failure));
    throw get(i18n).t('Failed to extract content from the file: {{error}}', { error });
  }
  if (content.trim()) return { type: 'text', content, id: crypto.randomUUID() };
  throw get(i18n).t('There is no text in this file. If it was scanned, send it as a picture.');
}
