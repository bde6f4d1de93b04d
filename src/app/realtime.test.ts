import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { Server } from 'socket.io';
import { get } from 'svelte/store';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { fakeStorage } from '#api/fakeService.ts';

const http = createServer();
const server = new Server(http, { path: '/tarnis/realtime', pingInterval: 1e9 });
const tickets: string[] = [];
/** How the page names itself with each connection. */
const pages: unknown[] = [];
const heard: string[] = [];
server.on('connection', (socket) => {
  tickets.push(socket.handshake.auth.session_ticket);
  pages.push(socket.handshake.auth.page);
  socket.onAny((event) => heard.push(event));
});

beforeAll(async () => {
  await new Promise<void>((ready) => http.listen(0, '127.0.0.1', ready));
  const { port } = http.address() as AddressInfo;
  vi.stubGlobal('location', { origin: `http://127.0.0.1:${port}` });
  vi.stubGlobal('window', new EventTarget());
  // The check of the release never answers; nothing may wait for it.
  vi.doMock('#api/session.ts', () => ({ getBackendRelease: () => new Promise(() => {}) }));
  vi.useFakeTimers({ shouldAdvanceTime: true });
});
afterAll(() => server.close());

test('a page keeps one connection and one heartbeat, however often it is dropped', async () => {
  const storage = fakeStorage('localStorage', { 'tarnis.session.v1': 'ticket 0' });
  const { scheduleRealtimeConnect, whenConnected } = await import('#app/realtime.ts');
  const { realtimeOnline, socket, socketConnected } = await import('#app/stores.ts');
  expect(get(socketConnected)).toBe(true);
  let noticeCounts = 0;
  window.addEventListener('tarnis:notification-refresh', () => noticeCounts++);

  scheduleRealtimeConnect(false);
  scheduleRealtimeConnect(false);
  // A question asked as soon as the page is there.
  await whenConnected();
  expect(get(socket)?.connected).toBe(true);
  const first = get(socket)?.id;
  await vi.waitFor(() => expect(heard).toEqual(['tarnis:session']), 5000);

  for (const round of [1, 2, 3]) {
    storage['tarnis.session.v1'] = `ticket ${round}`;
    // Closed by the service, then lost on the way.
    if (round % 2) server.disconnectSockets(true);
    else for (const socket of server.sockets.sockets.values()) socket.conn.close();
    await vi.waitFor(() => expect(get(socketConnected)).toBe(false));
    await vi.advanceTimersByTimeAsync(8000);
    await vi.waitFor(() => expect(get(realtimeOnline)).toBe(true), 5000);
    // Cut before it has arrived, the announcement of this round would be lost.
    await vi.waitFor(() => expect(heard).toHaveLength(round + 1));
  }
  expect(tickets).toEqual(['ticket 0', 'ticket 1', 'ticket 2', 'ticket 3']);
  expect(pages).toEqual([undefined, first, first, first]);
  expect(server.sockets.sockets.size).toBe(1);
  // What came in between is asked for after each return.
  expect(noticeCounts).toBe(3);

  // The device has slept longer than the service waits for it.
  const connection = get(socket)!;
  const former = connection.id;
  heard.length = 0;
  Object.assign(connection.io.engine, { _pingTimeoutTime: 1 });
  await whenConnected();
  expect(connection.connected).toBe(true);
  expect(connection.id).not.toBe(former);
  await vi.waitFor(() => expect(heard).toContain('tarnis:session'));

  heard.length = 0;
  await vi.advanceTimersByTimeAsync(30_000);
  await vi.waitFor(() => expect(heard).toEqual(['tarnis:presence']));
});
