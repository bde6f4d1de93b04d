/*
 * Serves the routes for the stored model definitions: listing, reading, creating, changing,
 * importing and deleting them, and showing their pictures. Routes that touch one record find it
 * through `stored`, which applies either the reading or the changing rule. Creating, updating and
 * importing all pass their form through `modelFrom`, which merges it with the record already
 * known, if there is one, before `models.put` saves the result. The picture route stands ahead of
 * `active` because Hono runs handlers in the order they are registered, so it asks only for
 * `signedIn`.
 */
import { type Context, Hono } from 'hono';
import { catalogueFor } from '../answers/catalogue.ts';
import { isHouseModel } from '../answers/houseModels.ts';
import { findProvider } from '../answers/providers.ts';
import {
  active,
  administrator,
  bodyOf,
  isRecord,
  type Json,
  now,
  recordOf,
  refuse,
  requireShort,
  signedIn,
  textOf,
  type Visit,
} from '../base/http.ts';
import { inReadersLanguage } from '../base/ownWords.ts';
import { removeModels } from '../leaving.ts';
import { mayUse, permitted, ruleFrom } from '../people/access.ts';
import { drawnPicture } from '../people/pictures.ts';
import type { Platform } from '../platform.ts';
import type { Person, StoredModel } from '../records.ts';

/** The models people chat with: the catalogue, and the definitions that they build themselves. */
export function assistants(platform: Platform) {
  const { models } = platform;
  /** Without a base the record describes a model of the house or of a provider, for everybody. */
  const mayChange = (person: Person, model: StoredModel) =>
    person.role === 'admin' || (!!model.base_model_id && mayUse(person, model, 'write'));
  // The id comes from the query unless the caller passes one, as the update route does with the id
  // in its body. Reading passes `mayUse` instead of the stricter default.
  const stored = (c: Context<Visit>, may = mayChange, id = c.req.query('id') ?? '') =>
    permitted(c, models, may, id);

  /** Administrators describe the models of the house and of providers; nobody else takes their place. */
  const isTaken = async ({ role }: Person, id: string) =>
    !!models.get(id) ||
    (role !== 'admin' && (isHouseModel(id) || !!(await findProvider(platform, id))));

  return new Hono<Visit>()
    .get('/model/profile/image', signedIn, (c) => {
      const model = models.get(c.req.query('id') ?? '');
      const picture = textOf(model?.meta.profile_image_url);
      // A picture like `data:image/png;base64,iVBO` gives the type `image/png` and the data
      // `iVBO`. Without a match the fallback array leaves both undefined.
      const [, type, data] = /^data:(image\/[\w.+-]+);base64,(.+)$/s.exec(picture) ?? [];
      if (!data) {
        // A path must start with a single slash: `/static/a.png` is redirected to, while
        // `//host/a.png` falls through to the drawn picture or the mark.
        if (/^(https?:\/\/|\/(?!\/))/.test(picture)) return c.redirect(picture);
        // Models of the house and of providers go without a face of their own.
        return model?.base_model_id
          ? drawnPicture(c, model.name)
          : c.redirect('/static/tarnis-mark.png');
      }
      c.header('Content-Type', type);
      // The pattern above also lets SVG through, which can carry scripts when opened as a page of
      // its own; the sandbox keeps the browser from running them.
      c.header('Content-Security-Policy', 'sandbox');
      return c.body(Buffer.from(data, 'base64'));
    })
    .use(active)

    .get('/catalog', async (c) => {
      const refresh = c.req.query('refresh') === 'true';
      // Who manages the models also needs those that are switched off.
      const inactive = refresh && c.var.person.role === 'admin';
      const data = await catalogueFor(platform, c.var.person, { refresh, inactive });
      return c.json({ data: inReadersLanguage(c, data) });
    })
    .get('/catalog/base', async (c) => {
      const refresh = c.req.query('refresh') === 'true';
      return c.json({ data: await catalogueFor(platform, c.var.person, { refresh, base: true }) });
    })
    .get('/base', (c) => c.json(models.all().filter((model) => mayUse(c.var.person, model))))

    .get('/model', (c) => {
      // Reading needs only `mayUse`; `write_access` tells the reader whether the changing routes
      // would accept them too.
      const model = stored(c, mayUse);
      return c.json({ ...model, write_access: mayChange(c.var.person, model) });
    })
    .post('/model/toggle', (c) => {
      const model = stored(c);
      return c.json(models.change(model.id, { is_active: !model.is_active, updated_at: now() }));
    })
    .post('/model/update', async (c) => {
      const form = await bodyOf(c);
      return c.json(
        models.put(modelFrom(c, platform, form, stored(c, mayChange, textOf(form.id)))),
      );
    })
    .post('/create', async (c) => {
      const form = await bodyOf(c);
      // Trimmed just as `modelFrom` does it, so the id that is tested is the id that gets saved.
      if (await isTaken(c.var.person, textOf(form.id).trim())) {
        refuse(
          c,
          409,
          '这个模型 ID 已被使用，请输入其他 ID。',
          'This model ID is taken. Choose another one.',
        );
      }
      return c.json(models.put(modelFrom(c, platform, form)));
    })

    .post('/import', administrator, async (c) => {
      const form = await bodyOf(c);
      const list = Array.isArray(form.models) ? form.models.filter(isRecord) : [];
      if (!list.length)
        refuse(c, 400, '文件里没有模型，请选择其他文件。', 'This file holds no models.');
      platform.store.together(() => {
        for (const entry of list) {
          // An exported catalogue entry carries the definition inside.
          const model = { ...(isRecord(entry.info) ? entry.info : {}), ...entry };
          // Where an entry and its `info` both have a field, the entry's own wins. An id that
          // exists already is updated and keeps its `created_at`; an unknown one becomes a new
          // record.
          models.put(modelFrom(c, platform, model, models.get(textOf(entry.id))));
        }
      });
      return c.json(true);
    })
    .delete('/delete/all', administrator, (c) => {
      removeModels(platform, models.all());
      return c.json(true);
    });
}

