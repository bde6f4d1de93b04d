/*
 * Serves the routes for a person's folders, all of them behind `active`. A request about one
 * folder finds it through `mine` before anything is written, and checks on name, file count or new
 * parent come ahead of the change. Name, content and parent are saved through one helper that
 * stamps the time, while opening and closing a folder goes around it.
 */
import { type Context, Hono } from 'hono';
import { familyOf, newFolder, removeFolder } from '../answers/folders.ts';
import {
  active,
  bodyOf,
  type Json,
  now,
  recordOf,
  refuse,
  textOf,
  type Visit,
} from '../base/http.ts';
import { mine } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Folder } from '../records.ts';

/** The folders that people keep their chats in. */
export function collections(platform: Platform) {
  const { folders, settings } = platform;
  const named = (c: Context<Visit>) => mine(c, folders);
  // `updated_at` comes last in the object, so no field that is passed in can override it.
  const change = (folder: Folder, fields: Partial<Folder>) =>
    folders.change(folder.id, { ...fields, updated_at: now() });

  return new Hono<Visit>()
    .use(active)
    .get('/', (c) => c.json(folders.all({ owner: c.var.person.id })))
    .post('/', async (c) => {
      const form = await bodyOf(c);
      if (!settings.read('policy').ENABLE_FOLDERS) {
        refuse(c, 403, '管理员关闭了文件夹。', 'Folders are turned off.');
      }
      // A parent that is unknown or belongs to someone else puts the new folder at the top level
      // instead of refusing it.
      const parent = folders.get(textOf(form.parent_id));
      requireRoom(c, platform, form.data);
      return c.json(
        newFolder(platform, c.var.person.id, requireName(c, form), {
          parent_id: parent?.owner === c.var.person.id ? parent.id : null,
          meta: recordOf(form.meta),
          data: recordOf(form.data),
        }),
      );
    })

    .get('/:id', (c) => c.json(named(c)))
    .post('/:id/update', async (c) => {
      const form = await bodyOf(c);
      const folder = named(c);
      requireRoom(c, platform, form.data, folder);
      // The merge is shallow: keys left out stay, while a sent `files` list replaces the stored
      // one whole, which is why counting the sent list is enough.
      return c.json(
        change(folder, {
          ...(form.name !== undefined && { name: requireName(c, form) }),
          meta: { ...folder.meta, ...recordOf(form.meta) },
          data: { ...folder.data, ...recordOf(form.data) },
        }),
      );
    })
    .post('/:id/update/expanded', async (c) => {
      const { is_expanded } = await bodyOf(c);
      return c.json(folders.change(named(c).id, { is_expanded: is_expanded === true }));
    })
    .post('/:id/update/parent', async (c) => {
      const folder = named(c);
      const { parent_id } = await bodyOf(c);
      const parent = parent_id ? mine(c, folders, textOf(parent_id)) : null;
      // Moving a folder below one of its own descendants would close a loop in the tree.
      if (parent && familyOf(platform, folder).has(parent.id)) {
        refuse(
          c,
          400,
          '文件夹不能放进它自己里面，请选择别处。',
          'A folder cannot be moved into itself. Choose another place.',
        );
      }
      return c.json(change(folder, { parent_id: parent?.id ?? null }));
    })

    .delete('/:id', (c) => {
      const folder = named(c);
      removeFolder(platform, folder, c.req.query('delete_contents') === 'true');
      return c.json(true);
    });
}

const filesIn = (data: unknown) => {
  const { files } = recordOf(data);
  return Array.isArray(files) ? files.length : 0;
};

/** A folder that has held more since before the limit may keep them. */
function requireRoom(c: Context, { settings }: Platform, data: unknown, folder?: Folder) {
  const most = settings.read('policy').FOLDER_MAX_FILE_COUNT;
  const count = filesIn(data);
  // With a limit of 10, a folder that holds 14 files may be saved with 14 or 12, but not with 15.
  // A limit of null means none.
  if (most === null || count <= most || count <= filesIn(folder?.data)) return;
  refuse(
    c,
    400,
    `每个文件夹最多放 ${most} 个文件。`,
    `Maximum number of files per folder is ${most}.`,
  );
}

function requireName(c: Context, { name }: Json) {
  return textOf(name).trim() || refuse(c, 400, '请输入文件夹名称。', 'Please enter a folder name.');
}
