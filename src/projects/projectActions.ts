import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import { getFolderById } from '#api/chatFolders.ts';
import { createNewChat } from '#api/conversations.ts';
import { deleteProject, type Project } from '#api/portfolios.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { folders, selectedFolder } from '#app/stores.ts';
import { initChatList, placeChat } from '#conversations/chatLists.ts';
import { liesInside } from '#conversations/folders/folderList.ts';
import { deletedProjects, projectList, projectPath } from '#projects/projectList.ts';
import { buildProjectSystemPrompt } from '#projects/projectPrompts.ts';
import { typeOf } from '#projects/projectTypes.ts';

/** Starts a chat in the project's folder and opens it, for those who still wait for that. */
export async function createProjectChat(project: Project, isAwaited: () => boolean) {
  const { id, name, folder_id = null } = project;
  const token = readSessionToken();
  const type = typeOf(project);
  const [row, folder] = await Promise.all([
    createNewChat(
      token,
      {
        title: name,
        models: [],
        history: { messages: {}, currentId: null },
        params: { system: buildProjectSystemPrompt(type) },
        meta: { kind: 'project', project_id: id, project_type: type || undefined },
        tags: [],
        files: [],
        timestamp: Date.now(),
      },
      folder_id,
    ),
    folder_id ? getFolderById(token, folder_id).catch(() => null) : null,
  ]);
  placeChat(row);
  if (!isAwaited()) return;
  if (folder) selectedFolder.set(folder);
  await goto(`/dialogue/${encodeURIComponent(row.id)}`);
}

/** Its folder goes with it; the chats in there stay, outside any folder. */
export async function removeProject(project: Project) {
  await deleteProject(project.id);
  deletedProjects.add(project.id);
  projectList.remove(project.id);
  const selected = get(selectedFolder);
  if (selected && project.folder_id && liesInside(get(folders), selected.id, project.folder_id))
    selectedFolder.set(null);
  void initChatList();
  if (location.pathname === projectPath(project)) await goto('/');
}
