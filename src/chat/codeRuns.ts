import type { CodeExecution } from '#chat/types.ts';
import { safeWebUrl, sanitizeMarkdownLinkUrl } from '#content/webUrl.ts';

export type CodeRunState = 'running' | 'failed' | 'succeeded' | 'incomplete';

export function codeRunState(run: CodeExecution | null | undefined): CodeRunState {
  if (!run?.result) return 'running';
  if (run.result.error) return 'failed';
  return run.result.output ? 'succeeded' : 'incomplete';
}

/** Where a file can be fetched that a run has written: a path on our own origin, or a web address. */
export function resultFileUrl(url: unknown): string | null {
  const link = sanitizeMarkdownLinkUrl(url);
  return link?.startsWith('/') ? link : safeWebUrl(link);
}
