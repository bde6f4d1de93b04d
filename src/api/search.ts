import { SEARCH_API_BASE } from '#api/origin.ts';
import { path, tokenClient } from '#api/request.ts';

const search = tokenClient({ base: SEARCH_API_BASE, alwaysAuthorize: true });

/** How files are turned into what can be searched. */
export interface EmbeddingConfig {
  RAG_EMBEDDING_ENGINE?: 'builtin' | 'cloud';
  RAG_EMBEDDING_MODEL?: string;
  RAG_EMBEDDING_BATCH_SIZE?: number | null;
  ENABLE_ASYNC_EMBEDDING?: boolean;
}

/** How knowledge bases are searched, and what may be uploaded. Fields that the client does not know travel back. */
export interface RetrievalConfig {
  ENABLE_RAG_HYBRID_SEARCH?: boolean;
  TOP_K?: number | null;
  RAG_TEMPLATE?: string;
  ALLOWED_FILE_EXTENSIONS?: string[] | string;
  /** Megabytes. */
  FILE_MAX_SIZE?: number | null;
  FILE_MAX_COUNT?: number | null;
  FILE_IMAGE_COMPRESSION_WIDTH?: number | null;
  FILE_IMAGE_COMPRESSION_HEIGHT?: number | null;
  embed_cloud_config?: { url?: string; key?: string };
  [key: string]: unknown;
}

export const getRetrievalConfig = (token: string) =>
  search.get<RetrievalConfig>(token, path`/config`);

export const updateRetrievalConfig = (token: string, config: RetrievalConfig) =>
  search.post(token, path`/config/update`, config);

export const getEmbeddingConfig = (token: string) =>
  search.get<EmbeddingConfig | null>(token, path`/embedding`);

export const updateEmbeddingConfig = (token: string, config: EmbeddingConfig) =>
  search.post(token, path`/embedding/update`, config);

/** Empties the index that knowledge bases are searched by, until they are indexed anew. */
export const resetVectorStorage = (token: string) => search.post(token, path`/vectors/reset`);
