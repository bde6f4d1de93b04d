/*
 * Takes a question to the models and brings their answers back into the conversation. `askModels`
 * adds the empty answers, waits until the chat is saved, and then runs `askModel` for them in
 * parallel. That one either reads a stream itself through `readStream` or hands the request over
 * in `submit`. Text and failures go through `session.delivery`, and `run.end` is checked again
 * after several waits, because an answer can be ended meanwhile. `reportCompletion` deals with an
 * answer that is complete and merges what the service changed.
 */
import { get } from 'svelte/store';
import type { CatalogModel } from '#api/assistants.ts';
import { isImageEntry } from '#api/fileAddress.ts';
import { streamChatCompletion, submitChatCompletion } from '#api/inference.ts';
import { chatCompleted, stopTask } from '#api/jobs.ts';
import { getAndUpdateUserLocation } from '#api/people.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { createCloudTextStream } from '#api/streams.ts';
import { whenConnected } from '#app/realtime.ts';
import { config, models, settings, socket, user } from '#app/stores.ts';
import { asRecord, parseJson } from '#base/records.ts';
import { appendMessage, collectBranchMessages, newMessage } from '#chat/record/messageTree.ts';
import type { AnswerRun } from '#chat/session/answerRuns.svelte.ts';
import {
  completionRequest,
  streamRequest,
  wantsStreaming,
  type AskedMessage,
  type Asking,
} from '#chat/session/completionRequest.ts';
import type { LiveChat } from '#chat/session/liveChat.svelte.ts';
import type { CompletionChunk } from '#chat/types.ts';
import { buildPromptVariableMap } from '#composer/promptVariables.ts';
import { i18n } from '#locales/i18n.ts';

export interface AskOptions {
  /** Sent in place of the branch. */
  messages?: AskedMessage[];
  /** Asks this model alone, in its old place among the others. */
  modelId?: string;
  modelIdx?: number;
}

/**
 * Milliseconds between two pings.
 */
const USAGE_PING = 1000;

/** Sends a question to the models: an empty answer for each, a chat on the service, then all at once. */
export async function askModels(session: LiveChat, questionId: string, options: AskOptions = {}) {
  const { modelId, modelIdx } = options;
  const ids = modelId ? [modelId] : session.effectiveModels;
  if (session.deleted) session.beginAnew();
  // Kept from before the answers are added: a chat without an id is first created with the
  // question alone, and the second save below writes it with its empty answers.
  const question = session.history;
  const asked = ids.flatMap((id, index) => {
    // A place where no model is chosen yet.
    if (!id) return [];
    const model = findModel(id);
    if (!model) {
      session.tell('error', get(i18n).t('Model {{modelId}} not found', { modelId: id }));
      return [];
    }
    // Asked alone, a model has index 0, so a `modelIdx` of 2 gives place 2. Without options the
    // index counts empty places too: ['a', '', 'c'] gives places 0 and 2.
    const run = addAnswer(session, questionId, model, modelIdx || index);
    run.leads = modelId ? modelId === session.selectedModels[0] : index === 0;
    return { model, run };
  });
  session.follow();

  try {
    if (!session.id) await surely(() => session.save(() => session.write(question)));
    await surely(() => session.save());
  } catch (failure) {
    // A run that ended during the save keeps its end. Of the others only the first fails without
    // `quiet`, since one failed save is behind them all.
    const waiting = asked.filter(({ run }) => !run.end);
    // The answers say it.
    session.saves.told = waiting.length > 0;
    for (const [place, { run }] of waiting.entries())
      session.delivery.fail(run.answerId, failure, { quiet: place > 0 });
    return;
  }

  await Promise.all(
    asked.map(({ model, run }) => {
      // Each model gets the branch down to its own answer, so the answers beside it stay out of
      // its request.
      const messages = options.messages ?? collectBranchMessages(session.history, run.answerId);
      warnAboutPictures(session, model, messages);
      return askModel(session, run, model, messages);
    }),
  );
}

