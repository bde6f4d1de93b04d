import { isNativeShell } from '#app/native/platform.ts';
import { loadOnce } from '#base/loadOnce.ts';

/** What happened on this phone, for whoever has to find out why. */

const DATABASE = { database: 'tarnis_native_cache', readonly: false };
const LONGEST_DETAIL = 4000;

const TABLE = `
  CREATE TABLE IF NOT EXISTS native_audit_event (
    id INTEGER PRIMARY KEY AUTOINCREMENT,
    created_at INTEGER NOT NULL,
    event_type TEXT NOT NULL,
    detail_json TEXT NOT NULL
  );
  CREATE INDEX IF NOT EXISTS idx_native_audit_event_created_at ON native_audit_event (created_at);`;

/** After a reload the shell still holds what the last page opened, and says so by refusing. */
const unless = (reasons: RegExp) => (failure: unknown) => {
  if (!reasons.test(String((failure as Error).message ?? failure))) throw failure;
};

async function openDatabase() {
  const { CapacitorSQLite } = await import('@capacitor-community/sqlite');
  await CapacitorSQLite.createConnection({
    ...DATABASE,
    version: 1,
    encrypted: false,
    mode: 'no-encryption',
  }).catch(unless(/already|exist|opened|connection/i));
  await CapacitorSQLite.open(DATABASE).catch(unless(/already|open/i));
  await CapacitorSQLite.execute({ ...DATABASE, statements: TABLE, transaction: false });
  return true;
}

/** A phone whose database does not open isn't asked again before the next page. */
const database = loadOnce(() => openDatabase().catch(() => false));

export async function checkNativeSqliteAvailable(): Promise<boolean> {
  if (!isNativeShell()) return false;
  const { CapacitorSQLite } = await import('@capacitor-community/sqlite');
  const echo = await CapacitorSQLite.echo({ value: 'tarnis' }).catch(() => null);
  return echo?.value === 'tarnis';
}

export async function recordNativeAuditEvent(type: string, detail: object = {}): Promise<boolean> {
  if (!isNativeShell() || !type || !(await database())) return false;
  const { CapacitorSQLite } = await import('@capacitor-community/sqlite');
  await CapacitorSQLite.run({
    ...DATABASE,
    statement:
      'INSERT INTO native_audit_event (created_at, event_type, detail_json) VALUES (?, ?, ?)',
    values: [Date.now(), type, JSON.stringify(detail).slice(0, LONGEST_DETAIL)],
    transaction: true,
  });
  return true;
}
