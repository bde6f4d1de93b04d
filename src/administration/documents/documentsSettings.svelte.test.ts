/*
 * Renders the document settings against replaced services and checks which records go back on
 * saving. Retrieval and embedding are stored apart, so one may be refused or missing while the
 * other is still sent. The last test covers the reset of the index, which must wait for its answer
 * and store no settings.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { render } from 'vitest-browser-svelte';
import AdminDocumentsSettings from '#administration/documents/AdminDocumentsSettings.svelte';
import {
  getEmbeddingConfig,
  getRetrievalConfig,
  resetVectorStorage,
  updateEmbeddingConfig,
  updateRetrievalConfig,
} from '#api/search.ts';
import { toast } from '#components/common/toast.ts';
import { switchLocale } from '#locales/i18n.ts';

vi.mock('#api/search.ts', { spy: true });
vi.mock('#components/common/toast.ts', { spy: true });

const cloud = { url: 'https://embed.example/v1', key: '••••••••1' };
/**
 * What is expected back in each save. One field is unknown to the form and must survive; the web
 * part, which the service sends too, must not return.
 */
const retrieval = { TOP_K: 4, later: 1, embed_cloud_config: cloud };

beforeEach(async () => {
  vi.clearAllMocks();
  // The extensions arrive as one string here but are sent back as a list.
  vi.mocked(getRetrievalConfig).mockResolvedValue({
    ...retrieval,
    ALLOWED_FILE_EXTENSIONS: 'pdf,txt',
    web: { on: true },
  });
  vi.mocked(getEmbeddingConfig).mockResolvedValue({
    RAG_EMBEDDING_ENGINE: 'builtin',
    RAG_EMBEDDING_MODEL: 'small',
  });
  vi.mocked(updateEmbeddingConfig).mockResolvedValue(true);
  vi.mocked(updateRetrievalConfig).mockResolvedValue(true);
  vi.mocked(resetVectorStorage).mockResolvedValue(true);
  await switchLocale('en-US');
});

/**
 * The record is the second argument, after the token.
 */
const sent = () => vi.mocked(updateRetrievalConfig).mock.lastCall?.[1];

test('an engine without its model is refused, and the rest is stored', async () => {
  const saveHandler = vi.fn();
  const screen = await render(AdminDocumentsSettings, { saveHandler });
  await screen.getByLabelText('Embedding Model Engine').selectOptions('cloud');
  // Choosing another engine empties the model, and this engine can't do without one. That is what
  // makes the save below refuse the embedding.
  await expect.element(screen.getByLabelText('Embedding Model', { exact: true })).toHaveValue('');
  await screen.getByLabelText('API Base URL').fill('https://other.example/v1');
  // Blanks and all three kinds of comma separate. The empty pieces between them fall away, which
  // leaves pdf, docx, txt and md.
  await screen.getByLabelText('Allowed File Extensions').fill(' pdf ,, docx，txt、md');
  await screen.getByRole('button', { name: 'Save' }).click();

  await expect.poll(() => saveHandler.mock.calls.length).toBe(1);
  expect(toast.error).toHaveBeenCalledExactlyOnceWith('Please enter a valid embedding model');
  expect(updateEmbeddingConfig).not.toHaveBeenCalled();
  expect(sent()).toEqual({
    ...retrieval,
    embed_cloud_config: { ...cloud, url: 'https://other.example/v1' },
    ALLOWED_FILE_EXTENSIONS: ['pdf', 'docx', 'txt', 'md'],
  });
});

test('without an answer about the embedding, what is stored of it stays', async () => {
  // Only the first request gets nothing; a retry receives the answer that is set further down.
  vi.mocked(getEmbeddingConfig).mockResolvedValueOnce(null);
  const screen = await render(AdminDocumentsSettings);
  await screen.getByRole('button', { name: 'Save' }).click();
  await expect.poll(() => sent()?.embed_cloud_config).toEqual(cloud);
  expect(updateEmbeddingConfig).not.toHaveBeenCalled();

  // No engine is chosen yet; nothing is chosen by itself, either.
  vi.mocked(getEmbeddingConfig).mockResolvedValue({ RAG_EMBEDDING_MODEL: 'small' });
  await screen.getByRole('button', { name: 'Retry' }).click();
  await screen.getByRole('button', { name: 'Update Embedding Model' }).click();
  // The batch size of 1 and the asynchronous mode are defaults for fields that the answer lacks.
  // An engine that is undefined passes as well, since toEqual overlooks undefined keys.
  await expect
    .poll(() => vi.mocked(updateEmbeddingConfig).mock.lastCall?.[1])
    .toEqual({
      RAG_EMBEDDING_MODEL: 'small',
      RAG_EMBEDDING_BATCH_SIZE: 1,
      ENABLE_ASYNC_EMBEDDING: true,
    });
});

test('the index counts as reset once the service has done it, and no settings go along', async () => {
  // Held open by hand, so that the test can look at the page between the request and its answer.
  const answer = Promise.withResolvers<boolean>();
  vi.mocked(resetVectorStorage).mockReturnValueOnce(answer.promise);
  const screen = await render(AdminDocumentsSettings);
  await screen.getByRole('button', { name: 'Reset' }).click();
  await screen.getByRole('alertdialog').getByRole('button', { name: 'Reset' }).click();
  await expect.poll(() => vi.mocked(resetVectorStorage).mock.calls.length).toBe(1);
  expect(toast.success).not.toHaveBeenCalled();
  answer.resolve(true);
  // The dialog closes after the answer, so its absence tells that the message can be checked.
  await expect.element(screen.getByRole('alertdialog')).not.toBeInTheDocument();
  expect(toast.success).toHaveBeenCalledWith('Vector database reset');
  expect(updateRetrievalConfig).not.toHaveBeenCalled();
});