/** Only the answer may have been lost, and the service knows what it has done: it is asked once more. */
async function surely<Answer>(ask: () => Promise<Answer>, isWanted = () => true): Promise<Answer> {
  // Runs `ask` twice at most: a second failure reaches the caller whatever its status, and so does
  // a first one with a status other than 0. `ask` must therefore be something that may be
  // repeated.
  return ask().catch((failure) =>
    asRecord(failure).status === 0 && isWanted() ? ask() : Promise.reject(failure),
  );
}

export const findModel = (id: string) => get(models).find((model) => model.id === id);

function addAnswer(session: LiveChat, questionId: string, model: CatalogModel, place: number) {
  const answer = newMessage(questionId, {
    role: 'assistant',
    content: '',
    model: model.id,
    modelName: model.name || model.id,
    modelIdx: place,
    timestamp: session.seconds(),
  });
  session.history = appendMessage(session.history, answer);
  return session.runs.start(answer.id, session.composer.selectedFilterIds);
}

function warnAboutPictures(session: LiveChat, model: CatalogModel, messages: AskedMessage[]) {
  // Only an explicit `false` leads to the warning; a model that says nothing about vision passes.
  // The question is sent either way.
  if (model.info?.meta?.capabilities?.vision !== false) return;
  if (!messages.some(({ files }) => files?.some(isImageEntry))) return;
  const modelName = model.name || model.id;
  session.tell('error', get(i18n).t('Model {{modelName}} is not vision capable', { modelName }));
}

/** One model's request, on the way that fits: a stream, a task of the service, or a whole answer. */
export async function askModel(
  session: LiveChat,
  run: AnswerRun,
  model: CatalogModel,
  messages: AskedMessage[],
) {
  if (run.end) return;
  session.watch();
  // The ping lasts as long as this call. When the service takes the request as a task, it ends
  // with the reply that names the task, not with the complete answer.
  const stopPing = session.clock.every(USAGE_PING, () =>
    get(socket)?.emit('tarnis:usage', { action: 'chat', model: model.id, chat_id: session.id }),
  );
  try {
    // A location that cannot be had becomes null and does not hold up the question.
    const location = get(settings).userLocation
      ? await getAndUpdateUserLocation(readSessionToken()).catch(() => null)
      : null;
    await whenConnected();
    // Read only after the waits above, during which the answer may have been ended or removed.
    const answer = session.history.messages[run.answerId];
    if (run.end || !answer) return;
    const live = get(socket);
    const asking: Asking = {
      model,
      messages,
      answer,
      question: session.history.messages[answer.parentId ?? ''],
      chatId: session.id,
      sessionId: (live?.connected && live.id) || null,
      chatFiles: session.chatFiles,
      chatParams: session.chatParams,
      filterIds: run.filterIds,
      settings: get(settings),
    };
    // With a connected socket even a streamed answer goes through `submit`; without one the text
    // has to be read from the response itself.
    if (wantsStreaming(asking) && !asking.sessionId) await readStream(session, run, asking);
    else await submit(session, run, asking, location);
  } catch (failure) {
    // Ending a run can abort its request, and that error arrives here too; it must not turn an
    // ended answer into a failed one.
    if (!run.end) session.delivery.fail(run.answerId, failure);
  } finally {
    stopPing();
  }
}

async function readStream(session: LiveChat, run: AnswerRun, asking: Asking) {
  const [response, controller] = await streamChatCompletion(
    readSessionToken(),
    streamRequest(asking),
  );
  run.abort = () => controller.abort();
  // Until the line above there was nothing to abort with, so a run that ended during the request
  // is cut off here.
  if (run.end) return run.abort();
  if (!response.ok || !response.body) throw parseJson(await response.text(), null);

  try {
    await takeStream(session, run, response.body);
  } catch (failure) {
    // Text that has arrived but is still held back must be in the message before the next line
    // looks for words.
    session.delivery.flush(run.answerId);
    const hasWords = session.history.messages[run.answerId]?.content;
    // A TypeError is how fetch reports a lost connection. After some words it breaks the answer
    // off and keeps them; without words, or with an error that the stream itself reported, the
    // answer fails in `askModel`.
    if (run.end || !hasWords || !(failure instanceof TypeError)) throw failure;
    session.breakOff(run);
  }
}

