import { createTransport } from 'nodemailer';
import type { Settings } from '../settings.ts';
import { answersTo } from './hosts.ts';
import type { Vault } from './vault.ts';

/** Long enough for a slow server, short enough for somebody who waits for a code. */
const PATIENCE = 10_000;

/** Sends mail through the server that the administrators name. */
export class Mail {
  #settings: Settings;
  #vault: Vault;
  #announce: (line: string) => void;

  constructor(settings: Settings, vault: Vault, announce: (line: string) => void) {
    this.#settings = settings;
    this.#vault = vault;
    this.#announce = announce;
  }

  get isOn() {
    const { ENABLE_SMTP, host } = this.#settings.read('smtp');
    return ENABLE_SMTP && !!host.trim();
  }

  /** Whether the server would take a message now. */
  isReady = () => this.#try((transport) => transport.verify());

  /** Whether the server took the message. */
  send = (address: string, subject: string, text: string) =>
    this.#try((transport, from) =>
      transport.sendMail({ from, to: { name: '', address }, subject, text }),
    );

  /** Why it failed is for whoever runs the service, and stands in the terminal. */
  async #try(work: (transport: Transport, from: Sender) => Promise<unknown>): Promise<boolean> {
    const { port, username, password: sealed, sent_from, ...server } = this.#settings.read('smtp');
    const host = server.host.trim();
    const password = this.#vault.open(sealed);
    // Nobody listens between a machine and itself, and its certificate is its own.
    const isNear = answersTo(host.includes(':') ? `[${host}]` : host);
    const address = sent_from || (username.includes('@') ? username : `tarnis@${host}`);
    try {
      const transport = createTransport({
        host,
        port: Number(port),
        secure: Number(port) === 465,
        requireTLS: !isNear && (Number(port) === 587 || !!password),
        tls: { rejectUnauthorized: !isNear },
        ...(username && { auth: { user: username, pass: password } }),
        connectionTimeout: PATIENCE,
        greetingTimeout: PATIENCE,
        socketTimeout: PATIENCE,
      });
      await work(transport, { name: 'Tarnis', address });
      return true;
    } catch (error) {
      const reason = error instanceof Error ? error.message : String(error);
      this.#announce(
        `The mail server ${host}:${port} took no message: ${password ? reason.replaceAll(password, '…') : reason}`,
      );
      return false;
    }
  }
}

type Transport = ReturnType<typeof createTransport>;
interface Sender {
  name: string;
  address: string;
}
