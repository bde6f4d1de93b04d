/*
 * Runs two real editors against an in-memory service and checks that their texts come together
 * after each was offline. The fake socket passes what a page emits straight to the hub, which
 * stores document updates and relays them to the other connected pages. A second test pins the
 * colour of one person.
 */
import type { Socket } from 'socket.io-client';
import { expect, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-svelte';
import * as Y from 'yjs';
import { pickUserColor } from '#composer/rich/collaboration.ts';
import RichTextInput from '#composer/rich/RichTextInput.svelte';

interface Payload {
  document_id: string;
  update?: number[];
  data?: { content: { md: string } };
}
type Listener = (payload?: object) => void;

/** One document, as the service keeps it, and the connections of its pages. */
class Hub {
  /**
   * The empty Yjs update, two bytes long. The provider takes that length, together with a single
   * session, as leave to write the first text.
   */
  state: Uint8Array = new Uint8Array([0, 0]);
  pages: FakeSocket[] = [];
  /** What the last change came with. */
  md = '';

  take(from: FakeSocket, event: string, payload: Payload) {
    const { document_id, update } = payload;
    if (event === 'ydoc:document:join') {
      const sessions = this.pages.filter(({ connected }) => connected);
      // The answer comes after emit has returned, and the state is read only then, so it includes
      // changes that arrived in between.
      queueMicrotask(() =>
        from.hear('ydoc:document:state', { document_id, state: this.state, sessions }),
      );
    }
    if (event === 'ydoc:document:update') {
      // Yjs updates merge in any order, and repeated ones do no harm, so the hub needs no document
      // of its own.
      this.state = Y.mergeUpdates([this.state, Uint8Array.from(update!)]);
      this.md = payload.data!.content.md;
    }
    // Covers cursors as well as text. A page that is offline misses these and catches up from the
    // state when it joins again.
    if (event.endsWith(':update'))
      for (const page of this.pages)
        if (page !== from && page.connected) page.hear(event, { ...payload, socket_id: from.id });
  }
}

class FakeSocket {
  connected = true;
  id: string;
  #hub: Hub;
  #listeners = new Map<string, Set<Listener>>();

  constructor(hub: Hub) {
    this.#hub = hub;
    // push returns the new length, so the first page is socket-1.
    this.id = `socket-${hub.pages.push(this)}`;
  }
  on = (event: string, listener: Listener) =>
    this.#listeners.set(event, (this.#listeners.get(event) ?? new Set()).add(listener));
  off = (event: string, listener: Listener) => this.#listeners.get(event)?.delete(listener);
  emit = (event: string, payload: never) => this.#hub.take(this, event, payload);
  hear = (event: string, payload?: object) =>
    this.#listeners.get(event)?.forEach((listener) => listener(payload));

  set online(online: boolean) {
    // Must change before the listeners run: on connect the provider joins at once, and the hub
    // counts only connected pages.
    this.connected = online;
    this.hear(online ? 'connect' : 'disconnect');
  }
}

test('two editors on one document, offline in turn, end with the same text', async () => {
  const hub = new Hub();
  const open = async (name: string) => {
    const socket = new FakeSocket(hub);
    const screen = await render(RichTextInput, {
      value: '# 提纲',
      messageInput: true,
      placeholder: name,
      collaboration: {
        documentId: 'c1',
        socket: socket as unknown as Socket,
        user: { id: name, name } as never,
      },
    });
    const field = screen.getByRole('textbox', { name });
    // Waits until the text is there, so the first page has written it before the second joins.
    // Both are given the same value, yet the heading must appear once.
    await expect.element(field).toHaveTextContent('提纲');
    return { socket, field, text: () => screen.component.getMarkdown() };
  };
  const [here, there] = [await open('甲'), await open('乙')];
  const write = async ({ field }: typeof here, keys: string) => {
    await field.click();
    await userEvent.keyboard(`{Control>}{End}{/Control}${keys}`);
  };

  await write(here, '{Enter}一');
  await expect.poll(there.text).toBe('# 提纲\n一');
  expect(hub.md).toBe('# 提纲\n一');
  // The name of the other writer stands at their cursor, which travels as awareness, not as text.
  await expect.element(there.field.getByText('甲')).toBeInTheDocument();

  // Neither page sees what the other writes now: the first is cut off before 二, the second before
  // 三.
  here.socket.online = false;
  await write(here, '二');
  there.socket.online = false;
  await write(there, '三');
  here.socket.online = true;
  there.socket.online = true;
  // Both were put in at the same place, and Yjs orders them by client ids, which are random.
  // Either order is right as long as both pages agree.
  await expect.poll(there.text).toMatch(/一(?:二三|三二)$/);
  await expect.poll(here.text).toBe(there.text());

  // Undo takes back only this page's own 三; the 二 from the other page stays.
  await write(there, '{Control>}z{/Control}');
  await expect.poll(here.text).toBe('# 提纲\n一二');
});

// A fixed value shows when the digest or the order of the palette changes, which would give people
// other colours.
test('a person has one colour in a document', () => {
  expect(pickUserColor('doc1', 'u1')).toBe('#b4234b');
});
