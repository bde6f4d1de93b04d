/*
 * Runs the placeholder filling against a fixed clock, a fake clipboard and a replaced session
 * call, so each value is known beforehand. The fetched record and the user store hold different
 * people, which shows in the result where a value came from. Each test overrides only the source
 * it wants to fail or change.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getSessionUser, type SessionUser } from '#api/session.ts';
import { user } from '#app/stores.ts';
import { toast } from '#components/common/toast.ts';
import { applyPromptPlaceholders } from '#composer/promptPlaceholders.ts';

vi.mock('#api/session.ts', { spy: true });
vi.mock('#components/common/toast.ts', () => ({ toast: { error: vi.fn() } }));

const clipboard = { readText: vi.fn(), read: vi.fn() };

beforeEach(() => {
  vi.clearAllMocks();
  // Months count from 0, so this is 4 March 2026 in local time, one day before the birthday in the
  // record: the age is still 13, not 14.
  vi.useFakeTimers({ now: new Date(2026, 2, 4, 9, 5, 7) });
  vi.stubGlobal('navigator', { clipboard });
  clipboard.read.mockResolvedValue([]);
  vi.mocked(getSessionUser).mockResolvedValue({
    name: 'Lin',
    bio: '',
    date_of_birth: '2012-03-05',
  } as SessionUser);
  user.set({ name: 'Known', bio: 'Here before' } as SessionUser);
});
afterEach(() => vi.useRealTimers());

test.each([
  ['{{CURRENT_DATE}} {{CURRENT_TIME}}, {{CURRENT_WEEKDAY}}', '2026-03-04 09:05:07, Wednesday'],
  ['{{USER_NAME}} and {{USER_NAME}}: {{USER_AGE}}', 'Lin and Lin: 13'],
  ['{{USER_BIO}} {{user_name}} {{ USER_NAME }}', '{{USER_BIO}} {{user_name}} {{ USER_NAME }}'],
  ['{{USER_LANGUAGE}}', 'en-US'],
])('fills %s', async (text, filled) => {
  expect(await applyPromptPlaceholders(text)).toBe(filled);
});

// The clipboard is filled first, so a name placeholder inside the copied text is still found
// afterwards.
test('a copied text keeps its signs, and its own placeholders are filled too', async () => {
  clipboard.readText.mockResolvedValue("$& $'\r\n{{USER_NAME}}");
  expect(await applyPromptPlaceholders('<{{CLIPBOARD}}>')).toBe("<$& $'\nLin>");
});

test('copied pictures are handed on, also when the text can not be read', async () => {
  clipboard.readText.mockRejectedValue(new Error('Denied'));
  // The blob has no type of its own; the file takes its type and its ending from the item's list.
  const getType = async () => new Blob(['x']);
  clipboard.read.mockResolvedValue([{ types: ['text/html', 'image/png'], getType }]);
  const pictures: File[] = [];
  const text = await applyPromptPlaceholders('{{CLIPBOARD}}', (file) => pictures.push(file));
  expect(text).toBe('{{CLIPBOARD}}');
  expect(toast.error).toHaveBeenCalledOnce();
  expect(pictures.map(({ name, type }) => [name, type])).toEqual([
    ['clipboard-image.png', 'image/png'],
  ]);
});

test('a record that can not be read takes no text away, and is only read when it is needed', async () => {
  vi.mocked(getSessionUser).mockRejectedValue(new Error('Offline'));
  expect(await applyPromptPlaceholders('Explain {{topic}} on {{CURRENT_DATE}}')).toBe(
    'Explain {{topic}} on 2026-03-04',
  );
  expect(getSessionUser).not.toHaveBeenCalled();
  expect(await applyPromptPlaceholders('I am {{USER_NAME}}. {{USER_BIO}}')).toBe(
    'I am Known. Here before',
  );
  // Name and bio share one read, even a failed one.
  expect(getSessionUser).toHaveBeenCalledOnce();
});
