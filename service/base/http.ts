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
    '未找到该内容，可能已被删除。',
    'This item was not found. It may have been deleted.',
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
    refuse(c, 403, '账号尚未激活，暂无权限。', 'Please sign in with an activated account.');
  }
  await next();
};

export const administrator: MiddlewareHandler<Visit> = async (c, next) => {
  if (!c.var.person) refuse(c, 401, '请登录后继续。', 'Please sign in to continue.');
  if (c.var.person.role !== 'admin') {
    refuse(c, 403, '您没有权限执行此操作。', 'Only administrators may do this.');
  }
  await next();
};

/** The JSON object sent with a request; anything else counts as an empty one. */
export async function bodyOf(c: Context): Promise<Json> {
  const body: unknown = await c.req.json().catch(() => null);
  return isRecord(body) ? body : {};
}

export const isRecord = (value: unknown): value is Json =>
  typeof value === 'object' && value !== null && !Array.isArray(value);

export const textOf = (value: unknown) => (typeof value === 'string' ? value : '');

export const now = () => Math.floor(Date.now() / 1000);

/** One page of a list; without a page number, the whole list. */
export function pageOf<T>(list: T[], page: string | undefined, size: number): T[] {
  if (!page) return list;
  const start = (Math.max(1, Number(page) || 1) - 1) * size;
  return list.slice(start, start + size);
}
