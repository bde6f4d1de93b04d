/*
 * Checks the stored order of models: b and d are unknown to it, so they follow sorted by id.
 */
import { expect, test } from 'vitest';
import { idsIn, orderedIds } from '#models/admin/modelOrder.ts';

const models = ['a', 'd', 'b', 'c'].map((id) => ({ id, name: id }));

test('new models follow the ordered ones, and lost ones are left out', () => {
  expect(orderedIds(models, ['c', 'gone', 'a'])).toEqual(['c', 'a', 'b', 'd']);
  expect(idsIn('a,,b')).toEqual(['a', 'b']);
});
