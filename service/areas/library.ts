import { randomUUID } from 'node:crypto';
import { type Context, Hono } from 'hono';
import { mayUse, mine, permitted, ruleFrom } from '../base/access.ts';
import { active, bodyOf, notFound, now, pageOf, refuse, textOf, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { KnowledgeBase, Person } from '../records.ts';

const PAGE = 30;

/** Knowledge bases: uploaded files that belong together, and who may read them. */
export function library({ knowledgeBases, people, resources }: Platform) {
  const named = (c: Context<Visit>) => permitted(c, knowledgeBases, mayUse);
  /** Files that were deleted since are left out. */
  const filesOf = ({ file_ids }: KnowledgeBase) =>
    file_ids.map((id) => resources.get(id)).filter((file) => file !== undefined);
  const described = (base: KnowledgeBase, person: Person) => {
    const { file_ids, owner, ...fields } = base;
    const { name, email } = people.get(owner) ?? {};
    return {
      ...fields,
      data: { file_ids },
      meta: { file_count: filesOf(base).length },
      write_access: mayUse(person, base, 'write'),
      user: name === undefined ? null : { name, email },
    };
  };

  return new Hono<Visit>()
    .use(active)
    .get('/', (c) => {
      const { person } = c.var;
      const readable = knowledgeBases.all().filter((base) => mayUse(person, base));
      const page = pageOf(readable.reverse(), c.req.query('page'), PAGE);
      return c.json(page.map((base) => described(base, person)));
    })
    .post('/create', async (c) => {
      const { name, description, access_control } = await bodyOf(c);
      const title = textOf(name).trim();
      if (!title) refuse(c, 400, '请输入知识库名称。', 'Please enter a name.');
      const created_at = now();
      const base = knowledgeBases.put({
        id: randomUUID(),
        owner: c.var.person.id,
        name: title,
        description: textOf(description).trim(),
        file_ids: [],
        access_control: ruleFrom(c, 'knowledge', access_control),
        created_at,
        updated_at: created_at,
      });
      return c.json(described(base, c.var.person));
    })

    .get('/:id', (c) => {
      const base = named(c);
      return c.json({ ...described(base, c.var.person), files: filesOf(base) });
    })
    .get('/:id/files', (c) => {
      const files = filesOf(named(c));
      return c.json({ items: pageOf(files, c.req.query('page'), PAGE), total: files.length });
    })
    .post('/:id/file/add', async (c) => {
      const { person } = c.var;
      const base = named(c);
      const file = mine(c, resources, textOf((await bodyOf(c)).file_id));
      if (!mayUse(person, base, 'write')) return notFound(c);
      const file_ids = [...new Set([...base.file_ids, file.id])];
      const grown = knowledgeBases.change(base.id, { file_ids, updated_at: now() });
      return c.json({ ...described(grown, person), files: filesOf(grown) });
    });
}
