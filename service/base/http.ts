import type { Context, MiddlewareHandler } from 'hono';
import { HTTPException } from 'hono/http-exception';
import type { ContentfulStatusCode } from 'hono/utils/http-status';
import type { Person, Session } from '../records.ts';

/** What every request carries once `identify` has looked at it. */
export interface Visit {
  Variables: { person: Person; session: Session; token: string };
}

export type Json = Record<string, unknown>;

/** Who names no language is answered in Chinese. */
export const speaksChinese = (c: Context) =>
  /^\s*(zh|\*|$)/i.test(c.req.header('accept-language') ?? '');

/** Ends the request; the caller is shown the text in the language that it asks for. */
export function refuse(
  c: Context,
  status: ContentfulStatusCode,
  chinese: string,
  english: string,
): never {
  throw new HTTPException(status, { message: speaksChinese(c) ? chinese : english });
}

export function notFound(c: Context): never {
  return refuse(
    c,
    404,
    '没有找到这项内容，可能已经删除。',
    'This item was not found. It may have been deleted.',
  );
}

/** For a request that lacks what it is about. Taking it for empty would wipe what is stored. */
export function incomplete(c: Context): never {
  return refuse(
    c,
    400,
    '有内容没有填完整，请检查后重试。',
    'Something is missing. Check what you entered and try again.',
  );
}

export const signedIn: MiddlewareHandler<Visit> = async (c, next) => {
  if (!c.var.person) refuse(c, 401, '请登录后继续。', 'Please sign in to continue.');
  await next();
};

/** Accounts that wait for their activation may see who they are, and nothing else. */
export const active: MiddlewareHandler<Visit> = async (c, next) => {
  if (!c.var.person) refuse(c, 401, '请登录后继续。', 'Please sign in to continue.');
  if (c.var.person.role === 'pending') {
    refuse(
      c,
      403,
      '你的账号还没有激活，请联系管理员。',
      'Your account is not active yet. Contact your administrator.',
    );
  }
  await next();
};

export const administrator: MiddlewareHandler<Visit> = async (c, next) => {
  if (!c.var.person) refuse(c, 401, '请登录后继续。', 'Please sign in to continue.');
  if (c.var.person.role !== 'admin') {
    refuse(c, 403, '只有管理员可以这样做。', 'Only administrators can do this.');
  }
  await next();
};

/** What one request may bring, in megabytes: a chat of years passes, and so does a person's whole export. */
export const MAX_IMPORT_MB = 256;
export const MAX_UPLOAD_MB = 100;
const MAX_JSON_MB = 32;
/** Milliseconds without a byte: a phone that has changed its network says no farewell. */
const LONGEST_SILENCE = 20_000;
/** SQLite reads a thousand levels, and records lie around what was sent. */
const DEEPEST = 500;

/** The JSON object sent with a request. Without a body it is empty; a body that is anything else is refused. */
export async function bodyOf(c: Context, megabytes = MAX_JSON_MB): Promise<Json> {
  const bytes = await bytesOf(c, megabytes);
  const body = bytes.length ? parseJson(new TextDecoder().decode(bytes)) : {};
  return isRecord(body) ? body : incomplete(c);
}

/** The form sent with a request, which may carry a file. */
export async function formOf(c: Context, megabytes = MAX_UPLOAD_MB): Promise<FormData> {
  const bytes = await bytesOf(c, megabytes, 1);
  const form = new Response(bytes, {
    headers: { 'Content-Type': c.req.header('content-type') ?? '' },
  });
  return form.formData().catch(() => refuse(c, 400, '请选择文件。', 'Please choose a file.'));
}

/** What a text from outside holds as JSON, if that can be stored and found again. */
export function parseJson(text: string): unknown {
  try {
    const value: unknown = JSON.parse(text);
    return isWithin(value, DEEPEST) ? value : undefined;
  } catch {
    return undefined;
  }
}

