import { fillEmptied } from '#administration/form/fillEmptied.ts';
import {
  getEmbeddingConfig,
  getRetrievalConfig,
  updateEmbeddingConfig,
  updateRetrievalConfig,
  type EmbeddingConfig,
  type RetrievalConfig,
} from '#api/search.ts';
import { readSessionToken } from '#api/sessionToken.ts';

/** "pdf, docx" as the list that it is. */
const listOf = (text: string) =>
  text
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean);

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

  load = async () => {
    this.isLost = false;
    const token = readSessionToken();
    const [retrieval, embedding] = await Promise.all([
      getRetrievalConfig(token).catch(() => null),
      getEmbeddingConfig(token).catch(() => null),
    ]);
    this.#takeEmbedding(embedding);
    if (!retrieval) return void (this.isLost = true);
    const { web: _web, embed_cloud_config: cloud, ...record } = retrieval;
    const { ALLOWED_FILE_EXTENSIONS: extensions = '' } = record;
    this.extensions = Array.isArray(extensions) ? extensions.join(', ') : extensions;
    this.cloud = { url: cloud?.url ?? '', key: cloud?.key ?? '' };
    this.retrieval = record;
  };

  loadEmbedding = async () =>
    this.#takeEmbedding(await getEmbeddingConfig(readSessionToken()).catch(() => null));

  #takeEmbedding(stored: EmbeddingConfig | null) {
    this.embedding = stored && {
      RAG_EMBEDDING_ENGINE: stored.RAG_EMBEDDING_ENGINE!,
      RAG_EMBEDDING_MODEL: stored.RAG_EMBEDDING_MODEL ?? '',
      RAG_EMBEDDING_BATCH_SIZE: stored.RAG_EMBEDDING_BATCH_SIZE ?? 1,
      ENABLE_ASYNC_EMBEDDING: stored.ENABLE_ASYNC_EMBEDDING ?? true,
    };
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
    fillEmptied(this.embedding!, await updateEmbeddingConfig(readSessionToken(), this.embedding!));
  }

  async saveRetrieval() {
    const stored = await updateRetrievalConfig(readSessionToken(), {
      ...this.retrieval,
      embed_cloud_config: this.cloud,
      ALLOWED_FILE_EXTENSIONS: listOf(this.extensions),
    });
    fillEmptied(this.retrieval!, stored);
  }
}
