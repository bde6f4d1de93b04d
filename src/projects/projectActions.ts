import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import { getFolderById } from '#api/chatFolders.ts';
import { createNewChat, getChatById, getChatListByFolderId } from '#api/conversations.ts';
import { deleteProject, type Project } from '#api/portfolios.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { folders, selectedFolder } from '#app/stores.ts';
import { asRecord } from '#base/records.ts';
import { deleted } from '#components/common/deleteWithUndo.ts';
import { deletionKey, initChatList, placeChat } from '#conversations/chatLists.ts';
import { liesInside } from '#conversations/folders/folderList.ts';
import { deletedProjects, projectList, projectPath } from '#projects/projectList.ts';
import { buildProjectSystemPrompt } from '#projects/projectPrompts.ts';
import { typeOf } from '#projects/projectTypes.ts';

/** A chat of the project in which nobody has asked anything yet. What can't be read is passed over. */
async function findUnused({ id, name, folder_id }: Project) {
  const token = readSessionToken();
  const listed = folder_id ? await getChatListByFolderId(token, folder_id).catch(() => []) : [];
  // Whatever was said in a chat has counted its version up, and mostly changed its title.
  const likely = listed.filter(
    (row) => row.version === 1 && row.title === name && !get(deleted).has(deletionKey(row.id)),
  );
  const found = await Promise.all(
    likely.map((row) => getChatById(token, row.id).catch(() => null)),
  );
  return found.find((chat) => {
    const { history, meta } = asRecord(chat?.chat);
    return chat && !asRecord(history).currentId && asRecord(meta).project_id === id;
  });
}

function startChat(project: Project) {
  const { id, name, folder_id = null } = project;
  const type = typeOf(project);
  return createNewChat(
    readSessionToken(),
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
  );
}

/** Opens a new chat in the project's folder, for those who still wait for that. */
export async function createProjectChat(project: Project, isAwaited: () => boolean) {
  const { folder_id } = project;
  const [row, folder] = await Promise.all([
    findUnused(project).then((unused) => unused ?? startChat(project)),
    folder_id ? getFolderById(readSessionToken(), folder_id).catch(() => null) : null,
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
