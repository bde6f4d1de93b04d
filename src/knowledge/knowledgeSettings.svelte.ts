import { toErrorMessage } from '#api/errorText.ts';
import {
  getLibraryById,
  updateLibraryById,
  type AccessControlRule,
  type KnowledgeBase,
} from '#api/knowledge.ts';
import { isGone } from '#api/failure.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { textKey } from '#base/textKey.ts';
import { changedRule } from '#knowledge/accessRule.ts';

const WAIT = 1000;

/** The last save that has begun. */
let saving = Promise.resolve();
/** Lists wait for it: whoever goes back to one finds the new name there. */
export const settingsSaved = () => saving;

type Settings = Pick<KnowledgeBase, 'name' | 'description' | 'access_control'>;

/**
 * Name, description and access of one knowledge base. They are saved a second after the last change, even
 * when the person has left the page by then.
 */
export class KnowledgeSettings {
  name = $state('');
  description = $state('');
  accessControl = $state.raw<AccessControlRule>(null);
  /** Called when the base was deleted meanwhile. */
  onGone: () => unknown = () => {};

  #base: KnowledgeBase;
  /** What the person has changed here. All else may have been changed elsewhere. */
  #changed = new Set<keyof Settings>();
  #tell: (tone: 'success' | 'error', text: string) => void;
  #timer: ReturnType<typeof setTimeout> | undefined;
  /** The last save didn't arrive. */
  #isLost = false;

  constructor(base: KnowledgeBase, tell: (tone: 'success' | 'error', text: string) => void) {
    this.#base = base;
    this.#tell = tell;
    this.#show(base);
  }

  /** Which files there are has changed since. */
  takeOver({ data }: KnowledgeBase) {
    this.#base = { ...this.#base, data };
  }

  scheduleKnowledgeSave(changed: keyof Settings) {
    this.#changed.add(changed);
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => void this.saveWaiting(), WAIT);
  }

  get #isWaiting() {
    return this.#timer !== undefined || this.#isLost;
  }

  /** For who leaves the page or is online again. One save after the other, so that the last one counts. */
  saveWaiting() {
    if (this.#isWaiting) saving = saving.then(() => this.#save());
    clearTimeout(this.#timer);
    this.#timer = undefined;
    return saving;
  }

  /** The window is being closed: there is no time left to wait or to ask. */
  saveNow() {
    if (!this.#isWaiting) return;
    clearTimeout(this.#timer);
    this.#timer = undefined;
    void this.#save(async () => this.#base);
  }

  async #save(current = () => getLibraryById(readSessionToken(), this.#base.id)) {
    const changed = new Set(this.#changed);
    this.#isLost = false;
    const { access_control = null } = this.#base;
    try {
      const form = this.#over(await current(), changed, access_control);
      const sent = this.accessControl;
      if (!form.name.trim() || !form.description.trim())
        return this.#tell('error', textKey('Please fill in all fields.'));
      this.#changed.clear();
      this.#base = await updateLibraryById(readSessionToken(), this.#base.id, form);
      // Who types on keeps the blank at the end that the service leaves out.
      this.#show(this.#over(this.#base, new Set([...changed, ...this.#changed]), sent));
      this.#tell('success', textKey('Knowledge updated successfully'));
    } catch (failure) {
      for (const field of changed) this.#changed.add(field);
      this.#isLost = !isGone(failure);
      this.#tell('error', toErrorMessage(failure, textKey('Failed to update settings')));
      if (isGone(failure)) this.onGone();
    }
  }

  /** The base as it is elsewhere, under what was changed here: of its rule, since it was as `before`. */
  #over(base: KnowledgeBase, changed: Set<keyof Settings>, before: AccessControlRule) {
    const here = {
      name: this.name,
      description: this.description,
      access_control: changedRule(base.access_control ?? null, this.accessControl, before),
    };
    const own = Object.entries(here).filter(([field]) => changed.has(field as keyof Settings));
    return { ...base, ...(Object.fromEntries(own) as Partial<Settings>) };
  }

  #show({ name, description, access_control = null }: Settings) {
    this.name = name;
    this.description = description;
    this.accessControl = access_control;
  }
}
