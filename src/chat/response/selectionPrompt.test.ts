/*
 * Fills prompt templates and compares the text and the order of the tool ids; the `$&` in the
 * selection must come through unchanged.
 */
import { expect, test } from 'vitest';
import { fillPrompt } from '#chat/response/selectionPrompt.ts';

test.each([
  ['a quote and a question', '{{SELECTED_CONTENT}}\n\n{{INPUT_CONTENT}}', '> a\n> $&\n\nWhy?', []],
  ['the first stand-in only', '{{CONTENT}} {{CONTENT}}', 'a\n$& {{CONTENT}}', []],
  [
    'tools, those with a text first',
    '{{TOOL:one}}Use {{the map|tool:id="two"}}: {{CONTENT}}',
    'Use the map: a\n$&',
    ['two', 'one'],
  ],
])('a prompt has %s', (_, template, prompt, toolIds) => {
  expect(fillPrompt(template, 'a\n$&', 'Why?')).toEqual({ prompt, toolIds });
});

// Only the template is searched, so the typed `{{CONTENT}}` stays and the template's own becomes
// "a".
test('what a person types is no stand-in', () => {
  expect(fillPrompt('{{INPUT_CONTENT}} {{CONTENT}}', 'a', '{{CONTENT}}').prompt).toBe(
    '{{CONTENT}} a',
  );
});
