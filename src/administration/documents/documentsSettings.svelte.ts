import { storeChanges } from '#administration/form/storeChanges.ts';
import {
  getEmbeddingConfig,
  getRetrievalConfig,
  updateEmbeddingConfig,
  updateRetrievalConfig,
  type EmbeddingConfig,
  type RetrievalConfig,
} from '#api/search.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { changesIn, isSame } from '#base/records.ts';

/** "pdf, docx" as the list that it is, whichever comma somebody types: none belongs to an extension. */
const listOf = (extensions: string[] | string = []) =>
  [extensions]
    .flat()
    .join(',')
    .split(/[\s,，、;；]+/)
    .filter(Boolean);

/** The record as it goes back. */
const recordOf = ({ web: _web, ...stored }: RetrievalConfig) => ({
  ...stored,
  embed_cloud_config: { url: '', key: '', ...stored.embed_cloud_config },
  ALLOWED_FILE_EXTENSIONS: listOf(stored.ALLOWED_FILE_EXTENSIONS),
});

type StoredRetrieval = ReturnType<typeof recordOf>;

const embeddingOf = (stored: EmbeddingConfig): Required<EmbeddingConfig> => ({
  RAG_EMBEDDING_ENGINE: stored.RAG_EMBEDDING_ENGINE!,
  RAG_EMBEDDING_MODEL: stored.RAG_EMBEDDING_MODEL ?? '',
  RAG_EMBEDDING_BATCH_SIZE: stored.RAG_EMBEDDING_BATCH_SIZE ?? 1,
  ENABLE_ASYNC_EMBEDDING: stored.ENABLE_ASYNC_EMBEDDING ?? true,
});

/**
 * How knowledge bases are searched and what may be uploaded. Each of the two records is sent back only if it has
 * arrived: empty fields must not take the place of what is stored.
 */
export class DocumentsSettings {
  retrieval = $state<RetrievalConfig>();
  embedding = $state<Required<EmbeddingConfig> | null>(null);
  /** The service that makes vectors elsewhere. It is stored with the retrieval record. */
  cloud = $state({ url: '', key: '' });
  extensions = $state('');
  isLost = $state(false);
  /** Both as they were loaded, or stored last. */
  #loaded = $state.raw<StoredRetrieval>();
  #loadedEmbedding = $state.raw<Required<EmbeddingConfig> | null>(null);

  /** What is edited and not stored. */
  readonly changes = $derived({
    retrieval: changesIn(this.#edited, this.#loaded),
    embedding: changesIn(this.embedding ?? {}, this.#loadedEmbedding),
  });

  restore = ({ retrieval, embedding }: DocumentsSettings['changes']) => {
    if (this.embedding) Object.assign(this.embedding, embedding);
    const stored = this.#loaded!;
    const embed_cloud_config = { ...stored.embed_cloud_config, ...retrieval.embed_cloud_config };
    this.#takeRetrieval({ ...stored, ...retrieval, embed_cloud_config });
    this.#loaded = stored;
  };

  load = async () => {
    this.isLost = false;
    const token = readSessionToken();
    const [retrieval, embedding] = await Promise.all([
      getRetrievalConfig(token).catch(() => null),
      getEmbeddingConfig(token).catch(() => null),
    ]);
    this.#takeEmbedding(embedding);
    if (!retrieval) return void (this.isLost = true);
    this.#takeRetrieval(recordOf(retrieval));
  };

  #takeRetrieval(stored: StoredRetrieval) {
    const { embed_cloud_config: cloud, ALLOWED_FILE_EXTENSIONS: extensions, ...record } = stored;
    this.#loaded = stored;
    this.extensions = extensions.join(', ');
    this.cloud = cloud;
    this.retrieval = record;
  }

  /** The record with what is edited apart from it. */
  get #edited(): StoredRetrieval {
    return $state.snapshot({
      ...this.retrieval,
      embed_cloud_config: this.cloud,
      ALLOWED_FILE_EXTENSIONS: listOf(this.extensions),
    });
  }

  loadEmbedding = async () =>
    this.#takeEmbedding(await getEmbeddingConfig(readSessionToken()).catch(() => null));

  #takeEmbedding(stored: EmbeddingConfig | null) {
    this.embedding = this.#loadedEmbedding = stored && embeddingOf(stored);
  }

  /** Another engine knows other models. */
  chooseEngine(engine: string) {
    Object.assign(this.embedding!, { RAG_EMBEDDING_ENGINE: engine, RAG_EMBEDDING_MODEL: '' });
  }

  /** The engine in the house needs no name. */
  get lacksModel() {
    const { RAG_EMBEDDING_ENGINE: engine, RAG_EMBEDDING_MODEL: model } = this.embedding!;
    return engine === 'cloud' && !model.trim();
  }

  async saveEmbedding() {
    const token = readSessionToken();
    const edited = $state.snapshot(this.embedding!);
    const stored = await storeChanges({
      edited,
      loaded: this.#loadedEmbedding!,
      read: async () => embeddingOf((await getEmbeddingConfig(token)) ?? {}),
      write: (record) => updateEmbeddingConfig(token, record),
    });
    // Emptied fields show what they stand for, and what was typed meanwhile stays.
    if (isSame(this.embedding, edited)) this.#takeEmbedding(stored);
  }

  async saveRetrieval() {
    const token = readSessionToken();
    const edited = this.#edited;
    const stored = await storeChanges({
      edited,
      loaded: this.#loaded!,
      read: async () => recordOf(await getRetrievalConfig(token)),
      write: (record) => updateRetrievalConfig(token, record),
    });
    if (isSame(this.#edited, edited)) this.#takeRetrieval(stored);
  }
}
