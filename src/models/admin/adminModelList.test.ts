/*
 * Runs the admin model list against a mocked service and checks which requests its changes lead to
 * and what it shows meanwhile. Before each test a new list loads two models: "tutor", which has a
 * stored record, and "max", which is only in the catalogue. That difference decides whether a
 * change updates a record or creates one.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import {
  createNewModel,
  getBaseModels,
  getModelById,
  getModels,
  toggleModelById,
  updateModelById,
  type ModelRecord,
} from '#api/assistants.ts';
import { AdminModelList } from '#models/admin/adminModelList.svelte.ts';

vi.mock('#api/assistants.ts');
vi.mock('#models/catalogue.ts', () => ({ refreshModels: async () => {} }));

const tutor: ModelRecord = {
  id: 'tutor',
  name: 'Tutor',
  base_model_id: 'max',
  is_active: true,
  meta: {},
  params: { system: 'Be kind' },
  access_control: {},
};
let list: AdminModelList;
/**
 * Looked up anew each time, because the list replaces an entry's object when it changes; one kept
 * from before would show old values.
 */
const entry = (id: string) => list.entries!.find((one) => one.id === id)!;

beforeEach(async () => {
  // Clears counts as well as answers; the tests that count calls rely on it.
  vi.resetAllMocks();
  vi.mocked(getBaseModels).mockResolvedValue([tutor]);
  vi.mocked(getModels).mockResolvedValue([
    { id: 'max', name: 'Max' },
    { id: 'tutor', name: 'Tutor', base_model_id: 'max', info: tutor },
  ]);
  vi.mocked(createNewModel).mockImplementation(async (_token, model) => model);
  vi.mocked(updateModelById).mockImplementation(async (_token, _id, model) => model);
  list = new AdminModelList();
  await list.load();
});

test('an assistant keeps its base, and what another window has changed, when it is edited or hidden', async () => {
  vi.mocked(getModelById).mockResolvedValue({ ...tutor, params: { system: 'Be brief' } });
  const found = { ...tutor, base_model_id: null, params: { system: 'Be kind', top_p: 1 } };
  // The person renames the model, drops `top_p` and adds `seed`, but leaves `system` alone. So "Be
  // brief" from the service survives, and the missing base is filled with "max" from the entry.
  await list.save({ ...found, name: 'Coach', params: { system: 'Be kind', seed: 7 } }, found);
  expect(updateModelById).toHaveBeenLastCalledWith('', 'tutor', {
    ...tutor,
    name: 'Coach',
    params: { system: 'Be brief', seed: 7 },
  });

  await list.setHidden(entry('tutor'), true);
  expect(updateModelById).toHaveBeenLastCalledWith('', 'tutor', {
    ...tutor,
    params: { system: 'Be brief' },
    meta: { hidden: true },
  });
});

test('a model of the house stays open to everybody when it is first described', async () => {
  await list.setActive(entry('max'), false);
  expect(createNewModel).toHaveBeenCalledExactlyOnceWith(
    '',
    expect.objectContaining({ id: 'max', is_active: false, access_control: null }),
  );
});

test('what could not be changed shows as it was', async () => {
  vi.mocked(toggleModelById).mockRejectedValue('Offline');
  const turning = list.setActive(entry('tutor'), false);
  // Read before the request has settled: the change shows as soon as the method is called.
  expect(entry('tutor').is_active).toBe(false);
  await expect(turning).rejects.toBe('Offline');
  expect(entry('tutor').is_active).toBe(true);

  vi.mocked(getModelById).mockRejectedValue('Offline');
  await expect(list.setHidden(entry('tutor'), true)).rejects.toBe('Offline');
  expect(entry('tutor').meta.hidden).toBeUndefined();
});

test('a switch means what it shows, though the service only flips', async () => {
  // Another window had switched it off already.
  vi.mocked(toggleModelById).mockResolvedValueOnce({ ...tutor, is_active: true });
  // The first flip answers true where false was wanted, so a second one has to follow.
  await list.setActive(entry('tutor'), false);
  expect(toggleModelById).toHaveBeenCalledTimes(2);
});

test('the list stays when it can not be read again', async () => {
  vi.mocked(getModels).mockRejectedValue('Offline');
  await expect(list.load()).rejects.toBe('Offline');
  // `isLost` is only for a list that never arrived; here the two entries from the first load are
  // still there.
  expect([list.entries?.length, list.isLost]).toEqual([2, false]);
});
