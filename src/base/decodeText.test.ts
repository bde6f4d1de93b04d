/*
 * Checks that the encoding is found from the bytes alone, and that binary data is not taken for a
 * text.
 */
import { expect, test } from 'vitest';
import { decodeText, isReadable } from '#base/decodeText.ts';

/**
 * Little-endian and without a mark of its own; `swap16` turns the pairs round for the big-endian
 * example.
 */
const wide = (text: string) => Buffer.from(text, 'utf16le');

test.each([
  ['UTF-8', '光合作用', Buffer.from('光合作用')],
  ['what mainland programs saved', '姓名,王璟', Buffer.from('d0d5c3fb2ccdf5ad5a', 'hex')],
  ['pinyin and Greek in it', 'Lǚ Měi：∠α', Buffer.from('4ca8b7204da8a769a3baa1cfa6c1', 'hex')],
  ['what programs in Taiwan saved', '光合作用', Buffer.from('a5faa658a740a5ce', 'hex')],
  ['UTF-16 with its mark', '一年级', wide('\ufeff一年级')],
  ['UTF-16 without one', '一一\n二', wide('一一\n二')],
  ['UTF-16 the other way round', 'x = 一', wide('x = 一').swap16()],
])('reads %s', (_kind, text, bytes) => {
  expect(decodeText(bytes)).toBe(text);
});

test.each(['d0cf11e0a1b11ae10000000000003e00', '01000200', '410000d84200'])(
  'a document of programs is no text: %s',
  (bytes) => {
    // Such bytes fall back to UTF-8, which keeps each zero as the `\0` that `isReadable` looks
    // for.
    expect(isReadable(decodeText(Buffer.from(bytes, 'hex')))).toBe(false);
  },
);
