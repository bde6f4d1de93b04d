import { type Editor, Extension, type JSONContent } from '@tiptap/core';
import { keymap } from '@tiptap/pm/keymap';
import {
  redo,
  undo,
  yCursorPlugin,
  ySyncPlugin,
  yUndoPlugin,
  yUndoPluginKey,
} from '@tiptap/y-tiptap';
import type { Socket } from 'socket.io-client';
import * as Y from 'yjs';
import type { SessionUser } from '#api/session.ts';
import { digestOf } from '#base/text.ts';
import { TONE_SERIES_COLORS } from '#components/common/tones.ts';
import { SimpleAwareness } from '#composer/rich/simpleAwareness.ts';

/** The text in every form in which somebody may want to read it. */
export interface EditorContent {
  md: string;
  html: string;
  json: JSONContent;
}

type Writer = Pick<SessionUser, 'id' | 'name'> | null;
type Bytes = Uint8Array | ArrayBuffer | number[];

interface DocumentEvent {
  document_id: string;
  socket_id?: string;
  update?: Bytes;
  state?: Bytes;
  sessions?: unknown[];
}

/** Every page finds the text under this name. */
const FRAGMENT = 'prosemirror';
const FROM_SERVICE = 'server';
/** An update that changes nothing. */
const EMPTY_LENGTH = 2;
const UNDO_PAUSE = 500;

const bytesOf = (value: Bytes) => new Uint8Array(value);

/** The same person has the same colour on every page of a document. */
export function pickUserColor(documentId: string, key: unknown): string {
  return TONE_SERIES_COLORS[digestOf(`${documentId}:${key}`) % TONE_SERIES_COLORS.length];
}

/**
 * One text that several pages write at the same time, over the live connection. What is written offline
 * on either side comes together when both are back.
 */
export class SocketIOCollaborationProvider {
  readonly doc = new Y.Doc();
  readonly awareness = new SimpleAwareness(this.doc);
  readonly documentId: string;
  isConnected = false;

  #socket: Socket;
  #user: Writer;
  /** Writes what an empty document begins with. */
  #seed: () => void;
  #editor: Editor | null = null;
  #readContent: () => EditorContent | undefined = () => undefined;
  /** Changes of a word that is still being composed: others get it once it is complete. */
  #unfinished: Uint8Array[] = [];
  #hasAskedAgain = false;
  #listeners: Record<string, (event: DocumentEvent) => void>;

  constructor(documentId: string, socket: Socket, user: Writer, seed = () => {}) {
    this.documentId = documentId;
    this.#socket = socket;
    this.#user = user;
    this.#seed = seed;
    const ofDocument = (hear: (event: DocumentEvent) => void) => (event: DocumentEvent) => {
      if (event.document_id === documentId) hear(event);
    };
    this.#listeners = {
      connect: () => this.joinDocument(),
      disconnect: () => (this.isConnected = false),
      'ydoc:document:state': ofDocument((event) => this.#takeState(event)),
      'ydoc:document:update': ofDocument((event) => this.#takeUpdate(event)),
      'ydoc:awareness:update': ofDocument(({ update }) => {
        if (update) this.awareness.applyUpdate(bytesOf(update), FROM_SERVICE);
      }),
    };
    for (const [event, listener] of Object.entries(this.#listeners)) socket.on(event, listener);

    this.doc.on('update', (update: Uint8Array, origin: unknown) => {
      if (origin !== FROM_SERVICE) this.#sendChange(update);
    });
    this.awareness.on('change', ({ added, updated, removed }, origin) => {
      if (origin === FROM_SERVICE) return;
      const states = this.awareness.encodeUpdate([...added, ...updated, ...removed]);
      this.#send('ydoc:awareness:update', { user_id: socket.id, update: Array.from(states) });
    });
  }

  get #text() {
    return this.doc.getXmlFragment(FRAGMENT);
  }

  getEditorExtension() {
    return Extension.create({
      name: 'collaboration',
      addProseMirrorPlugins: () => [
        ySyncPlugin(this.#text),
        yUndoPlugin(),
        keymap({
          'Mod-z': (state) => undo(state) ?? false,
          'Mod-y': (state) => redo(state) ?? false,
          'Mod-Shift-z': (state) => redo(state) ?? false,
        }),
        yCursorPlugin(this.awareness as never),
      ],
    });
  }

  /** The editor that shows the document. From now on its changes reach the others. */
  setEditor(editor: Editor, readContent: () => EditorContent) {
    this.#editor = editor;
    this.#readContent = readContent;
    const { dom } = editor.view;
    dom.addEventListener('compositionstart', () => this.#undoAsOne(Infinity));
    dom.addEventListener('compositionend', () =>
      setTimeout(() => {
        this.#undoAsOne(UNDO_PAUSE);
        const changes = this.#unfinished.splice(0);
        if (changes.length) this.#sendChange(Y.mergeUpdates(changes));
      }),
    );
    if (this.#socket.connected) this.joinDocument();
  }

  /** A composed word is undone as a whole, not letter by letter. */
  #undoAsOne(time: number) {
    const manager = this.#editor && yUndoPluginKey.getState(this.#editor.state)?.undoManager;
    if (!manager) return;
    if (time === Infinity) manager.stopCapturing();
    manager.captureTimeout = time;
  }

  joinDocument() {
    if (!this.#editor) return;
    this.isConnected = true;
    const { id, name } = this.#user ?? {};
    const key = id || name || this.#socket.id || this.awareness.clientID;
    const color = pickUserColor(this.documentId, key);
    this.#send('ydoc:document:join', { user_id: id, user_name: name, user_color: color });
    if (this.#user) this.awareness.setLocalStateField('user', { name, color, id: this.#socket.id });
  }

  #send(event: string, payload: object = {}) {
    if (this.isConnected) this.#socket.emit(event, { document_id: this.documentId, ...payload });
  }

  #sendChange(update: Uint8Array) {
    if (!this.#editor || update.length <= EMPTY_LENGTH) return;
    if (this.#editor.view.composing) return void this.#unfinished.push(update);
    this.#send('ydoc:document:update', {
      user_id: this.#user?.id,
      socket_id: this.#socket.id,
      update: Array.from(update),
      data: { content: this.#readContent() },
    });
  }

  #takeUpdate({ socket_id, update }: DocumentEvent) {
    if (!update || socket_id === this.#socket.id) return;
    try {
      Y.applyUpdate(this.doc, bytesOf(update), FROM_SERVICE);
    } catch {
      // The next state brings it again.
    }
  }

  /** What the service has, after each connection. It gets what it lacks: that was written offline. */
  #takeState({ state, sessions }: DocumentEvent) {
    if (!state || !this.#editor) return;
    const known = bytesOf(state);
    try {
      Y.applyUpdate(this.doc, known, FROM_SERVICE);
      const isEmpty = known.length === EMPTY_LENGTH && !this.#editor.getText().trim();
      if (isEmpty && (sessions?.length ?? 1) === 1) this.#seed();
      else this.#sendChange(Y.encodeStateAsUpdate(this.doc, Y.encodeStateVectorFromUpdate(known)));
      this.#hasAskedAgain = false;
    } catch {
      // It may have been damaged on the way; the same again won't get better.
      if (!this.#hasAskedAgain) this.#send('ydoc:document:state');
      this.#hasAskedAgain = true;
    }
  }

  destroy() {
    for (const [event, listener] of Object.entries(this.#listeners))
      this.#socket.off(event, listener);
    this.#send('ydoc:document:leave', { user_id: this.#user?.id });
    this.#editor = null;
    this.doc.destroy();
  }
}