const isWithin = (value: unknown, levels: number): boolean =>
  typeof value !== 'object' ||
  value === null ||
  (levels > 0 && Object.values(value).every((part) => isWithin(part, levels - 1)));

/**
 * Counts what really arrives: a request may say anything about its length. A form brings more than its file, so it
 * gets some room.
 */
async function bytesOf(c: Context, megabytes: number, room = 0) {
  const tooLarge = () =>
    refuse(c, 413, `内容不能超过 ${megabytes} MB。`, `This may have ${megabytes} MB at most.`);
  const most = (megabytes + room) * 2 ** 20;
  if (Number(c.req.header('content-length')) > most) tooLarge();
  const chunks: Uint8Array[] = [];
  let size = 0;
  // Not cancelled when it is too long: that would cut the connection before the answer.
  const reader = c.req.raw.body?.getReader();
  for (let part = await nextPart(c, reader); part.value; part = await nextPart(c, reader)) {
    size += part.value.length;
    if (size > most) tooLarge();
    chunks.push(part.value);
  }
  return Buffer.concat(chunks);
}

/** Whoever sends the same again waits for this one, so it must not wait for ever. */
async function nextPart(c: Context, reader?: ReadableStreamDefaultReader<Uint8Array>) {
  if (!reader) return { value: undefined };
  const { promise: silence, resolve } = Promise.withResolvers<null>();
  const limit = setTimeout(resolve, LONGEST_SILENCE, null);
  const part = await Promise.race([reader.read(), silence]).finally(() => clearTimeout(limit));
  return part ?? refuse(c, 408, '上传中断，请重试。', 'The upload broke off. Try again.');
}

export const isRecord = (value: unknown): value is Json =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const recordOf = (value: unknown) => (isRecord(value) ? value : {});

export const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

/** How many characters a text may have that others read. */
const LONGEST = {
  status: [160, '状态', 'A status'],
  name: [100, '名字', 'A name'],
  title: [300, '标题', 'A title'],
  text: [20_000, '内容', 'A text'],
} as const;

export const isShort = (kind: keyof typeof LONGEST, text: string) =>
  text.length <= LONGEST[kind][0];
/** As much of a text as is taken, for where nobody can make it shorter any more. */
export const shortened = (kind: keyof typeof LONGEST, text: string) =>
  text.slice(0, LONGEST[kind][0]);

/**
 * The text of a field that others read, refused when it is too long. What was stored longer before may stay so,
 * and become shorter.
 */
export function requireShort(
  c: Context,
  kind: keyof typeof LONGEST,
  given: unknown,
  known = '',
): string {
  const text = textOf(given);
  if (isShort(kind, text) || text.length <= known.length) return text;
  const [most, chinese, english] = LONGEST[kind];
  const count = most.toLocaleString('en-US');
  return refuse(
    c,
    413,
    `${chinese}最多 ${count} 个字，请写短一些。`,
    `${english} may have ${count} characters at most. Shorten it.`,
  );
}

/** The same for a record whose fields are its sender's to choose: all its texts together. */
export function requireShortRecord(c: Context, given: Json, known: Json = {}): Json {
  requireShort(c, 'text', wordsOf(given), wordsOf(known));
  return given;
}

const wordsOf = (value: unknown): string =>
  typeof value === 'object' && value
    ? Object.entries(value).flat().map(wordsOf).join('')
    : String(value ?? '');

export const now = () => Math.floor(Date.now() / 1000);

/** What belongs on one page of a list; without a page number, all of it. */
export function partOf(page: string | undefined, size: number) {
  // Beyond the last page there is nothing, however far.
  const number = Math.min(1e9, Math.max(1, Math.floor(Number(page)) || 1));
  return page ? { from: (number - 1) * size, count: size } : {};
}

/** The same, of a list that has been read as a whole. */
export function pageOf<T>(list: T[], page: string | undefined, size: number): T[] {
  const { from = 0, count = Infinity } = partOf(page, size);
  return list.slice(from, from + count);
}
