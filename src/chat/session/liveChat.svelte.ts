import type { Socket } from 'socket.io-client';
import { get } from 'svelte/store';
import { getChatById } from '#api/conversations.ts';
import { getTaskIdsByChatId, stopTask } from '#api/jobs.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { beforeSessionEnd, onSessionEnd } from '#app/endSession.ts';
import { socket } from '#app/stores.ts';
import { normalizeChatRecord } from '#chat/record/recordRepair.ts';
import { AnswerDelivery, failureText } from '#chat/session/answerDelivery.ts';
import { AnswerRuns, type AnswerRun } from '#chat/session/answerRuns.svelte.ts';
import type { Clock } from '#chat/session/clock.ts';
import { ComposerState } from '#chat/session/composerState.svelte.ts';
import { applyConversationEvent, type Reply } from '#chat/session/conversationEvents.ts';
import { StallWatchdog } from '#chat/session/stallWatchdog.ts';
import { StoredChat } from '#chat/session/storedChat.svelte.ts';
import type { ChatMessage, ConversationEvent, EventDialog } from '#chat/types.ts';
import { toast } from '#components/common/toast.ts';
import { onChatPlaced } from '#conversations/chatLists.ts';
import { i18n } from '#locales/i18n.ts';

/**
 * What the page does for the chat it shows. All of it may be missing: a chat whose page is gone, or
 * was never there, goes on by itself. What scrolls does so once the view has updated.
 */
export interface ChatView {
  /** Called only while the reader follows the end of the conversation. */
  scrollToBottom?(behavior: ScrollBehavior): void;
  scrollToMessage?(messageId: string): void;
  /** The composer's own `setText`; `composer.prompt` has the text already. */
  setText?(text: string, options: { focus?: boolean; processVariables?: boolean }): unknown;
  readAloud?(answerId: string): void;
  /** The answer is complete and reported. */
  onAnswerDone?(answer: ChatMessage): void;
  /** The chat has got its id. */
  onNamed?(): void;
}

/** Chats that a page shows, or that still have something on its way. Without an id: a new one's files. */
export const liveChats = new Map<string, LiveChat>();
beforeSessionEnd(() => Promise.all([...liveChats.values()].map((chat) => chat.secure())));
onSessionEnd(() => liveChats.clear());
onChatPlaced((listed) => liveChats.get(listed.id)?.notePlace(listed));

/** A chat with answers on their way: how they arrive, fall silent, are stopped and are left behind. */
export class LiveChat extends StoredChat {
  /** The unsent message. */
  readonly composer = new ComposerState(this);
  /** The model picked with "@" alone, else the selected ones. */
  readonly effectiveModels: string[] = $derived(
    this.composer.atSelectedModel ? [this.composer.atSelectedModel.id] : this.selectedModels,
  );

  /** A merged answer is being written. */
  generating = $state(false);
  readonly runs = new AnswerRuns();
  /** Tasks of the service that still work on answers of this chat. */
  readonly taskIds: string[] = $derived(this.runs.taskIds);
  /** Something can be stopped, and no question can be sent. */
  readonly running: boolean = $derived(this.generating || this.runs.any);

  /** The reader follows the end of the conversation. */
  autoScroll = $state(true);
  scrolledAwayWhileStreaming = false;
  /** Shown as a confirmation; `dialog.reply` answers and closes it. */
  dialog = $state.raw<EventDialog | null>(null);
  /** The last question that was answered in words, with these. */
  #answered: EventDialog | undefined;

  view: ChatView = {};
  /** A page shows this chat. */
  onScreen = false;
  readonly delivery = new AnswerDelivery(this);
  readonly watchdog: StallWatchdog;
  protected merge: AbortController | undefined;
  #socket: Socket | null = null;
  #release = () => {};
  #errands = 0;
  /** The connection was lost, and events with it. */
  #wasCut = false;

