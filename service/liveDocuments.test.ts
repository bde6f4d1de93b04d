/*
 * Checks over real connections that two pages of one person share a document and its cursors,
 * while somebody else's page can neither join, write nor listen. It is one sequence: each step
 * builds on the state the earlier ones left. Listeners are set before the event that brings the
 * answer, which would otherwise be missed.
 */
import { expect, test } from 'vitest';
import * as Y from 'yjs';
import { startService } from './testService.ts';

const service = await startService();

test('what two pages write offline comes together, and nobody else joins', async () => {
  const [token, other] = [await service.signIn('student'), await service.signIn('teacher')];
  const { id: document_id } = await service
    .as(token)
    .read('POST', '/tarnis/platform/v2/conversations/new', { chat: { title: '提纲' } });
  // Joining is answered with the whole state, so joining again also serves to read it later.
  const stateOf = (socket: Awaited<ReturnType<typeof service.connect>>) => {
    const answer = new Promise<{ state: Uint8Array; sessions: string[] }>((resolve) =>
      socket.once('ydoc:document:state', resolve),
    );
    socket.emit('ydoc:document:join', { document_id });
    return answer;
  };
  const write = (text: string) => {
    const doc = new Y.Doc();
    doc.getText('t').insert(0, text);
    return Array.from(Y.encodeStateAsUpdate(doc));
  };
  const [laptop, phone, stranger] = [
    await service.connect(token),
    await service.connect(token),
    await service.connect(other),
  ];
  const overheard: unknown[] = [];
  stranger.onAny((event) => String(event).startsWith('ydoc:') && overheard.push(event));
  stranger.emit('ydoc:document:join', { document_id });
  stranger.emit('ydoc:document:update', { document_id, update: write('x') });

  // Two zeros are the Yjs update of an empty document: the stranger's `x` has not got in.
  expect([...new Uint8Array((await stateOf(laptop)).state)]).toEqual([0, 0]);
  expect((await stateOf(phone)).sessions).toHaveLength(2);
  const heard = new Promise<{ socket_id: string }>((resolve) =>
    phone.once('ydoc:document:update', resolve),
  );
  // These bytes are no valid update. The state read below must still decode and hold both real
  // texts.
  laptop.emit('ydoc:document:update', { document_id, update: [9, 9, 9] });
  // The sender claims the id `x`, but the phone must hear the real id of the connection.
  laptop.emit('ydoc:document:update', { document_id, socket_id: 'x', update: write('甲') });
  expect((await heard).socket_id).toBe(laptop.id);
  phone.emit('ydoc:document:update', { document_id, update: write('乙') });

  const doc = new Y.Doc();
  Y.applyUpdate(doc, new Uint8Array((await stateOf(phone)).state));
  // Both texts were inserted at position 0 independently, so Yjs may put either first; sorting
  // makes the result certain.
  expect([...doc.getText('t').toString()].toSorted()).toEqual(['乙', '甲']);

  const nextCursor = () =>
    new Promise<string>((resolve) =>
      phone.once('ydoc:awareness:update', ({ update }) => resolve(String(Buffer.from(update)))),
    );
  const shown = nextCursor();
  const cursor = '{"7":{"user":{"name":"李子墨"}}}';
  laptop.emit('ydoc:awareness:update', { document_id, update: Array.from(Buffer.from(cursor)) });
  expect(await shown).toBe(cursor);
  const gone = nextCursor();
  // The service itself must clear the cursor: key `7` from the laptop's last message comes back as
  // null.
  laptop.disconnect();
  expect(await gone).toBe('{"7":null}');
  expect(overheard).toEqual([]);
});
