import {
  getCloudConfig,
  updateCloudConfig,
  verifyCloudConnection,
  type CloudConnection,
} from '#api/inference.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { textKey } from '#base/textKey.ts';
import { configOf, connectionsIn } from '#models/admin/connections.ts';

/** A connection did not answer; `cause` has the reason. */
export class NoConnection extends Error {}

export async function tryConnection(connection: CloudConnection) {
  const noConnection = (cause?: unknown) =>
    new NoConnection(textKey('Connection failed'), { cause });
  const answer = await verifyCloudConnection(readSessionToken(), connection).catch((failure) => {
    throw noConnection(failure);
  });
  if (!answer) throw noConnection();
}

interface State {
  isOn: boolean;
  connections: CloudConnection[];
}

/** The service's connections to model providers. What is shown is what it has stored. */
export class CloudConnections {
  state = $state.raw<State>();
  #lastChange: Promise<unknown> = Promise.resolve();

  async load() {
    const config = await getCloudConfig(readSessionToken());
    this.state = { isOn: config.ENABLE_CLOUD_INFERENCE, connections: connectionsIn(config) };
    return this.state;
  }

  /** Only what answers is added. */
  async add(connection: CloudConnection) {
    const isUsed = connection.config.enable !== false;
    if (isUsed) await tryConnection(connection);
    await this.#change((state) => [...state.connections, connection]);
  }

  async replace(index: number, connection: CloudConnection) {
    const url = this.state?.connections[index].url;
    await this.#change(({ connections }) => at(connections, index, url).with(index, connection));
  }

  async remove(index: number) {
    const url = this.state?.connections[index].url;
    await this.#change(({ connections }) => at(connections, index, url).toSpliced(index, 1));
  }

  async turn(isOn: boolean) {
    const before = this.state;
    if (before) this.state = { ...before, isOn };
    try {
      await this.#change((state) => state.connections, isOn);
    } catch (failure) {
      this.state = before;
      throw failure;
    }
  }

  /** The service takes all of them at once: a change is made to those that it has now. */
  #change(change: (state: State) => CloudConnection[], isOn?: boolean) {
    const turn = this.#lastChange.then(async () => {
      const stored = await this.load();
      const config = configOf(isOn ?? stored.isOn, change(stored));
      const saved = await updateCloudConfig(readSessionToken(), config);
      this.state = { isOn: saved.ENABLE_CLOUD_INFERENCE, connections: connectionsIn(saved) };
    });
    this.#lastChange = turn.catch(() => {});
    return turn;
  }
}

/** The list, if the connection is still where the person saw it. */
function at(connections: CloudConnection[], index: number, url?: string) {
  if (connections[index]?.url === url) return connections;
  throw textKey('The connections have changed meanwhile. Look at them again.');
}