  constructor(id: string, clock: Clock) {
    super(id, clock);
    this.watchdog = new StallWatchdog(clock, {
      // While the service waits for the person, nobody waits for the service.
      isWaiting: () => this.runs.any && !this.dialog,
      onWaiting: () => {
        const text = 'Still waiting for a response… You can stop and retry.';
        this.tell('info', get(i18n).t(text));
      },
      onSilence: () => {
        const canAsk = this.taskIds.length > 0 && !this.temporary;
        if (canAsk) void this.catchUp();
        return canAsk;
      },
      onStall: () => this.#interrupt(),
    });
  }

  // Coming and going

  enter(view: ChatView = {}) {
    this.view = view;
    this.onScreen = true;
    if (this.id) liveChats.set(this.id, this);
    else if (liveChats.get('') === this) liveChats.delete('');
    this.#release();
    this.#release = socket.subscribe((next) => this.#listen(next));
    if (this.runs.any) this.watch();
  }

  /** Silence matters to whoever looks on; a left chat simply waits. */
  watch() {
    if (this.onScreen) this.watchdog.start();
  }

  /**
   * The page has moved on. Streams that it read end, and what arrived is saved; the service goes on
   * with its tasks, and this chat with it until nothing is on its way any more.
   */
  leave(view = this.view) {
    // Another page may have taken the chat over.
    if (!this.onScreen || view !== this.view) return;
    this.onScreen = false;
    this.view = {};
    this.watchdog.stop();
    this.composer.flushDraft();
    this.merge?.abort();
    for (const run of this.runs.all) if (run.abort) this.#end(run, 'stopped');
    // Of a temporary chat nothing is kept, and one that has begun is no new one.
    const { isKept, isUploading } = this.composer;
    const isNew = !this.id && !this.branch.length;
    if (isNew && isKept && isUploading) liveChats.set('', this);
    this.retire();
  }

  /** The window may close at any moment. Done when what is on its way has arrived, or can't. */
  secure(): Promise<void> {
    this.composer.flushDraft();
    this.delivery.flushAll();
    // An answer that is being reported is not saved yet.
    if (this.saves.busy || this.#errands || this.runs.all.some(({ abort }) => abort))
      this.saveSoon();
    return this.saves.settled();
  }

  /** The chat has been deleted: nothing of it is written any more. */
  discard() {
    this.forget();
    if (this.onScreen) this.composer.handOnDraft();
    this.merge?.abort();
    this.dialog?.reply(false);
    for (const run of this.runs.all) this.runs.end(run, 'stopped');
    this.retire();
  }

  /** Work that keeps a left chat alive until it is done. */
  async errand(work: () => Promise<void>) {
    this.#errands += 1;
    try {
      await work();
    } finally {
      this.#errands -= 1;
      this.retire();
    }
  }

  get busy(): boolean {
    return this.running || this.saves.busy || this.#errands > 0 || this.composer.isUploading;
  }

  protected onSaved() {
    this.retire();
  }

  protected onNamed() {
    if (this.onScreen || this.busy) liveChats.set(this.id, this);
    // A new chat that is on screen by now has taken over the draft of this one.
    if (this.onScreen) this.composer.moveDraft(this.formerId);
    this.view.onNamed?.();
  }

  /** A left chat on which nothing is on its way any more needs no place here. */
  retire() {
    if (this.onScreen || this.busy) return;
    this.composer.flushDraft();
    this.#release();
    this.#listen(null);
    if (liveChats.get(this.id) === this) liveChats.delete(this.id);
  }

  // The live connection

  #listen(next: Socket | null) {
    const listeners = {
      'tarnis:conversation': this.#onEvent,
      connect: this.#onConnect,
      disconnect: this.#onCut,
    };
    for (const [name, listener] of Object.entries(listeners)) {
      this.#socket?.off(name, listener);
      next?.on(name, listener);
    }
    this.#socket = next;
  }

