/*
 * Covers how the blanks of a prompt are read, named and filled, and how a typed place is
 * understood. Each table row goes through one pure function, so no setup is shared and order
 * between tests is free.
 */
import { expect, test } from 'vitest';
import { fillVariables, parseInputVariableSpecs, variableLabel } from '#composer/inputVariables.ts';
import { readPosition } from '#composer/mapPosition.ts';

test.each([
  ['nothing to fill in', 'Plain { text } and {{ two words }}', []],
  ['a bare word', '{{ topic }}, {{topic}}', [['topic', { type: 'text' }]]],
  [
    'fields before bare words, and one field for both',
    '{{day}} {{level}} {{level | select:options=["easy","hard"]:required}}',
    [
      ['level', { type: 'select', options: ['easy', 'hard'], required: true }],
      ['day', { type: 'text' }],
    ],
  ],
  [
    'quotes around colons and equals signs, and empty options',
    '{{t|type=text:placeholder="at 8:00 = early"::default=a=b:label=}}',
    [['t', { type: 'text', placeholder: 'at 8:00 = early', default: 'a=b', label: true }]],
  ],
  [
    'a damaged list as text',
    '{{t|select:options=[a,b]}}',
    [['t', { type: 'select', options: '[a,b]' }]],
  ],
  [
    'a later field in the place of the earlier one',
    '{{a|text}}{{b|date}}{{a|number:min=1}}',
    [
      ['a', { type: 'number', min: '1' }],
      ['b', { type: 'date' }],
    ],
  ],
])('reads %s', (_what, text, variables) => {
  // Spreading the map into pairs makes the order of the form count: blanks with a field come
  // first, and a repeated name keeps its first place with its last field.
  expect([...parseInputVariableSpecs(text)]).toEqual(variables);
});

test.each([
  ['USER_BIO', {}, 'USER BIO'],
  ['dueDate', {}, 'Due Date'],
  ['due-date_2', {}, 'Due date 2'],
  ['__', {}, '__'],
  ['x', { label: ' 日期 ' }, '日期'],
])('calls %s %j "%s"', (name, options, label) => {
  expect(variableLabel(name, { type: 'text', ...options })).toBe(label);
});

// `$&` must survive as text, false and an empty string still count as values, and `constructor`
// stays because only the object's own keys fill a blank.
test('values replace their blanks, whatever they hold, and leave the others', () => {
  const text = '{{ count | number:min=1 }} of {{total}}, {{done}}{{note}} {{constructor}}';
  expect(fillVariables(text, { count: 5, total: "$& '$1'", done: false, note: '' })).toBe(
    "5 of $& '$1', false {{constructor}}",
  );
});

// Both comma forms separate; the blank halves of ", " must not pass as 0, 0.
test.each([
  ['30.2741, 120.1551', [30.2741, 120.1551]],
  ['30，120', [30, 120]],
  ['<b>1</b>, 2', null],
  ['91, 10', null],
  ['30', null],
  [', ', null],
])('%j is the place %j', (text, place) => {
  expect(readPosition(text)).toEqual(place);
});
