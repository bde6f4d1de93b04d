import { toErrorMessage } from '#api/errorText.ts';
import { updateLibraryById, type AccessControlRule, type KnowledgeBase } from '#api/knowledge.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { textKey } from '#base/textKey.ts';

const WAIT = 1000;

/**
 * Name, description and access of one knowledge base. They are saved a second after the last change, even
 * when the person has left the page by then.
 */
export class KnowledgeSettings {
  name = $state('');
  description = $state('');
  accessControl = $state.raw<AccessControlRule>(null);

  #base: KnowledgeBase;
  #tell: (tone: 'success' | 'error', text: string) => void;
  #timer: ReturnType<typeof setTimeout> | undefined;
  #saving = Promise.resolve();

  constructor(base: KnowledgeBase, tell: (tone: 'success' | 'error', text: string) => void) {
    this.#base = base;
    this.#tell = tell;
    this.name = base.name;
    this.description = base.description;
    this.accessControl = base.access_control ?? null;
  }

  /** Which files there are has changed since. */
  takeOver({ data }: KnowledgeBase) {
    this.#base = { ...this.#base, data };
  }

  scheduleKnowledgeSave() {
    clearTimeout(this.#timer);
    // One save after the other, so that the last one counts.
    this.#timer = setTimeout(() => (this.#saving = this.#saving.then(() => this.#save())), WAIT);
  }

  async #save() {
    const { name, description, accessControl: access_control } = this;
    if (!name.trim() || !description.trim())
      return this.#tell('error', textKey('Please fill in all fields.'));
    try {
      const { id, data } = this.#base;
      const form = { name, description, data, access_control };
      this.takeOver(await updateLibraryById(readSessionToken(), id, form));
      this.#tell('success', textKey('Knowledge updated successfully'));
    } catch (failure) {
      this.#tell('error', toErrorMessage(failure, textKey('Failed to update settings')));
    }
  }
}
