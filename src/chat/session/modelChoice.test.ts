/*
 * Checks which models a new chat opens with, against a catalogue of two visible models and a
 * hidden one.
 */
import { expect, test } from 'vitest';
import { model } from '#chat/fixtures/fakeService.ts';
import { modelsForNewChat } from '#chat/session/modelChoice.ts';

const catalogue = [model('a'), model('b'), model('secret', { meta: { hidden: true } })];

// In the hidden row 'secret' is the first wish with a choice, then gets filtered out; the first
// visible model, 'a', steps in, and the service's 'b' is not tried.
test.each([
  ['the address', { named: 'b,gone', ofFolder: ['a'] }, ['b']],
  ['the folder', { ofFolder: ['b'], remembered: ['a'] }, ['b']],
  ['this tab', { remembered: ['b'], ofPerson: ['a'] }, ['b']],
  ['the person, unless it is hidden', { ofPerson: ['secret'], ofService: ['b'] }, ['a']],
  ['the service', { ofPerson: [''], ofService: ['b'] }, ['b']],
  ['the catalogue', {}, ['a']],
])('a new chat begins with the models of %s', (_, wishes, models) => {
  expect(modelsForNewChat(wishes, catalogue).models).toEqual(models);
});

test('a single model that is not there is looked for, once the catalogue is known', () => {
  expect(modelsForNewChat({ named: 'new' }, catalogue)).toEqual({
    models: ['a'],
    searchFor: 'new',
  });
  expect(modelsForNewChat({ named: 'new' }, [])).toEqual({ models: ['new'], searchFor: undefined });
});
