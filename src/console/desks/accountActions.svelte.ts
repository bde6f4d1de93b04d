/*
 * Holds the forms for opening student accounts and sends them through the shared ConsoleLists,
 * which supplies the school, runs the requests and shows passwords and questions. A list gets into
 * the import form by typing or from a file; preview and commit both build their request from that
 * form and leave their answer in accountImportResult. A single account uses its own form and a
 * request key that outlives failed attempts. Changing who may sign in only puts a question on the
 * console, and the request goes out when that question is run.
 */
import {
  commitTarnisEducationAccountImport,
  createTarnisEducationAccount,
  previewTarnisEducationAccountImport,
  setTarnisEducationAccountLoginStatus,
  type EducationAccountImportResult,
} from '#api/education.ts';
import { downloadCsvRows } from '#app/csvFiles.ts';
import { textKey } from '#base/textKey.ts';
import {
  ACCOUNT_IMPORT_COLUMNS,
  buildAccountImportBody,
  readAccountImportFile,
} from '#console/accountImport.ts';
import type { ConsoleLists } from '#console/consoleLists.svelte.ts';
import { filled } from '#console/deskFields.ts';

const TEMPLATE = 'tarnis-education-account-import-template.csv';
/** Of the rows that have nothing to say. */
const SHOWN_ROWS = 4;
const HEADER = ACCOUNT_IMPORT_COLUMNS.join(',');
/**
 * Spread into a new object wherever it is used, so that every reset starts from the bare header
 * line and no class.
 */
const NO_LIST = { school_class_id: '', csv_text: `${HEADER}\n` };

/** Opens accounts for students, one by one or from a list, and says who may sign in. */
export class AccountActions {
  accountForm = $state({ email: '', name: '', student_no: '', school_class_id: '' });
  accountImportForm = $state({ ...NO_LIST });
  accountImportResult = $state.raw<EducationAccountImportResult | null>(null);
  readonly accountImportItems = $derived.by(() => {
    const items = this.accountImportResult?.items ?? [];
    // The comparison with 0 comes first, then its outcome is matched with isNoted. Of ten rows
    // with three noted, all three come first and four of the other seven follow, so seven are
    // shown.
    const [noted, others] = [true, false].map((isNoted) =>
      items.filter(({ errors = [] }) => errors.length > 0 === isNoted),
    );
    return [...noted, ...others.slice(0, SHOWN_ROWS)];
  });
  /** The last list that came in without a mistake. */
  #done = $state('');
  /** Whoever tries again because the answer got lost still sees the password. */
  #accountKey = crypto.randomUUID();
  readonly #console: ConsoleLists;

  constructor(owner: ConsoleLists) {
    this.#console = owner;
  }

