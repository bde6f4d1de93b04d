import { writable } from 'svelte/store';
import { listProjects, type Project } from '#api/portfolios.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { GrowingList } from '#base/growingList.svelte.ts';

/** The person's projects, the latest change first: those of the sidebar and of the page that lists them. */
export const projectList = new GrowingList<Project>(async () => ({
  items: await listProjects(),
  hasMore: false,
}));

/** What a person is asked about projects. `ProjectDialogs.svelte` asks it. */
export type ProjectQuestion = { about: 'new' } | { about: 'delete'; project: Project };
export const projectQuestion = writable<ProjectQuestion | null>(null);

/** Of these nothing is left to be saved. */
export const deletedProjects = new Set<string>();

export const projectPath = ({ id }: Pick<Project, 'id'>) => `/project/${encodeURIComponent(id)}`;

onSessionEnd(() => {
  projectList.clear();
  projectQuestion.set(null);
});
