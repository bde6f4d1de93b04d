/*
 * Closes the model editor halfway through changing a copy, opens it again without a model and
 * checks what it then submits.
 */
import { expect, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import { getModels, type ModelRecord } from '#api/assistants.ts';
import ModelEditor from '#models/ModelEditor.svelte';

vi.mock('$app/navigation', () => ({ beforeNavigate() {}, goto: vi.fn() }));
vi.mock('#api/assistants.ts', { spy: true });

test('a copy that was being changed comes back whole, without the file that was on its way', async () => {
  vi.mocked(getModels).mockResolvedValue([]);
  const copy = {
    id: 'tutor-clone',
    name: 'Tutor (Clone)',
    base_model_id: 'tutor',
    meta: {
      knowledge: [
        { id: 'k', name: 'Notes' },
        { name: 'Late', status: 'uploading' },
      ],
    },
    params: { system: 'Ask first' },
  } as unknown as ModelRecord;
  const onSubmit = vi.fn().mockResolvedValue(undefined);
  const { unmount } = await render(ModelEditor, { model: copy, onSubmit });
  await page.getByLabelText('Model Name').fill('Guide');
  await unmount();

  // No model is passed this time, so the name and the system prompt can only come from what the
  // first editor left behind.
  await render(ModelEditor, { onSubmit });
  await expect.element(page.getByLabelText('Model Name')).toHaveValue('Guide');
  await page.getByRole('button', { name: 'Save & Create' }).click();
  // The id is the slug of the new name. `toMatchObject` compares an array's length too, so the
  // single item shows that the unfinished upload is gone.
  expect(onSubmit.mock.calls[0][0]).toMatchObject({
    id: 'guide',
    meta: { knowledge: [{ id: 'k' }] },
    params: { system: 'Ask first' },
  });
});
