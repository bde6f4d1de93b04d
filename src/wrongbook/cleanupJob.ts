import { localStore } from '#base/browserStorage.ts';
import { asRecord, parseJson } from '#base/records.ts';

/** A job that the service works on, also while nobody looks. What it has found stays there until it is saved or discarded. */
export interface CleanupJob {
  jobId: string;
  save: boolean;
}

const keyOf = (wrongbookId: string) => `tarnis.wrongbook.extract-job.${wrongbookId}`;

/** What the wrongbook's page goes on with. */
export function keptJob(wrongbookId: string): CleanupJob | undefined {
  const { jobId, save } = asRecord(parseJson(localStore.read(keyOf(wrongbookId)), {}));
  return typeof jobId === 'string' && jobId ? { jobId, save: save === true } : undefined;
}
export const keepJob = (wrongbookId: string, job: CleanupJob) =>
  localStore.write(keyOf(wrongbookId), JSON.stringify(job));
export const forgetJob = (wrongbookId: string) => localStore.remove(keyOf(wrongbookId));
