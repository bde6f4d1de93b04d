import { writable } from 'svelte/store';
import { listProjects, type Project } from '#api/portfolios.ts';
import { isBuilt } from '#app/coming.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { latest } from '#base/latest.ts';
import { textKey, textKeys } from '#base/textKey.ts';

/** The projects in the sidebar. null: not loaded yet. */
export const projects = writable<Project[] | null>(null);

const read = latest(listProjects);

/** After a failure, of which nothing is said, the rows stay. */
export async function loadSidebarProjects() {
  if (!isBuilt('/project/[id]')) return;
  const list = await read().catch(() => null);
  if (list !== undefined) projects.update((rows) => list ?? rows ?? []);
}

const KINDS: Record<string, string> = textKeys({
  wrongbook: 'Wrongbook',
  homework: 'Homework',
  writing: 'Writing',
  paper: 'Thesis',
  note: 'Note',
});

/** The kind of a project as a text to be translated. */
export const projectKind = ({ type, meta }: Project) =>
  KINDS[type ?? meta?.category ?? ''] ?? textKey('Project');

onSessionEnd(() => {
  read.cancel();
  projects.set(null);
});
