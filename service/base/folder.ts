import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';

/**
 * Takes a data folder for one service, until it closes what this gives. The lock is the system's own: it goes
 * with the process, however that ends.
 */
export function takeFolder(folder: string) {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const lock = new DatabaseSync(join(folder, 'service.lock'));
  try {
    lock.exec('BEGIN EXCLUSIVE');
  } catch (error) {
    lock.close();
    throw error;
  }
  return lock;
}

const FULL = 13;

/** Whether something could not be stored for want of room. */
export const isFullDisk = (error: unknown) => codeOf(error) === FULL || codeOf(error) === 'ENOSPC';

/** Notes something by the way. On a full disk people can still read. */
export function noteIfRoom(write: () => unknown) {
  try {
    write();
  } catch (error) {
    if (!isFullDisk(error)) throw error;
  }
}

/** What SQLite or the system says is wrong. */
function codeOf(error: unknown) {
  const { errcode, code } = (error ?? {}) as { errcode?: number; code?: string };
  return errcode === undefined ? code : errcode & 0xff;
}

/** The folder is that of a release whose records this one would misread. */
export class NewerData extends Error {}

/** Why a service can't start, in one line for whoever started it. */
export function whyNoStart(error: unknown, folder: string, port: string) {
  if (error instanceof NewerData) {
    return `${folder} was written by a newer release of Tarnis. Start that one, or choose another folder with TARNIS_DATA.`;
  }
  const code = codeOf(error);
  const is = (...codes: (string | number)[]) => codes.includes(code ?? '');
  if (is('EADDRINUSE')) return `Port ${port} is taken. Choose one with PORT.`;
  if (is('ERR_SOCKET_BAD_PORT')) return `PORT must be a number from 0 to 65535, not "${port}".`;
  if ((error as { syscall?: string }).syscall === 'listen') {
    return `Port ${port} can't be used (${code}). Choose another one with PORT.`;
  }
  if (is(5))
    return `Another service is using ${folder}. Stop it, or choose a folder with TARNIS_DATA.`;
  if (is(11, 26)) {
    return `The database in ${folder} is damaged. Put a copy of it back, or move it away to start afresh.`;
  }
  if (isFullDisk(error)) return `The disk with ${folder} is full.`;
  if (is(8, 10, 14, 'EACCES', 'EPERM', 'EROFS', 'EEXIST', 'ENOTDIR', 'ENOENT')) {
    return `${folder} can't be written. Choose another folder with TARNIS_DATA.`;
  }
  return error;
}
