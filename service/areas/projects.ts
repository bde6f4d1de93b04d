/*
 * Routes for a person's own projects, each tied to a folder through folder_id. A single project is
 * looked up through `named`, and reading or creating one passes through `withFolder`, which makes
 * the folder when it is lacking. Changes that touch both records run inside one store.together
 * call, so that project and folder stay in step.
 */
import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { newFolder, removeFolder } from '../answers/folders.ts';
import {
  active,
  bodyOf,
  type Json,
  now,
  refuse,
  requireShort,
  textOf,
  type Visit,
} from '../base/http.ts';
import { mine } from '../people/access.ts';
import type { Platform } from '../platform.ts';
import type { Project } from '../records.ts';

/** Projects: each has a folder, which comes and goes with it. */
export function projects(platform: Platform) {
  const { folders, projects, store } = platform;
  const named = (c: Context<Visit>) => mine(c, projects);

  /** Whoever has deleted the folder alone gets another one for the next chats. */
  const withFolder = (project: Project) => {
    // Two cases need a new folder: folder_id is still null, as in a new project, or it points to a
    // folder that is gone. Even a plain GET of one project may therefore write.
    if (project.folder_id && folders.get(project.folder_id)) return project;
    const { id } = newFolder(platform, project.owner, project.name);
    return projects.change(project.id, { folder_id: id });
  };

  return new Hono<Visit>()
    .use(active)
    .get('/', (c) => {
      const own = projects.all({ owner: c.var.person.id });
      return c.json(own.toSorted((one, other) => other.updated_at - one.updated_at));
    })
    .post('/', async (c) => {
      const form = await bodyOf(c);
      const created_at = now();
      const project = {
        id: randomUUID(),
        owner: c.var.person.id,
        name: requireName(c, form),
        description: textOf(form.description).trim(),
        type: textOf(form.type),
        folder_id: null,
        created_at,
        updated_at: created_at,
      };
      // The project is stored with folder_id null first, because withFolder changes a stored
      // record to link the folder.
      return c.json(store.together(() => withFolder(projects.put(project))));
    })

    .get('/:id', (c) => c.json(withFolder(named(c))))
    .patch('/:id', async (c) => {
      const form = await bodyOf(c);
      const { id, name, description, folder_id } = named(c);
      const renamed = form.name === undefined ? name : requireName(c, form, name);
      // If project and folder are both 'Maths', renaming the project to 'Algebra' renames both; a
      // folder called 'Homework' stays as it is.
      const folder = folders.get(folder_id ?? '');
      return c.json(
        store.together(() => {
          // A folder that was given a name of its own keeps it.
          if (folder?.name === name) folders.change(folder.id, { name: renamed });
          return projects.change(id, {
            name: renamed,
            description:
              form.description === undefined ? description : textOf(form.description).trim(),
            updated_at: now(),
          });
        }),
      );
    })
    .delete('/:id', (c) => {
      const { id, folder_id } = named(c);
      store.together(() => {
        // The folder may have been deleted on its own before; the project must still go.
        const folder = folders.get(folder_id ?? '');
        if (folder) removeFolder(platform, folder);
        projects.delete(id);
      });
      return c.json(true);
    });
}

/**
 * A name of blanks trims to nothing and is refused with 400. On a change, `known` carries the
 * present name to requireShort.
 */
function requireName(c: Context, { name }: Json, known?: string) {
  return (
    requireShort(c, 'name', name, known).trim() ||
    refuse(c, 400, '请给项目起个名字。', 'Please name the project.')
  );
}
