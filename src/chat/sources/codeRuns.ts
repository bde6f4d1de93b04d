import type { CodeExecution } from '#chat/types.ts';

export type CodeRunState = 'running' | 'failed' | 'succeeded' | 'incomplete';

export function codeRunState(run: CodeExecution | null | undefined): CodeRunState {
  if (!run?.result) return 'running';
  if (run.result.error) return 'failed';
  return run.result.output ? 'succeeded' : 'incomplete';
}
