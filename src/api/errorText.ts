import { asRecord, isRecord, parseJson } from '#base/records.ts';
import { textKey } from '#base/textKey.ts';

// Both are also keys of the catalogs: whoever shows a text translates it.
export const NETWORK_PROBLEM_MESSAGE = textKey('您的网络可能有问题，请检查网络后重试。');
export const SLOW_NETWORK_MESSAGE = textKey('您的网速较慢，请稍后重试。');

/** Texts that ask the person to act. They are shown whatever else they hold. */
const KEEP = [
  /请登录|请选择|请输入|无权|权限|麦克风|全屏|未选择模型|操作失败|账号已被停用/,
  /please sign in|\bsign in\b|session_required|not authenticated|microphone|fullscreen/i,
  /请换一张|choose another/i,
  /model not selected|please enter a prompt|operation failed|ACCOUNT_DISABLED/i,
];

const SLOW = [
  /\btimeout\b|\btimed\s*out\b|\b(etimedout|econnaborted|aborted)\b/i,
  /请求超时|连接超时|网速/,
];

/** What no user can do anything with. */
const TECHNICAL = [
  /TypeError|ReferenceError|SyntaxError|Network ?Error|RangeError|stack trace|traceback/i,
  // A part of the application that did not load, in the words of each browser.
  /Unable to preload|dynamically imported|Importing a module/i,
  /\sat\s+\S+\s*\(/i,
  /unavailable|Failed to fetch|Load failed|Network request failed|Network Problem|Connection Error/i,
  /ECONNRESET|ENOTFOUND|ECONNREFUSED|\b5\d\d\b|service_error|\bProvider\b|Request failed/i,
  /Tarnis could not|Model not found|Invalid JSON|generation interrupted|Uh-oh/i,
  /Oops!\s*There was an error in the previous/i,
  /请求失败|上游|暂时不可用|啊哦|回答有问题|糟糕！之前的回答|未找到模型/,
];

/** What the service has worded for the person. It is shown as it stands, whatever it speaks of. */
export const ownWordsOf = (failure: unknown): string => trimmed(asRecord(failure).display_text);

/** The text to show for any failure: a thrown text, an error, or the body of a refused call. */
export function toErrorMessage(failure: unknown, fallback = 'Request failed'): string {
  const ownWords = ownWordsOf(failure);
  if (ownWords) return ownWords;
  const message = messageOf(failure, fallback);
  const text = message.trim();
  const holds = (patterns: RegExp[]) => patterns.some((pattern) => pattern.test(text));
  if (!text) return message;
  if (text === NETWORK_PROBLEM_MESSAGE || text === SLOW_NETWORK_MESSAGE || holds(KEEP)) return text;
  if (holds(SLOW)) return SLOW_NETWORK_MESSAGE;
  return holds(TECHNICAL) ? NETWORK_PROBLEM_MESSAGE : text;
}

function messageOf(failure: unknown, fallback: string): string {
  if (failure instanceof Error) return messageOf(failure.message, fallback);
  if (typeof failure === 'string') return messageInText(failure) || fallback;
  if (!isRecord(failure)) return fallback;

  const { error, detail } = failure;
  const texts = [
    isRecord(error) ? error.message : error,
    asRecord(error).detail,
    asRecord(error).title,
    failure.message,
    failure.title,
    messageInText(failure.content),
    messageInText(detail),
    asRecord(detail).message,
    asRecord(detail).title,
  ];
  return texts.map(trimmed).find(Boolean) ?? fallback;
}

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

/** Some services put the record of a failure into a text: `403: {'detail': 'Wrong code'}`. */
function messageInText(value: unknown): string {
  const text = trimmed(value);
  const inner = text.replace(/^\d{3}:\s*/, '');
  if (!/^[{[]/.test(inner)) return text;
  const record = [inner, withJsonQuotes(inner)].map((form) => parseJson(form, null)).find(isRecord);
  return messageOf(record, '') || text;
}

/** Turns single-quoted texts and the words None, True and False between them into JSON. */
function withJsonQuotes(text: string): string {
  const words: Record<string, string> = { None: 'null', True: 'true', False: 'false' };
  return text.replace(
    /"(?:\\.|[^"\\])*"|'((?:\\.|[^'\\])*)'|\b(?:None|True|False)\b/g,
    (token, quoted?: string) =>
      quoted === undefined
        ? (words[token] ?? token)
        : JSON.stringify(quoted.replaceAll("\\'", "'")),
  );
}

/** Whether a failure means that there is no session, or no longer. */
export function isAuthError(failure: unknown): boolean {
  const status = Number((failure as { status?: unknown } | null)?.status);
  if (status === 401 || status === 403) return true;
  const text = failure instanceof Error ? failure.message : String(failure ?? '');
  return /not authenticated|unauthorized|session_required|\b(401|403)\b/i.test(text);
}
