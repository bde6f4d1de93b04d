/** A whole copy of the database, made beside the service: a large one takes its time. */
import { DatabaseSync } from 'node:sqlite';
import { parentPort, workerData } from 'node:worker_threads';

const { file, copy } = workerData as { file: string; copy: string };
const database = new DatabaseSync(file, { readOnly: true });
database.prepare('VACUUM INTO ?').run(copy);
database.close();
parentPort!.postMessage(true);
