import type { Server as HttpServer } from 'node:http';
import { Server, type Socket } from 'socket.io';
import { isRecord, textOf } from './base/http.ts';
import { sessionOf } from './base/sessions.ts';
import type { Platform } from './platform.ts';

/** The live connection: who is here, and the events that go to them. */
export class Realtime {
  readonly server: Server;
  #platform: Platform;

  constructor(http: HttpServer, platform: Platform) {
    this.#platform = platform;
    this.server = new Server(http, { path: '/tarnis/realtime', serveClient: false });
    this.server.on('connection', (socket) => this.#welcome(socket));
  }

  /** An event for one person, on every page that this person has open. */
  send(personId: string, event: string, payload: unknown) {
    this.server.to(roomOf(personId)).emit(event, payload);
  }

  /** Puts a question to one page and waits for its answer, or null when it is gone. */
  async ask(socketId: string, event: string, payload: unknown): Promise<unknown> {
    const socket = this.server.sockets.sockets.get(socketId);
    return socket
      ? socket
          .timeout(120_000)
          .emitWithAck(event, payload)
          .catch(() => null)
      : null;
  }

  /** Whether this socket is there and belongs to this person. */
  belongs(socketId: unknown, personId: string) {
    return (
      typeof socketId === 'string' &&
      !!this.server.sockets.adapter.rooms.get(roomOf(personId))?.has(socketId)
    );
  }

  /** Who is connected now, and which models answer for them. */
  presence() {
    const sockets = [...this.server.sockets.sockets.values()];
    const people = new Set(sockets.map((socket) => socket.data.person).filter(Boolean));
    const models = new Set(
      sockets
        .filter((socket) => Date.now() - (socket.data.usedAt ?? 0) < 3000)
        .map((socket) => socket.data.model),
    );
    return { user_count: people.size, user_ids: [...people], model_ids: [...models] };
  }

  drop(personId?: string) {
    (personId ? this.server.in(roomOf(personId)) : this.server).disconnectSockets(true);
  }

  #welcome(socket: Socket) {
    const announce = (auth: unknown) => {
      const token = isRecord(auth) ? textOf(auth.session_ticket) : '';
      const found = token ? sessionOf(this.#platform, token) : null;
      if (socket.data.person) socket.leave(roomOf(socket.data.person));
      socket.data.person = found?.person.id;
      if (found) socket.join(roomOf(found.person.id));
    };

    announce(socket.handshake.auth);
    socket.on('tarnis:session', (payload) => announce(isRecord(payload) ? payload.auth : null));
    socket.on('tarnis:usage', (payload) => {
      if (!isRecord(payload)) return;
      socket.data.model = textOf(payload.model);
      socket.data.usedAt = Date.now();
    });
  }
}

const roomOf = (personId: string) => `person:${personId}`;
