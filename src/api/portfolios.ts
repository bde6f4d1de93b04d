import { path, sessionClient } from '#api/request.ts';

const portfolios = sessionClient();

export interface Project {
  id: string;
  name: string;
  description?: string;
  /** The kind of project; older ones have it as `category` in `meta`. */
  type?: string;
  meta?: { category?: string; [field: string]: unknown } | null;
  /** The chat folder that belongs to it. */
  folder_id?: string | null;
  /** Unix seconds. */
  updated_at: number;
}
export type ProjectForm = Pick<Project, 'name' | 'type' | 'description'>;

export const listProjects = () => portfolios.get<Project[]>(path`/portfolios/`);

export const createProject = (project: ProjectForm) =>
  portfolios.postOnce<Project>(path`/portfolios/`, project);

export const getProject = (projectId: string) =>
  portfolios.get<Project>(path`/portfolios/${projectId}`);

export const updateProject = (projectId: string, changes: Partial<ProjectForm>) =>
  portfolios.patch<Project>(path`/portfolios/${projectId}`, changes);

/** Its chat folder goes with it. */
export const deleteProject = (projectId: string) =>
  portfolios.remove(path`/portfolios/${projectId}`);