  /** What is typed of a list and isn't in yet. */
  get openList() {
    // Both the header and #done are without outer blanks, so the text is trimmed for the
    // comparison. An untouched form, an emptied one and a list already committed count as nothing
    // open; one more row typed after a commit makes the whole text open again.
    const { csv_text } = this.accountImportForm;
    return [HEADER, '', this.#done].includes(csv_text.trim()) ? '' : csv_text;
  }

  /**
   * The name, email and student number typed for a single account stay; only what belongs to the
   * school left behind goes.
   */
  leaveSchool() {
    this.accountForm.school_class_id = '';
    this.accountImportForm = { ...NO_LIST };
    this.accountImportResult = null;
  }

  createAccount = async () => {
    // place is the student number and the class. filled trims them and leaves out empty ones, so
    // an account without a class is sent without that field.
    const { email, name, ...place } = this.accountForm;
    const person = { email: email.trim(), name: name.trim() };
    await this.#console.runConsoleAction(async () => {
      const { initial_password, password = '' } = await createTarnisEducationAccount({
        ...person,
        ...filled(place),
        school_id: this.#console.selectedSchoolId,
        force_password_change: true,
        delivery_types: ['excel'],
        key: this.#accountKey,
      });
      // Reached only after an answer. A failed request skips this line, so the next attempt
      // carries the same key; the next account needs a new one.
      this.#accountKey = crypto.randomUUID();
      this.#console.showCredential({ ...person, password: initial_password ?? password });
      // The class stays chosen, so several students of one class can be entered in a row.
      Object.assign(this.accountForm, { email: '', name: '', student_no: '' });
    }, textKey('Education account created'));
  };

  handleImportFile = async ({ currentTarget: input }: { currentTarget: HTMLInputElement }) => {
    const [file] = input.files ?? [];
    if (!file) return;
    const { actions } = this.#console;
    actions.clear();
    try {
      const text = await readAccountImportFile(file);
      if (text) {
        // The text is replaced only when the file had people in it; an empty or unreadable file
        // leaves the typed list and its result alone. A result that belonged to the previous text
        // goes.
        this.accountImportForm.csv_text = text;
        this.accountImportResult = null;
        actions.message = textKey('Import file loaded, review and preview');
      } else actions.error = textKey('No importable rows found in the file');
    } catch {
      actions.error = textKey('Failed to read the import file');
    }
    // The same file can be chosen again once it was mended.
    input.value = '';
  };

  #importBody = () =>
    buildAccountImportBody({
      schoolId: this.#console.selectedSchoolId,
      classId: this.accountImportForm.school_class_id,
      text: this.accountImportForm.csv_text,
    });

  /** Changes nothing, so no list is read again. */
  previewAccountImport = () =>
    this.#console.actions.run(
      'console',
      async () => {
        this.accountImportResult = await previewTarnisEducationAccountImport(this.#importBody());
        return textKey('Education account import preview ready');
      },
      textKey('Education operation failed'),
    );

  commitAccountImport = () =>
    this.#console.runConsoleAction(async () => {
      // Kept from before the request, so that #done becomes the text that was sent and not what
      // was typed while waiting.
      const body = this.#importBody();
      const result = await commitTarnisEducationAccountImport(body);
      this.accountImportResult = result;
      // A missing summary counts as no errors. After a commit with errors #done stays as it was,
      // so openList still reports the text.
      if (!result.summary?.error_count) this.#done = body.csv_text.trim();
    }, textKey('Education account import committed'));

  /** Its examples are in the class that was chosen. Names come in the reader's language. */
  downloadImportTemplate = (names: string[]) =>
    this.#console.actions.run(
      'template',
      async () => {
        const examples = names.map((name, index) => [
          `student${index + 1}@example.com`,
          name,
          `SN-000${index + 1}`,
          this.accountImportForm.school_class_id,
        ]);
        const titles = ['email', 'name', 'student_no', 'school_class_id'];
        await downloadCsvRows(TEMPLATE, [titles, ...examples]);
        return textKey('Account import template downloaded');
      },
      textKey('Education operation failed'),
    );

  /** Asks before somebody is let in again, or kept out. */
  openAccountLoginConfirm = (userId: string, enabled: boolean, about: string, reason = '') => {
    // The school is read when the question is asked, so the request keeps it even if another is
    // selected before the answer. runConsoleAction is called without its object and must work that
    // way.
    const { selectedSchoolId: school_id, runConsoleAction } = this.#console;
    const title = enabled ? textKey('Enable account') : textKey('Disable account');
    this.#console.question = {
      title,
      message: enabled ? '将允许该账号再次登录。' : '停用后该账号将无法登录。',
      confirmLabel: title,
      variant: enabled ? 'default' : 'danger',
      about,
      run: () =>
        runConsoleAction(
          () =>
            setTarnisEducationAccountLoginStatus(userId, {
              school_id,
              enabled,
              ...filled({ reason }),
            }),
          enabled ? textKey('Education account enabled') : textKey('Education account disabled'),
        ),
    };
  };
}
