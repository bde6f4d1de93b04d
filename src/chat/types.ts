import type { ResourceRecord } from '#api/resources.ts';

/**
 * A chat's conversation. Every question asked anew and every further answer is a branch; the chat
 * shows one way through it, from a root down to `currentId`. Trees and messages are never changed
 * in place: a change gives a new tree with new records for the messages it touched, and only for these.
 */
export interface MessageTree {
  messages: Record<string, ChatMessage>;
  /** Last message of the branch on screen; null for an empty chat. */
  currentId: string | null;
}

/** Fields that this client does not know pass through unchanged. */
export interface ChatMessage {
  id: string;
  parentId: string | null;
  childrenIds: string[];
  role: string;
  content: string;
  files?: ComposerFile[];
  /** Unix seconds. */
  timestamp?: number;

  // A question

  /** The models it was sent to. */
  models?: string[];
  user?: string;

  // An answer

  model?: string;
  modelName?: string;
  /** The model's place among those asked. */
  modelIdx?: number;
  /** Absent or false while the answer is being produced. */
  done?: boolean;
  error?: MessageError | true;
  sources?: SourceEntry[];
  /** Only in older chats. */
  citations?: SourceEntry[];
  statusHistory?: StatusEntry[];
  /** Only in older chats. */
  status?: StatusEntry;
  code_executions?: CodeExecution[];
  usage?: unknown;
  /** The model that really answered, when the service chose one. */
  selectedModelId?: string;
  followUps?: string[];
  /** Addresses of pages shown below the answer. */
  embeds?: string[];
  favorite?: boolean;
  /** Nothing came for too long; what had arrived is kept. */
  interrupted?: boolean;
  /** The text before an edit, or before the service changed it. */
  originalContent?: string;
  merged?: MergedResult;
  info?: unknown;
  [field: string]: unknown;
}

export interface MessageError {
  content: string;
  /** The same, where the service has worded it for the person. */
  display_text?: string;
}

export interface MergedResult {
  status: boolean;
  content: string;
  /** Unix seconds; only in older chats. */
  timestamp?: number;
}

export interface SourceEntry {
  source?: { id?: string; name?: string; url?: string; [field: string]: unknown };
  document: unknown[];
  /** One record for each document. */
  metadata: { source: string; name?: string; [field: string]: unknown }[];
  distances: unknown[];
  [field: string]: unknown;
}

/** One step on the way to an answer. */
export interface StatusEntry {
  action?: string;
  description?: string;
  query?: string;
  queries?: string[];
  items?: unknown[];
  urls?: unknown[];
  count?: number;
  done?: boolean;
  hidden?: boolean;
  [field: string]: unknown;
}

export interface CodeExecution {
  id: string;
  name?: string;
  language?: string;
  code?: string;
  result?: { output?: string; error?: string; files?: { name: string; url: string }[] };
  [field: string]: unknown;
}

/** Something that goes along with a question. */
export interface ComposerFile {
  /** "file", "image", "text", "collection", "folder", "chat"; in older messages also "doc" and "note". */
  type: string;
  /** The uploaded file; empty until it is there. */
  file?: ResourceRecord | '' | null;
  id?: string | null;
  /** A picture's data URL, an uploaded file's id, or a web address. */
  url?: string;
  name?: string;
  collection_name?: string;
  /** "uploading", "uploaded" or "processed". */
  status?: string;
  size?: number;
  error?: string;
  /** Names the entry while it has no id yet, also after its message was sent. */
  itemId?: string;
  content_type?: string;
  content?: string;
  [field: string]: unknown;
}

/** A chat as the service stores it. */
export interface ChatRecord {
  id?: string;
  title: string;
  models: string[];
  system?: string;
  params: ChatParams;
  history: MessageTree;
  /** The branch on screen once more, as a plain list. */
  messages?: ChatMessage[];
  tags?: string[];
  files: ComposerFile[];
  /** Milliseconds. */
  timestamp?: number;
  [field: string]: unknown;
}

export interface ChatParams {
  stream_response?: boolean | null;
  /** Texts that end an answer, separated by commas. */
  stop?: string | null;
  [param: string]: unknown;
}

/** One update of an answer, however it arrived. */
export interface CompletionChunk {
  done?: boolean;
  choices?: { delta?: { content?: string }; message?: { content?: string } }[];
  /** Replaces the whole text. */
  content?: string;
  sources?: SourceEntry[];
  selected_model_id?: string;
  error?: unknown;
  usage?: unknown;
}

export interface ConversationEvent {
  chat_id: string;
  message_id?: string;
  data?: { type?: string; data?: unknown };
}

/** A question that the service asks in the middle of an answer. */
export interface EventDialog {
  /** Who wants to know. */
  answerId: string;
  title: string;
  message: string;
  /** Absent when yes or no is enough. */
  input?: { placeholder: string; value: string };
  /** Sends the answer: the text typed, true for a plain yes, false for a refusal. */
  reply: (answer: string | boolean) => void;
}
