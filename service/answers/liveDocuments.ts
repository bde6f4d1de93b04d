import type { Server, Socket } from 'socket.io';
import * as Y from 'yjs';
import { isRecord, textOf } from '../base/http.ts';
import type { Platform } from '../platform.ts';

/** What the service answers with while a document holds nothing. */
const EMPTY = new Uint8Array([0, 0]);

export const documentContentId = (chatId: string) => `document:${chatId}`;
const roomOf = (documentId: string) => `writes:${documentId}`;

/** Bytes come as such, or as a list of numbers. */
function bytesOf(value: unknown): Uint8Array | null {
  if (value instanceof Uint8Array) return value;
  const isList = Array.isArray(value) && value.every((byte) => Number.isInteger(byte));
  return isList ? Uint8Array.from(value as number[]) : null;
}

/**
 * Texts that several pages write at the same time. Each belongs to a chat and has its id: whoever may
 * write the chat may join. The service joins what everybody writes and hands it to the others.
 */
export function shareDocuments(server: Server, socket: Socket, platform: Platform) {
  const { chats, contents } = platform;
  /** The cursors that this page has shown, by document. */
  const cursors = new Map<string, Set<string>>();

  const mayWrite = (id: string) =>
    Boolean(socket.data.person) && chats.get(id)?.owner === socket.data.person;

  /** For events about a document: its id for whoever writes in it, else nothing happens. */
  function on(event: string, answer: (id: string, payload: Record<string, unknown>) => void) {
    socket.on(event, (payload) => {
      const id = isRecord(payload) ? textOf(payload.document_id) : '';
      if (!id || !mayWrite(id)) return;
      if (event === 'ydoc:document:join' || socket.rooms.has(roomOf(id))) answer(id, payload);
    });
  }

  function sendState(document_id: string) {
    const sessions = [...(server.sockets.adapter.rooms.get(roomOf(document_id)) ?? [])];
    const state = contents.get(documentContentId(document_id)) ?? EMPTY;
    socket.emit('ydoc:document:state', { document_id, state, sessions });
  }

  /** Nobody sees the cursor of a page that has gone. */
  function leave(document_id: string) {
    const gone = [...(cursors.get(document_id) ?? [])].map((client) => [client, null]);
    cursors.delete(document_id);
    if (gone.length) {
      const update = Buffer.from(JSON.stringify(Object.fromEntries(gone)));
      socket.to(roomOf(document_id)).emit('ydoc:awareness:update', { document_id, update });
    }
    void socket.leave(roomOf(document_id));
  }

  on('ydoc:document:join', (id) => {
    void socket.join(roomOf(id));
    sendState(id);
  });
  on('ydoc:document:state', sendState);
  on('ydoc:document:update', (document_id, payload) => {
    const update = bytesOf(payload.update);
    if (!update) return;
    try {
      const known = contents.get(documentContentId(document_id));
      Y.decodeUpdate(update);
      contents.put(
        documentContentId(document_id),
        known ? Y.mergeUpdates([known, update]) : update,
      );
    } catch {
      // Not a change of a document: nobody gets it.
      return;
    }
    const change = { document_id, socket_id: socket.id, update };
    socket.to(roomOf(document_id)).emit('ydoc:document:update', change);
  });
  on('ydoc:awareness:update', (document_id, payload) => {
    const update = bytesOf(payload.update);
    if (!update) return;
    try {
      const clients = Object.keys(JSON.parse(Buffer.from(update).toString()));
      cursors.set(document_id, new Set([...(cursors.get(document_id) ?? []), ...clients]));
    } catch {
      return;
    }
    socket.to(roomOf(document_id)).emit('ydoc:awareness:update', { document_id, update });
  });
  on('ydoc:document:leave', leave);
  socket.on('disconnecting', () => [...cursors.keys()].forEach(leave));
}

/** A connection that goes on as somebody else no longer hears what the former person writes. */
export function leaveDocuments(socket: Socket) {
  for (const room of socket.rooms) if (room.startsWith(roomOf(''))) void socket.leave(room);
}
