/*
 * Checks with a faked service that a question fails with readable words unless it gets a proper
 * answer, and that a connection is tried from the right side with the right key.
 */
import { expect, test } from 'vitest';
import { NETWORK_PROBLEM_MESSAGE } from '#api/errorText.ts';
import { fakeService } from '#api/fakeService.ts';
import { submitChatCompletion, verifyCloudConnection } from '#api/inference.ts';

const stream = { headers: { 'content-type': 'text/event-stream' } };

// The last two rows arrive with status 200 and must fail all the same, because their bodies are
// not JSON.
test.each([
  ['a refusal', Response.json({ detail: 'Too long' }, { status: 400 }), 'Too long'],
  ['a broken gateway', new Response('', { status: 502 }), NETWORK_PROBLEM_MESSAGE],
  ['a stream', new Response('', stream), /^Streaming response was returned before/],
  ['a page', new Response('Please wait'), 'Please wait'],
])('%s is no answer to a question', async (_, answer, text) => {
  fakeService(answer);
  await expect(submitChatCompletion('t', {})).rejects.toThrow(text);
});

test('a connection is tried from the service, or from this browser with its own key', async () => {
  const calls = fakeService({}, {});
  const connection = { url: 'https://models.example/v1', key: 'k1', config: {} };
  await verifyCloudConnection('t1', connection);
  await verifyCloudConnection('t1', connection, true);
  expect(calls).toMatchObject([
    { method: 'POST', headers: { Authorization: 'Bearer t1' }, body: JSON.stringify(connection) },
    {
      method: 'GET',
      url: 'https://models.example/v1/models',
      headers: { Authorization: 'Bearer k1' },
    },
  ]);
  // `toBe` fits because the thrown value is the plain string, not an Error around it.
  await expect(verifyCloudConnection('t1', { url: '' })).rejects.toBe(
    'Cloud connection: URL is required',
  );
});
