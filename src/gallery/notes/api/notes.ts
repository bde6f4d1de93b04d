/*
 * Reads and writes notes through one shared session client: page and search text travel in the
 * query, an id in the path.
 */
import { path, sessionClient, withQuery } from '#api/request.ts';

export interface Note {
  id: string;
  title: string;
  text: string;
  /** The chat about it, once one has begun. */
  chat_id: string | null;
  /** Unix seconds. */
  updated_at: number;
}

const notes = sessionClient();

export const getNotes = (page: number, query: string) =>
  notes.get<Note[]>(withQuery(path`/notes/`, { page, query }));

/**
 * The id isn't asked for here; it comes with the returned Note.
 */
export const createNote = (note: Pick<Note, 'title' | 'text'>) =>
  notes.postOnce<Note>(path`/notes/`, note);

export const getNote = (id: string) => notes.get<Note>(path`/notes/${id}`);

/**
 * Partial, so a caller may send just the fields that changed.
 */
export const updateNote = (id: string, changes: Partial<Note>) =>
  notes.patch<Note>(path`/notes/${id}`, changes);

export const deleteNote = (id: string) => notes.remove(path`/notes/${id}`);
