/*
 * Renders the access control, the detail page, the text form and the file editor, and follows what
 * a person does in them while the service calls are spied on. Default answers are set anew before
 * each test; a test puts its own in their place or queues them with the Once variants. Promises
 * resolved by hand hold a load or a save open, so that the time in between can be checked. The
 * mobile store and the drafts in sessionStorage outlive a render: the store is set back, and the
 * forms use different library ids.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { getLibraryById, getLibraryFilesById, updateLibraryById } from '#api/knowledge.ts';
import { getUserById, searchUsers } from '#api/people.ts';
import { getFileById } from '#api/resources.ts';
import { mobile } from '#app/stores.ts';
import { loadRichTextInput } from '#composer/loadEditor.ts';
import AccessControl from '#knowledge/AccessControl.svelte';
import AddTextContentModal from '#knowledge/AddTextContentModal.svelte';
import KnowledgeDetailPage from '#knowledge/KnowledgeDetailPage.svelte';
import KnowledgeFileEditor from '#knowledge/KnowledgeFileEditor.svelte';

vi.mock('#api/knowledge.ts', { spy: true });
vi.mock('#api/people.ts', { spy: true });
vi.mock('#api/resources.ts', { spy: true });
// With spy the real functions stay in place until they are overridden, so the real editor can
// still be loaded below.
vi.mock('#composer/loadEditor.ts', { spy: true });

beforeEach(() => {
  // Neither name nor description is blank, since KnowledgeSettings refuses to save such a form.
  const base = { id: 'k', name: '浮力', description: '讲义', write_access: true, updated_at: 1 };
  vi.mocked(getLibraryById).mockResolvedValue(base);
  vi.mocked(updateLibraryById).mockResolvedValue(base);
  vi.mocked(getLibraryFilesById).mockResolvedValue({ items: [], total: 0 });
  // No person can be looked up, so the access list shows bare ids such as a and b.
  vi.mocked(getUserById).mockRejectedValue('Not found');
});
afterEach(() => mobile.set(false));

test('who looks at the access of a public record changes nothing', async () => {
  const onChange = vi.fn();
  // null means open to everybody. Although sharePublic is false, rendering alone must not turn it
  // into a private rule.
  await render(AccessControl, { accessControl: null, sharePublic: false, onChange });
  await expect.element(page.getByLabelText('Visibility')).toHaveValue('public');
  expect(onChange).not.toHaveBeenCalled();

  await page.getByLabelText('Visibility').selectOptions('private');
  expect(onChange).toHaveBeenCalledWith({ read: { user_ids: [] }, write: { user_ids: [] } });
});

test('a writer becomes a reader again, and is gone when nothing is left', async () => {
  const onChange = vi.fn();
  // a stands in both lists, b among the writers alone. Without the right to write, a can still
  // read and b has nothing left: write goes from [a, b] over [b] to [].
  const accessControl = { read: { user_ids: ['a'] }, write: { user_ids: ['a', 'b'] } };
  await render(AccessControl, { accessControl, accessRoles: ['read', 'write'], onChange });
  await page.getByRole('button', { name: 'a: Write' }).click();
  await page.getByRole('button', { name: 'b: Write' }).click();
  await expect.element(page.getByRole('button', { name: 'a: Read' })).toBeVisible();
  await expect.element(page.getByRole('button', { name: /^b: / })).not.toBeInTheDocument();
  expect(onChange).toHaveBeenLastCalledWith({
    read: { user_ids: ['a'] },
    write: { user_ids: [] },
  });
});

test('on a phone the name becomes a field for who asks, and the ways to add stand in a sheet', async () => {
  mobile.set(true);
  await render(KnowledgeDetailPage, { id: 'k' });
  await expect.element(page.getByRole('heading', { name: '浮力' })).toBeVisible();
  await expect.element(page.getByLabelText('Knowledge Name')).not.toBeInTheDocument();

  await page.getByRole('button', { name: 'More' }).click();
  await page.getByRole('button', { name: 'Edit' }).click();
  await page.getByLabelText('Knowledge Name').fill('密度');
  // KnowledgeSettings saves a second after the last change, hence the poll. The form is the third
  // argument, after token and id.
  await expect.poll(() => vi.mocked(updateLibraryById).mock.lastCall?.[2].name).toBe('密度');
  await page.getByRole('button', { name: 'Done' }).click();
  // The mocked answer still says 浮力; the changed name is laid over it, so 密度 stays.
  await expect.element(page.getByRole('heading', { name: '密度' })).toBeVisible();

  await page.getByRole('button', { name: 'Add Content' }).first().click();
  await page.getByRole('button', { name: 'Add text content' }).click();
  await expect.element(page.getByRole('textbox', { name: 'Title' })).toBeVisible();
});

test('who is about to write keeps the field when the editor arrives', async () => {
  // Loaded before the pending promise is queued, so this is the real editor.
  const RichTextInput = await loadRichTextInput();
  const load = Promise.withResolvers<typeof RichTextInput>();
  vi.mocked(loadRichTextInput).mockReturnValueOnce(load.promise);
  await render(AddTextContentModal, { libraryId: 'k2', show: true, onSubmit: vi.fn() });
  const text = page.getByRole('textbox', { name: 'Write something...' });
  // The focus has to be in the plain field before the editor arrives.
  await text.click();
  load.resolve(RichTextInput);
  await load.promise;
  await userEvent.keyboard('F = ρgV');
  // toHaveValue works on form fields only, so it also proves that the plain field was not
  // replaced.
  await expect.element(text).toHaveValue('F = ρgV');
});

test('a text that was not stored comes back', async () => {
  // false says that the text was not stored: title and text must still be there for the second
  // Save.
  const onSubmit = vi.fn().mockResolvedValueOnce(false).mockResolvedValue(true);
  await render(AddTextContentModal, { libraryId: 'k1', show: true, onSubmit });
  await page.getByRole('textbox', { name: 'Title' }).fill('笔记');
  const text = page.getByRole('textbox', { name: 'Write something...' });
  await text.fill('F = ρgV');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => onSubmit.mock.calls.length).toBe(1);
  // By now the editor has taken the place of the plain field.
  await expect.element(text).toHaveTextContent('F = ρgV');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => onSubmit.mock.calls.length).toBe(2);
  expect(onSubmit).toHaveBeenLastCalledWith({ name: '笔记', content: 'F = ρgV' });
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
});

test('who comes second with a text reads the other one, and finds their own words marked later', async () => {
  const file = { id: 'f', name: '浮力.txt' };
  const stored = (content: string) => ({ ...file, data: { content } }) as never;
  // The editor opens with 浮力; by the time of Save the file reads G = mg, as if somebody else had
  // stored that.
  vi.mocked(getFileById).mockResolvedValueOnce(stored('浮力')).mockResolvedValue(stored('G = mg'));
  const editor = { file: file as never, mayWrite: true, onClose: vi.fn(), onSaved: vi.fn() };
  const { unmount } = await render(KnowledgeFileEditor, editor);
  await page.getByRole('textbox', { name: 'Content' }).fill('F = ρgV');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect.element(page.getByText('G = mg')).toBeVisible();
  await page.getByRole('button', { name: 'Keep mine' }).click();
  await expect.element(page.getByText('Unsaved changes')).not.toBeInTheDocument();
  await unmount();
  // A later visit: the file still reads G = mg, and the person's own words must be announced as
  // unsaved.
  await render(KnowledgeFileEditor, editor);
  await expect.element(page.getByText('Unsaved changes')).toBeVisible();
});

test('who leaves while a text is being stored does not find it unsent', async () => {
  const stored = Promise.withResolvers<boolean>();
  const form = { libraryId: 'k3', show: true, onSubmit: () => stored.promise };
  const { unmount } = await render(AddTextContentModal, form);
  const text = page.getByRole('textbox', { name: 'Write something...' });
  await text.fill('F = ρgV');
  await page.getByRole('button', { name: 'Save' }).click();
  await unmount();
  // The save is still pending, so the draft has to stay. It goes once true arrives, even though
  // the form is unmounted by then.
  expect(sessionStorage.getItem('tn.draft-form-text-k3')).toContain('ρgV');
  stored.resolve(true);
  await expect.poll(() => sessionStorage.getItem('tn.draft-form-text-k3')).toBeNull();
});

test('two people of one name are found one after the other', async () => {
  const person = (id: string) => ({ id, name: `Li ${id}`, email: '' });
  vi.mocked(searchUsers).mockResolvedValue({ users: [person('a'), person('b')] });
  await render(AccessControl, {});
  const field = page.getByLabelText('Search users');
  await field.fill('Li');
  await page.getByText('Li a').click();
  await expect.element(field).toHaveValue('');
  // The same word as before: the emptied field must search again and still offer the person not
  // yet chosen.
  await field.fill('Li');
  await expect.element(page.getByText('Li b')).toBeVisible();
});
