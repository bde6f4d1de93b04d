import { get } from 'svelte/store';
import { ownWordsOf, toErrorMessage } from '#api/errorText.ts';
import { asRecord } from '#base/records.ts';
import { textOf } from '#chat/record/messageText.ts';
import { normalizeFollowUps } from '#chat/record/textPreparation.ts';
import type { LiveChat } from '#chat/session/liveChat.svelte.ts';
import type {
  ChatMessage,
  CodeExecution,
  CompletionChunk,
  ConversationEvent,
  SourceEntry,
  StatusEntry,
} from '#chat/types.ts';
import { refreshChats, refreshTags } from '#conversations/chatLists.ts';
import { i18n } from '#locales/i18n.ts';

export type Reply = (answer: string | boolean) => void;

/** These write the answer itself. After Stop they come too late. */
const WRITING = new Set([
  'status',
  'chat:completion',
  'chat:message:delta',
  'message',
  'chat:message',
  'replace',
  'chat:message:error',
]);

/** Brings one event of the live connection into the chat that it names. Unknown types change nothing. */
export async function applyConversationEvent(
  session: LiveChat,
  { message_id: answerId = '', data: event }: ConversationEvent,
  reply?: Reply,
) {
  const answer = session.history.messages[answerId];
  const type = event?.type ?? '';
  if (!answer || (WRITING.has(type) && session.runs.wasStopped(answerId))) return;
  session.watchdog.touch();
  if (WRITING.has(type) && type !== 'status') session.endQuestion(answerId);
  const data = asRecord(event?.data);
  const change = (fields: Partial<ChatMessage>) => session.change(answerId, fields);

  switch (type) {
    case 'chat:completion':
      return session.delivery.apply(answerId, data as CompletionChunk);
    case 'chat:message:delta':
    case 'message':
      return session.delivery.append(answerId, textOf(data.content));
    case 'chat:message':
    case 'replace':
      return session.delivery.replace(answerId, textOf(data.content));
    case 'chat:message:error': {
      const error = asRecord(data.error);
      const words = ownWordsOf(error) ? error : error.content || error.message;
      return session.delivery.fail(answerId, words || data.error);
    }
    case 'chat:tasks:cancel':
      return session.onCancelled(answerId);

    case 'status':
      return change({ statusHistory: [...(answer.statusHistory ?? []), data as StatusEntry] });
    case 'source':
    case 'citation':
      if (data.type === 'code_execution')
        return change({ code_executions: withRun(answer.code_executions, data as CodeExecution) });
      return change({ sources: [...(answer.sources ?? []), event?.data as SourceEntry] });
    case 'chat:message:files':
    case 'files':
      return change({ files: data.files as ChatMessage['files'] });
    case 'chat:message:embeds':
    case 'embeds':
      return change({ embeds: data.embeds as string[] });
    case 'chat:message:favorite':
      return change({ favorite: data.favorite as boolean });
    case 'chat:message:follow_ups':
      change({ followUps: normalizeFollowUps(data.follow_ups) });
      return session.follow('smooth');

    case 'chat:title':
      session.title = textOf(event?.data);
      return refreshChats();
    case 'chat:tags':
      await Promise.all([session.refreshRow(), refreshTags()]);
      return;

    case 'notification':
      return notify(session, textOf(data.type), textOf(data.content));
    case 'confirmation':
    case 'input': {
      const input = { placeholder: textOf(data.placeholder), value: textOf(data.value) };
      return session.ask({
        answerId,
        title: textOf(data.title),
        message: textOf(data.message),
        ...(type === 'input' ? { input } : {}),
        reply: (answered) => reply?.(answered),
      });
    }
  }
}

/** A run that is reported again takes its old place. */
function withRun(runs: CodeExecution[] = [], run: CodeExecution): CodeExecution[] {
  const known = runs.some(({ id }) => id === run.id);
  return known ? runs.map((old) => (old.id === run.id ? run : old)) : [...runs, run];
}

function notify(session: LiveChat, type: string, content: string) {
  const kind = type === 'success' || type === 'error' || type === 'warning' ? type : 'info';
  const text = kind === 'error' ? get(i18n).t(toErrorMessage(content, content)) : content;
  session.tell(kind, text);
}
