import type { ConversationRow } from '#api/conversations.ts';
import { systemClock, type Clock } from '#chat/clock.ts';
import { ComposerState } from '#chat/composerState.svelte.ts';
import type {
  ChatMessage,
  ChatParams,
  ComposerFile,
  EventDialog,
  MessageTree,
} from '#chat/types.ts';

/**
 * What the page does for the session it shows. All of it may be missing: a session whose page is
 * gone, or was never there, goes on by itself.
 */
export interface ChatView {
  /** Called only while the reader follows the end of the conversation. */
  scrollToBottom?(behavior: ScrollBehavior): void;
  scrollToMessage?(messageId: string): void;
  /** The composer's own `setText`; without it the text goes into `composer.prompt` alone. */
  setText?(text: string, options: { focus?: boolean; processVariables?: boolean }): unknown;
  readAloud?(answerId: string): void;
  /** The answer is complete, reported and on its way to the service. */
  onAnswerDone?(answer: ChatMessage): void;
  /** The chat has just got its id on the service: time to change the address. */
  onStored?(chatId: string): void;
}

/**
 * One chat: its conversation, its files and settings, its unsent message and its running answers.
 * It works without components; `Chat` only shows it. Another chat is another session, and what a
 * left session still receives stays with it. `ChatPage` opens and leaves sessions.
 *
 * Reading: `history`, `branch` and all lists are replaced, never changed in place, and a message
 * that did not change keeps its record. So `$derived(session.history.messages[id])` in a row renders
 * that row again only when its own message changes.
 *
 * Writing: only through the methods. Those that can be refused (`submitPrompt`, `editMessage`)
 * say whether they took what was typed; what went wrong has then been told to the person already.
 */
export class ChatSession {
  // Who it is

  /** Empty until the first question is sent; begins with "local:" in a temporary chat. */
  id = $state('');
  title = $state('');
  /** The service's row as last seen, with `folder_id`. */
  row = $state.raw<ConversationRow | null>(null);

  // What was said

  history = $state.raw<MessageTree>({ messages: {}, currentId: null });
  /** The messages on screen, from the first question down to `history.currentId`. */
  readonly branch: ChatMessage[] = $derived([]);
  readonly current: ChatMessage | undefined = $derived(this.branch.at(-1));

  // What goes with every question

  /** An empty id is a place where no model is chosen. */
  selectedModels = $state.raw<string[]>(['']);
  chatFiles = $state.raw<ComposerFile[]>([]);
  chatParams = $state.raw<ChatParams>({});
  /** The unsent message: bind the composer's `prompt`, `files`, `selectedFilterIds`, `atSelectedModel` to it. */
  readonly composer: ComposerState;
  /** The model picked with "@" alone, else the selected ones. */
  readonly effectiveModels: string[] = $derived([]);

  // What is going on

  loading = $state(false);
  /** Why the chat could not be opened; `load()` tries again. */
  loadError = $state('');
  /** Tasks of the service that are still working on answers of this chat. */
  readonly taskIds: string[] = $derived([]);
  /** A merged answer is being written. */
  generating = $state(false);
  /** Something can be stopped, and no question can be sent. */
  readonly running: boolean = $derived(false);
  /** The reader follows the end of the conversation. */
  autoScroll = $state(true);
  /** Shown as a confirmation; answer with `dialog.reply`, then it closes. */
  dialog = $state.raw<EventDialog | null>(null);

  view: ChatView = {};

  constructor(
    options: { id?: string; selectedModels?: string[]; view?: ChatView; clock?: Clock } = {},
  ) {
    this.id = options.id ?? '';
    this.selectedModels = options.selectedModels ?? [''];
    this.view = options.view ?? {};
    this.composer = new ComposerState(this, options.clock ?? systemClock);
  }

  /** Lives on the service only once it is saved there. */
  get temporary(): boolean {
    return notBuilt();
  }

  /** Reads the chat from the service. A failure stands in `loadError`. */
  load(): Promise<boolean> {
    return notBuilt();
  }

  /** The page has moved on: streams end, what arrived is saved, nothing is shown any more. */
  release(): void {
    notBuilt();
  }

  // Asking

  /** Sends the composer's text and files as a new question. False: refused, everything stays as it was. */
  submitPrompt(text: string): boolean {
    return notBuilt(text);
  }

  /** Adds a question below a message and sends it: follow-up suggestions. */
  submitMessage(parentId: string | null, text: string): Promise<void> {
    return notBuilt(parentId, text);
  }

  /** Asks again for the answer's question; the instruction is sent along, but not kept. */
  regenerateResponse(answer: { id: string }, instruction?: string | null): Promise<void> {
    return notBuilt(answer, instruction);
  }

  /** Lets the model go on where the answer on screen stopped. */
  continueResponse(): Promise<void> {
    return notBuilt();
  }

  /** Has several answers joined into one, which grows in the `merged` of the answer named. */
  mergeResponses(answerId: string, texts: string[]): Promise<void> {
    return notBuilt(answerId, texts);
  }

  /** Ends every running answer and keeps what has arrived. */
  stopResponse(): Promise<void> {
    return notBuilt();
  }

  // Changing the conversation. All of these save.

  /** Shows the version at `index` (from 0, kept in range) of the message, down to its newest end. */
  gotoMessage(message: { id: string }, index: number): void {
    notBuilt(message, index);
  }
  showPreviousMessage(message: { id: string }): void {
    notBuilt(message);
  }
  showNextMessage(message: { id: string }): void {
    notBuilt(message);
  }
  /** Shows the newest branch through the message; through the last root for null. */
  showMessage(message: { id: string | null }, force = false): void {
    notBuilt(message, force);
  }

  /**
   * `submit`: a question is asked again in its new form, an answer gets a copy beside it. Else the
   * message itself changes. False: refused; the edit box stays open with the text.
   */
  editMessage(
    id: string,
    change: { content: string; files?: ComposerFile[] },
    submit = true,
  ): boolean {
    return notBuilt(id, change, submit);
  }
  /** Replaces a message whole. */
  saveMessage(id: string, message: ChatMessage): void {
    notBuilt(id, message);
  }
  /** A question goes with its answers, an answer alone. What followed stays, below what remains. */
  deleteMessage(id: string): void {
    notBuilt(id);
  }
  /** Appends finished messages below one another. */
  addMessages(addition: {
    modelId: string;
    parentId: string | null;
    messages: { role: string; content: string }[];
  }): void {
    notBuilt(addition);
  }
  /** Adds a question and a place for an answer to be written by hand. */
  createMessagePair(text: string): void {
    notBuilt(text);
  }
  /** Saves what a view has changed through `saveMessage`. */
  updateChat(): Promise<void> {
    return notBuilt();
  }

  /** Makes a temporary chat a stored one. */
  saveTemporaryChat(): Promise<void> {
    return notBuilt();
  }

  /** Tells where the reader is; call it on scrolling, once a frame. */
  onScroll(area: { scrollTop: number; scrollHeight: number; clientHeight: number }): void {
    notBuilt(area);
  }
}

function notBuilt(..._given: unknown[]): never {
  throw new Error('The chat session is being built');
}
