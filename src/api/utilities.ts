import type { PromptMessage } from '#api/jobs.ts';
import { PLATFORM_API_BASE } from '#api/origin.ts';
import { path, readBlob, tokenClient, withQuery } from '#api/request.ts';

const utilities = tokenClient({ alwaysAuthorize: true });
const AS_FILE = { read: readBlob };

/** The address of the picture that belongs to an e-mail address; null when there is none. */
export const getGravatarUrl = (token: string, email: string): Promise<string | null> =>
  utilities.get<string>(token, withQuery(path`/utilities/gravatar`, { email })).catch(() => null);

/** Code in order; without an answer's `code` for a language that the service does not format. */
export const formatCode = (token: string, code: string, language: string) =>
  utilities.post<{ code?: string } | null>(token, path`/utilities/code/format`, { code, language });

/** null when the service makes none: the caller then makes the PDF itself. */
export const downloadChatAsPDF = (
  token: string,
  title: string,
  messages: PromptMessage[],
): Promise<Blob | null> =>
  utilities.post<Blob>(token, path`/utilities/pdf`, { title, messages }, AS_FILE).catch(() => null);

export const downloadDatabase = (token: string) =>
  utilities.get<Blob>(token, path`/utilities/db/download`, undefined, AS_FILE);

/** The address of a picture with the text as a code to scan. Visitors see it, too. */
export const qrCodeAddress = (text: string) =>
  `${PLATFORM_API_BASE}/utilities/qrcode?text=${encodeURIComponent(text)}`;