/**
 * Takes each optional value from the form first, then from the known record, then from a default.
 * A form without `is_active` therefore leaves a switched-off model off, while a new model starts
 * switched on.
 */
function modelFrom(
  c: Context<Visit>,
  platform: Platform,
  form: Json,
  known?: StoredModel,
): StoredModel {
  const id = textOf(form.id).trim();
  const name = requireShort(c, 'name', form.name, known?.name).trim();
  if (!id || !name) refuse(c, 400, '请输入模型名称和 ID。', 'Please enter a model name and ID.');
  const about = recordOf(known?.meta).description;
  // Called only for its refusal: the result is dropped, and `meta` is stored below as the form
  // sent it.
  requireShort(c, 'text', recordOf(form.meta).description, textOf(about));
  const { person } = c.var;
  // These defaults apply only to undefined. Leaving out `base_model_id` keeps the known base, but
  // sending null clears it, which only an administrator gets past the check below.
  const { base_model_id: base = known?.base_model_id, is_active = known?.is_active } = form;
  const base_model_id = textOf(base) || null;
  if (!base_model_id && person.role !== 'admin') {
    refuse(c, 403, '请选择一个基础模型。', 'Please choose a base model.');
  }
  // Its first description leaves such a model as open as it was.
  const isFirst = !base_model_id && !known && !Object.keys(recordOf(form.access_control)).length;
  // A definition with a base keeps its known owner, so an administrator who edits it doesn't take
  // it over. A record without a base belongs to whoever saved it last.
  return {
    id,
    name,
    owner: (base_model_id && known?.owner) || person.id,
    base_model_id,
    is_active: is_active !== false,
    meta: isRecord(form.meta) ? form.meta : (known?.meta ?? {}),
    params: isRecord(form.params) ? form.params : (known?.params ?? {}),
    access_control: isFirst
      ? null
      : ruleFrom(c, platform, 'models', form.access_control, known?.access_control),
    left_by: known?.left_by,
    created_at: known?.created_at ?? now(),
    updated_at: now(),
  };
}
