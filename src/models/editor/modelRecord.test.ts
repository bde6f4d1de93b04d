/*
 * Pins down how a stored model becomes a draft for editing and a record again, and the helpers
 * around that: ids for new models, the choice of a base and the reasons not to save. Most tests go
 * through `saved`, which opens a model, lays edits over the draft and turns it back into a record.
 */
import { expect, test } from 'vitest';
import type { ModelRecord } from '#api/assistants.ts';
import {
  deriveUniqueModelId,
  draftOf,
  findBase,
  listBaseModels,
  recordOf,
  refusalOf,
  type ModelDraft,
} from '#models/editor/modelRecord.ts';

const stored: ModelRecord = {
  id: 'tutor',
  name: 'Tutor',
  base_model_id: 'lab.tiny',
  is_active: false,
  access_control: null,
  meta: {
    hidden: true,
    description: ' Asks first ',
    profile_image_url: '/tutor.png',
    suggestion_prompts: [{ title: ['A', ''], content: 'B' }],
    tags: [{ name: 'math' }],
    capabilities: { vision: false, file_context: false, own: true },
    knowledge: [{ id: 'physics', type: 'collection', name: 'Physics' }],
    defaultFeatureIds: ['search'],
    tts: { voice: 'warm' },
  },
  params: { system: 'Be kind', stop: ['a', ' b'], seed: 0, use_mmap: false, num_ctx: 4096 },
};

test('a model that is opened and saved is what it was', () => {
  const { capabilities } = stored.meta;
  // Four capabilities that the stored model doesn't mention come back as true. Those it has keep
  // their value, even false, and so does the unknown `own`.
  expect(recordOf(draftOf(stored))).toEqual({
    ...stored,
    meta: {
      ...stored.meta,
      capabilities: {
        file_upload: true,
        citations: true,
        status_updates: true,
        builtin_tools: true,
        ...capabilities,
      },
    },
  });
});

/** What is stored of a new model after these edits. */
const saved = (edits: Partial<ModelDraft>, model: Partial<ModelRecord> | null = null) =>
  recordOf({ ...draftOf(model), ...edits });

test.each([
  ['a, b,,c', ['a', ' b', 'c']],
  [',,', []],
  ['', undefined],
  [null, undefined],
])('the stop text %j is stored as %j', (stop, parts) => {
  // Spaces stay, since they can be part of a stop text; empty parts go. Commas alone give an empty
  // list, while an empty text stores nothing.
  expect(saved({ params: { stop } }).params.stop).toEqual(parts);
});

test('what stands on its default is not stored', () => {
  // Null and empty text mean the default, but 0 and false are real choices and have to be kept.
  const params = { temperature: null, reasoning_effort: '', seed: 0, use_mmap: false, top_k: 40 };
  expect(saved({ params, system: ' \n' }).params).toEqual({ seed: 0, use_mmap: false, top_k: 40 });

  const cleared = { voice: '', knowledge: [], description: '  ' };
  const { meta } = saved(cleared, { ...stored, meta: { ...stored.meta, filterIds: ['x'] } });
  expect(meta).not.toHaveProperty('tts');
  expect(meta).not.toHaveProperty('knowledge');
  // No edit touches `filterIds`, yet it is expected to go.
  expect(meta).not.toHaveProperty('filterIds');
  // A cleared description is stored as null rather than left out, unlike the voice and the
  // knowledge.
  expect(meta.description).toBeNull();
  // The switch wins over the text, which the draft still holds.
  expect(saved({ hasDescription: false }, stored).meta.description).toBeNull();
  // A new model starts with an empty object, whereas the null of a stored one stays null.
  expect(saved({}).access_control).toEqual({});
});

test('knowledge that older models name otherwise is found again', () => {
  const knowledge = [
    { collection_name: 'chemistry', name: 'Chemistry' },
    { collection_names: ['a', 'b'], name: 'Both' },
    { type: 'file', id: 'f', collection_name: 'file-f' },
  ];
  // A single collection name becomes the id, while several stay together as a list. The last item
  // already has an id and passes unchanged.
  expect(saved({}, { ...stored, meta: { knowledge } }).meta.knowledge).toEqual([
    { id: 'chemistry', name: 'Chemistry', legacy: true },
    { type: 'collection', collection_names: ['a', 'b'], name: 'Both', legacy: true },
    knowledge[2],
  ]);
});

// Only Latin letters end up in these ids, so a purely Chinese name falls back to "tarnis-model".
// Taken ids are compared without regard to case or outer spaces, and the number rises until one is
// free: with "My-Model" and "my-model-2" taken, the third is next.
test.each([
  ['数学', [], 'tarnis-model'],
  ['数学', ['Tarnis-Model '], 'tarnis-model-2'],
  ['八年级 数学', [], 'tarnis-model'],
  ['我的 Tutor 初二 B 班', [], 'tutor-b'],
  [' My  Model! ', ['My-Model', 'my-model-2'], 'my-model-3'],
])('%j beside %j gets the id %s', (name, taken, id) => {
  expect(deriveUniqueModelId(name, taken)).toBe(id);
});

test('models are built on models of the house and of providers, each offered once', () => {
  const bases = listBaseModels(
    [
      { id: 'tarnis-max-V1', name: 'Copy' },
      { id: 'llama:latest', name: 'Llama' },
      { id: 'Llama', name: 'Again' },
      { id: 'tutor', name: 'Tutor', preset: true },
      { id: 'built', name: 'Built', info: { base_model_id: 'llama' } },
      { id: 'self', name: 'Self' },
    ],
    'self',
  );
  // Left out are the preset, the model built on another, the one being edited and the second
  // Llama, which differs from the first only in case and the ":latest" ending.
  expect(bases.map(({ name }) => name)).toEqual(['Tarnis Max', 'Tarnis Standard', 'Llama']);
  // A base stored as "llama" is matched to the id on offer, "llama:latest"; an unknown one gives
  // null.
  expect([findBase(bases, 'llama'), findBase(bases, 'gone')]).toEqual(['llama:latest', null]);
});

test('nothing is saved while something is missing', () => {
  const draft = draftOf(stored);
  expect(refusalOf(draft, true)).toBe('');
  // The second argument tells whether a base is required.
  expect(refusalOf({ ...draft, baseId: null }, false)).toBe('');
  expect(refusalOf({ ...draft, baseId: null }, true)).toBe('Base Model is required.');
  // An upload under way holds back saving even when the rest is complete.
  expect(refusalOf({ ...draft, knowledge: [{ status: 'uploading' }] }, true)).toContain('files');
});
