/*
 * Pins down the text that leaves the app in exports: readable prose without thoughts, tool calls,
 * signatures or identifiers, file names that can be saved, and chat transcripts. Results are
 * compared as exact strings, so a change in spacing or line breaks fails too.
 */
import { expect, test } from 'vitest';
import { getReadableChatTranscript } from '#content/chatExport.ts';
import { safeExportText, sanitizeExportFileName } from '#content/exportText.ts';

/**
 * Holds signs that Markdown would read as a heading, bold text or a tag, to show that fenced code
 * passes through unchanged.
 */
const code = '# no heading\nprint(x**2 - a*b, "<p>")';

// Inputs are unknown because strings, records and lists of message parts go through the same
// function. In the thoughts row the second tag never closes and takes the rest along, leaving
// "Yes".
test.each<[string, unknown, string]>([
  ['marks go, words stay', '## **Why** _so_\n\n> [here](https://a.b/c) `x`', 'Why so\n\nhere x'],
  ['formulas are written out', 'If $a \\le \\frac{1}{2}$ then', 'If a ≤ (1)/(2) then'],
  ['code keeps its signs', `Run:\n\n\`\`\`python\n${code}\n\`\`\``, `Run:\n\n${code}`],
  ['thoughts stay at home', '<think>Hm</think>Yes<think>and', 'Yes'],
  [
    'folded text stays, thoughts and tool calls go',
    '<details type="tool_calls" result="1">x</details><details type="thinking">Hm</details>' +
      '<details><summary>思考过程</summary>Hm</details><details><summary>More</summary>Text</details>',
    'More\nText',
  ],
  [
    'signatures leave addresses',
    'https://a.b/c.pdf?token=1, https://a.b/c.png?sig=2.',
    'https://a.b/c.pdf, [Image].',
  ],
  ['an option', { id: 4, label: 'B', text: 'Water' }, 'B. Water'],
  [
    'a record in a fence',
    '```json\n{"question": "Why?", "student_answer": "So", "userId": 7, "apiToken": "x"}\n```',
    'Question: Why?\nStudent answer: So',
  ],
  [
    'parts of a message',
    [
      { type: 'reasoning', text: 'Hm' },
      { type: 'text', text: 'Yes' },
    ],
    'Yes',
  ],
])('%s', (_, value, expected) => {
  expect(safeExportText(value)).toBe(expected);
});

test('file names hold nothing that a file system refuses', () => {
  // A run of refused characters leaves one hyphen: the closing quote and both question marks
  // become a single "-".
  expect(sanitizeExportFileName('a/b: "c"??')).toBe('a-b- -c-');
  expect(sanitizeExportFileName('  ', 'response')).toBe('response');
});

test('a transcript has the tags that people speak of, and no thoughts of models', () => {
  // The user's tags survive while the model's bold tags go, and the system message is left out
  // altogether.
  const chat = [
    { role: 'user', content: '<b>a</b> or `<i>`?\n\n    <p>' },
    { role: 'assistant', content: '<think>Hm</think><b>Both</b>' },
    { role: 'system', content: 'Be kind' },
  ];
  expect(getReadableChatTranscript(chat)).toBe(
    '### User\n<b>a</b> or <i>?\n\n<p>\n\n### Assistant\nBoth',
  );
});
