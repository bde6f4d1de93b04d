/*
 * Checks that connections survive the way from the stored settings to a list and back, and which
 * texts count as headers.
 */
import { expect, test } from 'vitest';
import { configOf, connectionsIn, readHeaders } from '#models/admin/connections.ts';

/**
 * The keys are fewer than the addresses, and the options of b stand under its address instead of
 * its index.
 */
const stored = {
  ENABLE_CLOUD_INFERENCE: true,
  CLOUD_INFERENCE_URLS: ['http://a', 'http://b', 'http://c/'],
  CLOUD_INFERENCE_KEYS: ['key of a'],
  CLOUD_INFERENCE_CONFIGS: {
    0: { prefix_id: 'a' },
    2: { prefix_id: 'c' },
    'http://b': { prefix_id: 'b' },
  },
};

test('each connection keeps what belongs to it when another one goes', () => {
  const connections = connectionsIn(stored);
  expect(connections.map(({ config }) => config.prefix_id)).toEqual(['a', 'b', 'c']);
  // With b gone, c moves from index 2 to 1 and takes its options along. Its missing key becomes an
  // empty text.
  expect(configOf(true, connections.toSpliced(1, 1))).toEqual({
    ENABLE_CLOUD_INFERENCE: true,
    CLOUD_INFERENCE_URLS: ['http://a', 'http://c'],
    CLOUD_INFERENCE_KEYS: ['key of a', ''],
    CLOUD_INFERENCE_CONFIGS: { 0: { prefix_id: 'a' }, 1: { prefix_id: 'c' } },
  });
});

test.each([
  [' ', undefined],
  ['{"X-School": "a"}', { 'X-School': 'a' }],
  ['[1]', null],
  ['null', null],
  ['7', null],
  ['{', null],
])('the headers %j are %j', (text, headers) => {
  expect(readHeaders(text)).toEqual(headers);
});
