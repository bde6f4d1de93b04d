import { isRecord } from '#base/records.ts';

/** Shows what the service has put into fields that were left empty. What was typed since stays. */
export function fillEmptied(fields: object, stored: unknown) {
  if (!isRecord(fields) || !isRecord(stored)) return;
  for (const [name, value] of Object.entries(stored)) {
    if (name in fields && fields[name] === null) fields[name] = value;
  }
}