async function takeStream(session: LiveChat, run: AnswerRun, body: NonNullable<Response['body']>) {
  // A setting that was never made counts as on.
  const split = get(settings).splitLargeChunks !== false;
  for await (const item of createCloudTextStream(body, split)) {
    if (run.end) return;
    if (item.error) throw item.error;
    const chunk: CompletionChunk = {
      choices: item.value ? [{ delta: { content: item.value } }] : undefined,
      sources: item.sources as CompletionChunk['sources'],
      selected_model_id: item.selectedModelId,
      usage: item.usage,
      done: item.done,
    };
    // Awaited, so that pieces are applied in the order of their arrival and an ended run is
    // noticed before the next one.
    await session.delivery.apply(run.answerId, chunk);
  }
}

async function submit(session: LiveChat, run: AnswerRun, asking: Asking, location: string | null) {
  const variables = buildPromptVariableMap(get(user)?.name, location);
  const leads = Boolean(run.leads);
  // Built once, outside `surely`, so that a second try sends the same request. Only a streamed one
  // is repeated, and only while the run has not ended.
  const request = completionRequest(asking, { variables, config: get(config), leads });
  // A task may have begun all the same. Asked again, the service names the same one.
  const reply = await surely(
    () => submitChatCompletion(readSessionToken(), request),
    () => request.stream && !run.end,
  );

  if (reply.task_id) {
    session.runs.setTask(run, reply.task_id);
    // The person has given it up already; an answer that is complete needs nothing more.
    if (run.end && run.end !== 'done')
      await stopTask(readSessionToken(), reply.task_id).catch(() => {});
  } else if (run.end === 'stopped') return;
  else if (reply.error) session.delivery.fail(run.answerId, reply.error);
  else await session.delivery.applyWhole(run.answerId, reply);
}

/** Tells the service that an answer is complete, and takes over what it changes in the conversation. */
export async function reportCompletion(session: LiveChat, answerId: string, filterIds: string[]) {
  const branch = collectBranchMessages(session.history, answerId);
  const { model = '' } = branch.at(-1) ?? {};
  const messages = branch.map(({ id, role, content, info, timestamp, usage, sources }) => {
    return { id, role, content, info, timestamp, usage, sources };
  });
  const report = {
    model,
    messages,
    filter_ids: filterIds.length ? filterIds : undefined,
    model_item: findModel(model),
    chat_id: session.id,
    session_id: get(socket)?.id ?? null,
    id: answerId,
  };
  const reply = await surely(() => chatCompleted(readSessionToken(), report));

  const sent = new Map(messages.map((message) => [message.id, message]));
  // Compared with what was sent, not with the conversation as it is now: a field that comes back
  // as it went out must not overwrite what was changed here meanwhile. For a message that was not
  // sent, each returned field with a value counts as changed.
  for (const { id, ...returned } of reply?.messages ?? []) {
    const before = Object.entries(sent.get(id) ?? {});
    const unchanged = new Map(before.map(([field, value]) => [field, JSON.stringify(value)]));
    const changes = Object.entries(returned).filter(
      ([field, value]) => unchanged.get(field) !== JSON.stringify(value),
    );
    if (!changes.length) continue;
    const rewritten = changes.some(([field]) => field === 'content');
    // Taken from the conversation before the change below replaces it. If there was no text, the
    // field is left out and an earlier `originalContent` is not overwritten by this line.
    const originalContent = rewritten && session.history.messages[id]?.content;
    session.change(id, {
      ...(originalContent ? { originalContent } : {}),
      ...Object.fromEntries(changes),
    });
  }
}
