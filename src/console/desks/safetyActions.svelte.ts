/*
 * Keeps the form for sensitive words, the form for checking a text and the steps that settle
 * alerts, all run through the shared ConsoleLists. One form serves for new words and for changes:
 * editingWordId decides which, and #unedited holds what the edited word looked like when it was
 * opened. The form shows a category in the reader's language and everything as text, so #typed
 * turns it back into what is sent. Loading and saving both go through #typed, which makes the two
 * comparable.
 */
import { get } from 'svelte/store';
import {
  checkTarnisEducationChatAuditContent,
  createTarnisEducationSensitiveWord,
  deleteTarnisEducationSensitiveWord,
  handleTarnisEducationAlert,
  ignoreTarnisEducationAlert,
  toggleTarnisEducationSensitiveWord,
  updateTarnisEducationSensitiveWord,
  type EducationSensitiveWord,
} from '#api/education.ts';
import { changesIn } from '#base/records.ts';
import { textKey } from '#base/textKey.ts';
import type { ConsoleLists } from '#console/consoleLists.svelte.ts';
import { filled } from '#console/deskFields.ts';
import { valueFor, wordFor } from '#console/words.ts';
import { i18n } from '#locales/i18n.ts';

/**
 * Also the fallback for fields left empty and for values that a loaded word lacks. The level is
 * text, as in the form.
 */
const NEW_WORD = {
  word: '',
  category: 'safety',
  level: '3',
  class_id: '',
  match_type: 'contains',
  action: 'block',
  replacement: '***',
};

/** A category stands in the form as people read it. */
const inWords = <Form extends { category: string }>(form: Form): Form => ({
  ...form,
  category: get(i18n).t(wordFor(form.category)),
});

const NO_CHECK = { student_user_id: '', class_id: '', content: '' };

/** Keeps the words that a school looks out for, and settles what they have brought to light. */
export class SafetyActions {
  sensitiveWordForm = $state(inWords(NEW_WORD));
  /** The word that the form changes; empty while it makes a new one. */
  editingWordId = $state('');
  /**
   * Means something only while editingWordId is set; startEditSensitiveWord fills both.
   */
  #unedited = {};
  auditCheckForm = $state({ ...NO_CHECK });
  readonly #console: ConsoleLists;

  constructor(owner: ConsoleLists) {
    this.#console = owner;
  }

  leaveSchool() {
    this.stopEditing();
    this.sensitiveWordForm.class_id = '';
    this.auditCheckForm = { ...NO_CHECK };
  }

  createSensitiveWord = async () => {
    // The class, the fields and the id are read before the request, so later typing doesn't alter
    // what is sent.
    const { class_id } = this.sensitiveWordForm;
    const fields = this.#typed();
    const editing = this.editingWordId;
    await this.#console.runConsoleAction(async () => {
      // A colleague may have changed the others since the list was read.
      if (editing)
        await updateTarnisEducationSensitiveWord(editing, changesIn(fields, this.#unedited));
      else
        await createTarnisEducationSensitiveWord({
          school_id: this.#console.selectedSchoolId,
          ...filled({ class_id }),
          ...fields,
        });
      // Comes after the request, so a failed save keeps the word and stays in the same mode for
      // another try.
      this.stopEditing();
    }, textKey('Education sensitive word created'));
  };

  /**
   * class_id is left out because it is sent only with a new word. The level becomes a number, with
   * an empty one read as 3, and an empty replacement becomes '***'.
   */
  #typed() {
    const {
      class_id: _place,
      word,
      category,
      level,
      replacement,
      ...choices
    } = this.sensitiveWordForm;
    return {
      ...(choices as Pick<EducationSensitiveWord, 'match_type' | 'action'>),
      word: word.trim(),
      category: valueFor(category.trim(), get(i18n)) || NEW_WORD.category,
      level: Number(level || NEW_WORD.level),
      replacement: replacement || NEW_WORD.replacement,
    };
  }

  startEditSensitiveWord = ({ id, ...known }: EducationSensitiveWord) => {
    this.editingWordId = id;
    // The class that is chosen there is that of the next new word.
    const { class_id: _place, ...fields } = NEW_WORD;
    // Goes through the fields of the form, not those of the word, so anything else the service
    // sends along stays out. A word with level 5 and no replacement fills in '5' and '***'.
    for (const [name, usual] of Object.entries(fields)) {
      const value = known[name as keyof typeof known] ?? usual;
      this.sensitiveWordForm[name as keyof typeof fields] = String(value);
    }
    // Must come before #typed, which expects the category in the reader's language. The class
    // survives, as the whole form is spread.
    this.sensitiveWordForm = inWords(this.sensitiveWordForm);
    // Taken from the filled form rather than from the word itself, so defaults are on both sides
    // of the comparison: a replacement that was missing and shows as '***' isn't sent as a change.
    this.#unedited = this.#typed();
  };
  /**
   * Only the word goes. Its category, level and other choices stay for the next one.
   */
  stopEditing = () => {
    this.editingWordId = '';
    this.sensitiveWordForm.word = '';
  };

  /**
   * A word without is_active counts as active, so its first toggle switches it off.
   */
  toggleSensitiveWord = ({ id, is_active = true }: EducationSensitiveWord) =>
    this.#console.runConsoleAction(
      () => toggleTarnisEducationSensitiveWord(id, { is_active: !is_active }),
      textKey('Education sensitive word updated'),
    );

  deleteSensitiveWord = ({ id, word }: EducationSensitiveWord) => {
    this.#console.question = {
      title: textKey('Delete'),
      message: '删除后该敏感词不再拦截。确认删除？',
      confirmLabel: textKey('Delete'),
      variant: 'danger',
      about: word,
      run: () =>
        this.#console.runConsoleAction(async () => {
          await deleteTarnisEducationSensitiveWord(id);
          // Otherwise the form would go on to update a word that no longer exists. Another word
          // being edited is left alone.
          if (this.editingWordId === id) this.stopEditing();
        }, textKey('Education sensitive word deleted')),
    };
  };

  checkChatAudit = async () => {
    // The student and the class are trimmed and left out when empty, while the content is sent
    // exactly as typed.
    const { content, ...about } = this.auditCheckForm;
    await this.#console.runConsoleAction(async () => {
      await checkTarnisEducationChatAuditContent({
        school_id: this.#console.selectedSchoolId,
        ...filled(about),
        direction: 'input',
        content,
      });
      // The student and the class stay for the next text.
      this.auditCheckForm.content = '';
    }, textKey('Education chat audit checked'));
  };

  resolveAlert = (id: string) =>
    this.#console.runConsoleAction(
      () => handleTarnisEducationAlert(id),
      textKey('Education alert handled'),
    );
  dismissAlert = (id: string) =>
    this.#console.runConsoleAction(
      () => ignoreTarnisEducationAlert(id),
      textKey('Education alert ignored'),
    );
}
