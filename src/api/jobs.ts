import { toErrorMessage } from '#api/errorText.ts';
import { asFailure } from '#api/failure.ts';
import { bearer, JSON_BOTH_WAYS, path, send, tokenClient } from '#api/request.ts';
import { asRecord, parseJson, type UnknownRecord } from '#base/records.ts';

const jobs = tokenClient({ headers: JSON_BOTH_WAYS });
const ALWAYS = { alwaysAuthorize: true };

/** Which background jobs run, on which models and with which prompts. */
export interface TaskConfig {
  TASK_MODEL?: string;
  TASK_MODEL_EXTERNAL?: string;
  ENABLE_TITLE_GENERATION?: boolean;
  ENABLE_FOLLOW_UP_GENERATION?: boolean;
  ENABLE_TAGS_GENERATION?: boolean;
  ENABLE_AUTOCOMPLETE_GENERATION?: boolean;
  [key: string]: unknown;
}
export interface PromptMessage {
  role: string;
  content: string;
}
interface Completion {
  choices: { message?: { content?: string } }[];
}

/** Tells the service that an answer is complete. It may give back changed messages. */
export const chatCompleted = (token: string, report: object) =>
  jobs.post<{ messages?: ({ id: string } & UnknownRecord)[] } | null>(
    token,
    path`/jobs/assistant-runtime/completed`,
    report,
  );

export const stopTask = (token: string, taskId: string) =>
  jobs.post(token, path`/jobs/stop/${taskId}`);

export const getTaskIdsByChatId = (token: string, chatId: string) =>
  jobs.get<{ task_ids?: string[] } | null>(token, path`/jobs/conversation/${chatId}`);

export const getTaskConfig = (token = '') => jobs.get<TaskConfig>(token, path`/jobs/config`);

export const updateTaskConfig = (token: string, config: TaskConfig) =>
  jobs.post<TaskConfig>(token, path`/jobs/config/update`, config);

/** Models put the JSON they were asked for between other words. */
const objectIn = (text: string) => /\{.*\}/s.exec(text)?.[0];

/** A title for the chat; null when the model gave none. */
export async function generateTitle(
  token: string,
  model: string,
  messages: PromptMessage[],
  chatId?: string,
): Promise<string | null> {
  const body = { model, messages, chat_id: chatId || undefined };
  const answer = await jobs.post<Completion | null>(
    token,
    path`/jobs/title/completions`,
    body,
    ALWAYS,
  );
  const found = objectIn(String(answer?.choices?.[0]?.message?.content ?? ''));
  const record = parseJson(found, null) ?? parseJson(found?.replace(/['‘’`]/g, '"'), null);
  return (asRecord(record).title as string) || null;
}

/** What the user may be about to write. */
export async function generateAutoCompletion(
  token: string,
  model: string,
  prompt: string,
  messages?: PromptMessage[],
  type = 'search query',
): Promise<string> {
  const body = { model, prompt, messages: messages || undefined, type, stream: false };
  const answer = await jobs.post<Completion | null>(
    token,
    path`/jobs/auto/completions`,
    body,
    ALWAYS,
  );
  if (!answer?.choices) throw toErrorMessage(answer);
  const content = answer.choices[0]?.message?.content ?? '';
  const record = parseJson(objectIn(content), undefined);
  return record === undefined ? content : ((asRecord(record).text as string) ?? '');
}

/** Merges several models' answers into one, as a stream that the caller reads and can abort. */
export async function generateMoACompletion(
  token: string,
  model: string,
  prompt: string,
  responses: string[],
): Promise<[Response, AbortController]> {
  const abort = new AbortController();
  const response = await send('POST', path`/jobs/moa/completions`, {
    headers: { ...JSON_BOTH_WAYS, ...bearer(token) },
    body: { model, prompt, responses, stream: true },
    signal: abort.signal,
  }).catch((error) => {
    throw asFailure(error);
  });
  return [response, abort];
}
