import type { Socket } from 'socket.io-client';
import { get } from 'svelte/store';
import { NOTICES_CHANGED } from '#api/notificationSummary.ts';
import { API_ORIGIN, REALTIME_PATH } from '#api/origin.ts';
import { getBackendRelease } from '#api/session.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { debugLog } from '#app/consoleGate.ts';
import { realtimeOnline, socket, socketConnected, TARNIS_VERSION, user } from '#app/stores.ts';
import { handleConversationEvent } from '#app/unseenAnswers.ts';
import { runWhenIdle, wait } from '#base/idle.ts';

const HEARTBEAT = 30_000;
const SHORTEST_PAUSE = 1000;
const LONGEST_PAUSE = 5000;

/** A page opens one connection. */
let attempted = false;

/** Connects when the browser has time for it. Call it whenever a user and a configuration are there. */
export function scheduleRealtimeConnect(websocketOnly: boolean) {
  if (attempted || !readSessionToken()) return;
  attempted = true;
  runWhenIdle(() => void connectRealtime(websocketOnly).catch(() => (attempted = false)), 1000);
}

/** How long a question waits for the connection, in milliseconds. */
const PATIENCE = 3000;
/** Nobody has waited in vain since the page was last connected. */
let mayWait = true;

/**
 * Done once this page is connected, or when that takes too long. Pictures, steps and follow-up questions
 * of an answer come on no other way.
 */
export async function whenConnected(): Promise<void> {
  if (!attempted || !mayWait) return;
  // After the device has slept, the line is found dead only by whoever says something.
  get(socket)?.volatile.emit('tarnis:presence', {});
  await wait(0);
  if (get(socket)?.connected) return;
  let release = () => {};
  mayWait = await new Promise<boolean>((done) => {
    setTimeout(done, PATIENCE, false);
    release = realtimeOnline.subscribe((online) => online && done(true));
  });
  release();
}

const sessionTicket = () => ({ session_ticket: readSessionToken() });

async function connectRealtime(websocketOnly: boolean) {
  const { io } = await import('socket.io-client');
  /** The first connection, by which the service knows this page again. */
  let page: string | undefined;
  const connection = io(API_ORIGIN, {
    path: REALTIME_PATH,
    transports: websocketOnly ? ['websocket'] : ['polling', 'websocket'],
    reconnectionDelay: SHORTEST_PAUSE,
    reconnectionDelayMax: LONGEST_PAUSE,
    randomizationFactor: 0.5,
    // Asked at every handshake, since a later sign-in has another ticket.
    // A page's first connection tells how old the page is: what came since then it may not have read.
    auth: (answer) =>
      answer({ ...sessionTicket(), ...(page ? { page } : { page_age: performance.now() }) }),
  });
  let heartbeat: ReturnType<typeof setInterval> | undefined;

  connection.on('connect', () => {
    debugLog('connected', connection.id);
    page ??= connection.id;
    setOnline(true);
    mayWait = true;
    announceSession();
    // What came while there was no connection has not been heard.
    if (heartbeat) noticesChanged();
    clearInterval(heartbeat);
    heartbeat = setInterval(() => connection.emit('tarnis:presence', {}), HEARTBEAT);
    void noteRelease();
  });
  connection.on('disconnect', (reason, details) => {
    debugLog(`Socket disconnected due to ${reason}`, details ?? '');
    clearInterval(heartbeat);
    setOnline(false);
    if (reason === 'io server disconnect') comeBack(connection);
  });
  connection.on('connect_error', (error) => {
    debugLog('connect_error', error);
    if (!connection.active) comeBack(connection);
  });
  connection.on('tarnis:conversation', (event) => {
    if (get(user)) void handleConversationEvent(event);
  });
  connection.on('tarnis:notifications', noticesChanged);
  socket.set(connection);
}

const noticesChanged = () => void window.dispatchEvent(new Event(NOTICES_CHANGED));

function setOnline(online: boolean) {
  socketConnected.set(online);
  realtimeOnline.set(online);
}

/** For when the session is over and the page stays: the next one opens a connection of its own. */
export function disconnectRealtime() {
  get(socket)?.disconnect();
  socket.set(null);
  attempted = false;
}

/** Tells the service who is on the connection: after every connect, and after a sign-in. */
export function announceSession() {
  if (readSessionToken()) get(socket)?.emit('tarnis:session', { auth: sessionTicket() });
  else console.warn('No Tarnis session found; realtime activation was skipped');
}

/** Where the service itself closed or refused the connection, the socket does not try again. */
function comeBack(connection: Socket) {
  setTimeout(() => {
    if (get(socket) === connection && readSessionToken()) connection.connect();
  }, LONGEST_PAUSE);
}

async function noteRelease() {
  const release = await getBackendRelease(readSessionToken()).catch((error) =>
    debugLog('Unable to check backend version after socket connect:', error),
  );
  if (!release?.version) return;
  const { version } = release;
  const previousVersion = get(TARNIS_VERSION);
  TARNIS_VERSION.set(version);
  if (previousVersion && previousVersion !== version)
    debugLog('Backend release changed; keeping the current page active', {
      previousVersion,
      version,
    });
}
