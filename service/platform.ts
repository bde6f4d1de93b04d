import type { Answers } from './answers/answers.ts';
import type { Usage } from './answers/usage.ts';
import type { Codes } from './base/codes.ts';
import type { Contents } from './base/contents.ts';
import type { Guesses } from './base/guesses.ts';
import type { Mail } from './base/mail.ts';
import type { Newcomers } from './base/newcomers.ts';
import type { Store } from './base/store.ts';
import type { Vault } from './base/vault.ts';
import type { Realtime } from './realtime.ts';
import type { Collections } from './records.ts';
import type { Settings } from './settings.ts';

export interface Options {
  /** Folder of the database; without one everything lives in memory. */
  data?: string;
  /** Folder of the built client, served when it exists. */
  client?: string;
  /** Names beside those of the machine itself under which the service answers. */
  hosts?: string[];
  /** Origins of clients that are served elsewhere, beside the phone's app. */
  origins?: string[];
  /** A web server stands before it, whose word counts on how it was called. */
  proxy?: boolean;
  /** Opens the control surface that browser tests use. */
  control: boolean;
  demoPassword: string;
  /** Milliseconds between two pieces of a demo answer. */
  pace: number;
  /** Where message codes go: a machine of one's own has no mail or text-message service. */
  announce: (line: string) => void;
}

/** What all areas of the service share. */
export interface Platform extends Collections {
  options: Options;
  store: Store;
  settings: Settings;
  codes: Codes;
  guesses: Guesses;
  newcomers: Newcomers;
  vault: Vault;
  mail: Mail;
  contents: Contents;
  realtime: Realtime;
  answers: Answers;
  usage: Usage;
}