  #onEvent = (event: ConversationEvent, reply?: Reply) => {
    const { chat_id, message_id } = event;
    if (!chat_id || ![this.id, this.formerId].includes(chat_id)) return;
    if (!message_id || this.history.messages[message_id])
      return void applyConversationEvent(this, event, reply);
    // Another window has asked, unless the answer was deleted here.
    if (this.runs.wasStopped(message_id)) return;
    void this.catchUp();
  };

  #onCut = () => {
    this.#wasCut = true;
  };

  /** What was sent while the connection was down is lost to this page, but not to the service. */
  #onConnect = () => {
    if (this.#wasCut || this.taskIds.length) this.onOnline();
    this.#wasCut = false;
  };

  /** The service can be reached again. */
  onOnline() {
    this.saves.tryAgain();
    void this.catchUp();
  }

  /** Reads what the service has by now: of answers on their way, and of what other windows did. */
  async catchUp() {
    if (!this.id || this.temporary || this.loading || this.loadError || this.deleted) return false;
    this.news ??= this.#readNews().finally(() => (this.news = undefined));
    return this.news;
  }

  async #readNews(tries = 5): Promise<boolean> {
    const token = readSessionToken();
    // A task that begins while the service answers may be missing in its list.
    const begun = this.taskIds;
    const answered = await Promise.all([
      getChatById(token, this.id),
      getTaskIdsByChatId(token, this.id),
    ]).catch(() => null);
    const chat = answered && normalizeChatRecord(answered[0].chat);
    if (!chat) return false;
    // A save of this window was faster: what it has stored is missing here.
    if (this.isOutdated(answered[0])) return tries > 1 && this.#readNews(tries - 1);
    const { history } = chat;
    const taskIds = answered[1]?.task_ids ?? [];
    this.delivery.flushAll();
    const before = this.history.messages;
    this.join(answered[0], chat);
    this.#followTasks(taskIds, { elsewhere: true });
    // Stop may have been lost on its way.
    for (const taskId of taskIds)
      if (this.runs.endedTasks.has(taskId) && !this.taskIds.includes(taskId))
        void stopTask(token, taskId).catch(() => {});
    for (const run of this.runs.all.filter(({ taskId }) => taskId && begun.includes(taskId))) {
      const answer = history.messages[run.answerId];
      const known = before[run.answerId]?.content ?? '';
      if (answer?.content?.length > known.length) this.watchdog.touch();
      if (taskIds.includes(run.taskId!)) continue;
      if (answer?.error) this.delivery.fail(run.answerId, answer.error);
      else if (answer?.done && !answer.interrupted) void this.delivery.finish(run.answerId);
      else this.#interrupt([run]);
    }
    return true;
  }

  async load(): Promise<boolean> {
    const listed = getTaskIdsByChatId(readSessionToken(), this.id).catch(() => null);
    if (!(await super.load())) return false;
    const tasks = await listed;
    this.#followTasks(tasks?.task_ids ?? []);
    // Nobody writes on: what is there ends in the middle.
    const brokenOff = this.unfinished.filter((id) => tasks && !this.isRunning(id));
    for (const id of brokenOff) this.change(id, { interrupted: true });
    return true;
  }

  /** Tasks that this window did not start belong to the newest unfinished answers. */
  #followTasks(taskIds: string[], { elsewhere = false } = {}) {
    const known = [...this.taskIds, ...this.runs.endedTasks];
    const started = taskIds.filter((id) => !known.includes(id));
    const writing = this.unfinished.slice(-started.length);
    for (const [place, taskId] of started.entries()) {
      const answerId = writing[place] ?? (elsewhere ? null : (this.history.currentId ?? ''));
      if (answerId === null) continue;
      const run = this.runs.start(answerId, []);
      run.elsewhere = elsewhere;
      this.runs.setTask(run, taskId);
    }
    if (started.length) this.watch();
  }

  protected isRunning(answerId: string): boolean {
    return Boolean(this.runs.of(answerId));
  }

  // Ending answers

  /** Ends every running answer and keeps what has arrived. */
  async stopResponse() {
    this.merge?.abort();
    this.watchdog.stop();
    const runs = [...this.runs.all];
    for (const run of runs) this.#end(run, 'stopped');
    this.follow();
    for (const { taskId } of runs)
      if (taskId)
        await stopTask(readSessionToken(), taskId).catch((failure) =>
          this.tell('error', failureText(failure)),
        );
  }

  /** The service has ended a task: stopped here, or in another window. */
  onCancelled(answerId: string) {
    const run = this.runs.of(answerId);
    if (run) this.#end(run, 'stopped');
    // Another window may let the answer go on.
    this.runs.forgetStop(answerId);
  }

  /** Answers that were deleted need no more words. */
  protected endDeleted() {
    if (this.dialog && !this.history.messages[this.dialog.answerId]) this.dialog.reply(false);
    for (const run of this.runs.all) {
      if (!run.answerId || this.history.messages[run.answerId]) continue;
      this.runs.end(run, 'stopped');
      if (run.taskId) void stopTask(readSessionToken(), run.taskId).catch(() => {});
    }
  }

  #end(run: AnswerRun, end: 'stopped' | 'stalled') {
    // The window that has asked saves it.
    if (run.elsewhere) return void this.delivery.finish(run.answerId);
    this.delivery.flush(run.answerId);
    this.runs.end(run, end);
    this.endQuestion(run.answerId);
    this.change(run.answerId, { done: true, ...(end === 'stalled' ? { interrupted: true } : {}) });
    this.saveSoon();
  }

  /** The line is dead: what has arrived stays, and says that it is not all. */
  breakOff(run: AnswerRun) {
    this.#interrupt([run]);
  }

  #interrupt(runs = [...this.runs.all]) {
    if (!runs.length) return;
    for (const run of runs) {
      this.#end(run, 'stalled');
      // Nobody asked for this, so nobody hears that it failed.
      if (run.taskId) void stopTask(readSessionToken(), run.taskId).catch(() => {});
    }
    const hasWords = runs.some(({ answerId }) => this.history.messages[answerId]?.content);
    const text = hasWords
      ? 'Generation interrupted — partial answer kept. You can retry.'
      : 'No answer arrived. Try again.';
    this.tell('warning', get(i18n).t(text));
  }

  // Towards the person

  /** A chat that is not on screen keeps quiet: what happened to its answers stands in them. */
  tell(kind: keyof typeof toast, text: string) {
    if (this.onScreen) toast[kind](text);
  }

  follow(behavior: ScrollBehavior = 'auto') {
    if (this.autoScroll) this.view.scrollToBottom?.(behavior);
  }

  async refreshRow() {
    this.row = await getChatById(readSessionToken(), this.id).catch(() => this.row);
  }

  /** Puts a question of the service to the person. Unseen questions stay open for other windows. */
  ask(dialog: EventDialog) {
    if (!this.onScreen) return;
    const { input } = dialog;
    const reply = (answer: string | boolean) => {
      this.dialog = null;
      if (input && typeof answer === 'string')
        this.#answered = { ...dialog, input: { ...input, value: answer } };
      dialog.reply(answer);
      if (this.runs.any) this.watch();
    };
    const { dialog: open } = this;
    const isSame = (known?: EventDialog | null) =>
      (['answerId', 'title', 'message'] as const).every(
        (field) => known?.[field] === dialog[field],
      );
    // Put again after the connection was lost, it keeps what has been typed, or what was answered in vain.
    if (open && isSame(open)) open.reply = reply;
    else {
      open?.reply(false);
      this.dialog = {
        ...dialog,
        input: isSame(this.#answered) ? this.#answered?.input : input,
        reply,
      };
    }
  }

  /** An answer that goes on, or is over, waits for nobody. */
  endQuestion(answerId: string) {
    if (this.dialog?.answerId === answerId) this.dialog.reply(false);
  }
}
