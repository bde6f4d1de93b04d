import type { Server as HttpServer } from 'node:http';
import { Server, type Socket } from 'socket.io';
import { leaveDocuments, shareDocuments } from './answers/liveDocuments.ts';
import { answersTo, originsOf } from './base/hosts.ts';
import { isRecord, textOf } from './base/http.ts';
import { isOpen, sessionOf } from './base/sessions.ts';
import type { Platform } from './platform.ts';

const CHECK_TIME = 2000;
/** Milliseconds in which a page that has lost its connection is expected back. */
const COMES_BACK = 20_000;
const NEWS = 'tarnis:notifications';

/** The live connection: who is here, and the events that go to them. */
export class Realtime {
  readonly server: Server;
  #platform: Platform;
  #check: NodeJS.Timeout;
  /** When the notices of each person last changed, on a clock that nobody sets. */
  #newsAt = new Map<unknown, number>();

  constructor(http: HttpServer, platform: Platform) {
    this.#platform = platform;
    this.server = new Server(http, {
      path: '/tarnis/realtime',
      serveClient: false,
      cors: { origin: originsOf(platform.options) },
      allowRequest: ({ headers }, decide) =>
        decide(null, answersTo(headers.host, platform.options.hosts)),
    });
    this.server.on('connection', (socket) => this.#welcome(socket));
    this.#check = setInterval(() => this.#closeExpired(), CHECK_TIME);
  }

  async close() {
    clearInterval(this.#check);
    await this.server.close();
  }

  /** An event for one person, on every page that this person has open. */
  send(personId: string, event: string, payload: unknown) {
    this.server.to(roomOf(personId)).emit(event, payload);
  }

  /** The notices of a person have changed. A page that is still connecting hears of it once it is here. */
  tellNews(personId: string) {
    this.#newsAt.set(personId, performance.now());
    this.send(personId, NEWS, {});
  }

  /**
   * Puts a question to one page of a person, and again when the page comes back over another connection. Gives
   * nothing without an answer: when the page is closed, or stays away.
   */
  async ask(
    personId: string,
    socketId: string,
    event: string,
    payload: unknown,
    stop: AbortSignal,
  ) {
    const first = this.server.sockets.sockets.get(socketId);
    if (!first || !this.belongs(socketId, personId)) return null;
    stop.throwIfAborted();
    const { promise, resolve, reject } = Promise.withResolvers<unknown>();
    let latest: Socket;
    let away: NodeJS.Timeout | undefined;
    const put = (socket: Socket) => {
      if (pageOf(socket) !== pageOf(first) || !this.belongs(socket.id, personId)) return;
      clearTimeout(away);
      latest = socket;
      socket.emit(event, payload, resolve);
      socket.once('disconnect', (reason) => {
        const isClosed = /namespace|shutting down/.test(reason);
        if (socket === latest) away = setTimeout(resolve, isClosed ? 0 : COMES_BACK, null).unref();
      });
    };
    const giveUp = () => reject(stop.reason);
    stop.addEventListener('abort', giveUp);
    this.server.on('connection', put);
    put(first);
    return promise.finally(() => {
      clearTimeout(away);
      this.server.off('connection', put);
      stop.removeEventListener('abort', giveUp);
    });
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
    return { user_count: people.size, model_ids: [...models] };
  }

  /** Cuts connections as a bad network does: the pages connect again by themselves. */
  drop(personId?: string) {
    for (const socket of this.server.sockets.sockets.values()) {
      if (!personId || socket.data.person === personId) socket.conn.close();
    }
  }

  /** Ends the connections of a session for good. */
  signOut(sessionId: string) {
    this.server.in(sessionId).disconnectSockets(true);
  }

  /** Lets the connections of a session go on with another, as when two accounts become one. */
  handOver(sessionId: string, token: string) {
    for (const id of this.server.sockets.adapter.rooms.get(sessionId) ?? []) {
      this.#announce(this.server.sockets.sockets.get(id)!, { session_ticket: token });
    }
  }

  /** A session may end while nobody asks for anything. */
  #closeExpired() {
    const { sessions } = this.#platform;
    const open = new Set([...this.server.sockets.sockets.values()].map(({ data }) => data.session));
    for (const id of open) {
      const session = id && sessions.get(id);
      if (session && !isOpen(session)) this.signOut(id);
    }
  }

  #welcome(socket: Socket) {
    const { auth } = socket.handshake;
    this.#announce(socket, auth);
    const newsAt = this.#newsAt.get(socket.data.person) ?? -Infinity;
    if (performance.now() - newsAt < auth.page_age) socket.emit(NEWS, {});
    socket.on('tarnis:session', (payload) =>
      this.#announce(socket, isRecord(payload) ? payload.auth : null),
    );
    socket.on('tarnis:usage', (payload) => {
      if (!socket.data.person || !isRecord(payload)) return;
      socket.data.model = textOf(payload.model);
      socket.data.usedAt = Date.now();
    });
    shareDocuments(this.server, socket, this.#platform);
  }

  /** Notes whose connection this is. */
  #announce(socket: Socket, auth: unknown) {
    const token = isRecord(auth) ? textOf(auth.session_ticket) : '';
    const found = token ? sessionOf(this.#platform, token) : null;
    for (const room of socket.data.rooms ?? []) socket.leave(room);
    if (socket.data.person !== found?.person.id) leaveDocuments(socket);
    socket.data.person = found?.person.id;
    socket.data.session = found?.session.id;
    socket.data.rooms = found ? [roomOf(found.person.id), found.session.id] : [];
    socket.join(socket.data.rooms);
  }
}

/** A page goes by the first connection it had, which it names with each later one. */
const pageOf = ({ id, handshake }: Socket) => textOf(handshake.auth.page) || id;

const roomOf = (personId: string) => `person:${personId}`;

/** Every page of a person learns at once that their notices changed; many changes are one piece of news. */
export function announceNotices({ notices, realtime }: Platform) {
  const people = new Set<string>();
  notices.onChange = ({ owner }) => {
    if (!people.size) {
      setImmediate(() => {
        for (const person of people) realtime.tellNews(person);
        people.clear();
      });
    }
    people.add(owner);
  };
}
