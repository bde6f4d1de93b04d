import { expect, test } from 'vitest';
import {
  loadComposerDraft,
  sanitizeComposerDraft,
  saveComposerDraft,
} from '#chat/session/composerDraft.ts';

const longest = 'x'.repeat(1_000_000);

test.each([
  ['an address that runs something', { url: 'javascript:alert(1)' }, undefined],
  ['the same with an id', { url: 'javascript:alert(1)', id: 'r1' }, 'r1'],
  ['an address with a password', { url: 'https://me:secret@a.example/x', id: 'r1' }, 'r1'],
  ['another host in disguise', { url: '//a.example/x' }, undefined],
  ['a path of our own', { url: '/static/x.pdf' }, '/static/x.pdf'],
  ['a picture without an address', { type: 'image', url: '', id: 'r1' }, 'r1'],
  ['an upload that never ended', { status: 'uploading' }, undefined],
])('a draft keeps of %s only what is safe', (_, file, url) => {
  const draft = sanitizeComposerDraft({ files: [file] })!;
  expect(draft.files[0]?.url).toBe(url);
});

test('a draft that can not be used is forgotten', () => {
  const storage = new Map<string, string>();
  const guarded = {
    read: (key: string) => storage.get(key) ?? null,
    write: (key: string, value: string) => Boolean(storage.set(key, value)),
    remove: (key: string) => void storage.delete(key),
  };
  expect(saveComposerDraft(guarded, { prompt: longest }, 'c1')).toBe(true);
  expect(loadComposerDraft(guarded, 'c1')?.prompt).toHaveLength(1_000_000);
  expect(saveComposerDraft(guarded, { prompt: `${longest}x` }, 'c1')).toBe(false);
  storage.set('tn.draft', '{"prompt": ');
  expect(loadComposerDraft(guarded)).toBeNull();
  expect(storage.size).toBe(0);
});
