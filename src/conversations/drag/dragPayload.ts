import { asRecord, isRecord, parseJson, type UnknownRecord } from '#base/records.ts';

/** What a row of the sidebar carries while it is dragged. */
export interface FolderDragPayload {
  type: 'chat' | 'folder';
  id: string;
  item?: UnknownRecord;
}

/** Marks what comes from Tarnis, so that a place can answer before it may read what is held over it. */
const MARK = 'application/x-tarnis-row';

/** A row of this window, from the moment it is taken up. */
let inHand: FolderDragPayload | null = null;
export const draggedHere = () => inHand;

export function takeUp(data: DataTransfer, payload: FolderDragPayload) {
  inHand = payload;
  data.setData(MARK, '');
  data.setData('text/plain', JSON.stringify(payload));
}

export function letGo() {
  inHand = null;
}

export const holdsRow = ({ types }: DataTransfer) => types.includes(MARK);

/** Whoever has sent it: only a chat or folder with an id comes through. */
export function readDragPayload(data: Pick<DataTransfer, 'types' | 'getData'>) {
  if (!data.types.includes(MARK)) return null;
  const { type, id, item } = asRecord(parseJson(data.getData('text/plain'), null));
  if ((type !== 'chat' && type !== 'folder') || typeof id !== 'string' || !id) return null;
  return { type, id, ...(isRecord(item) && { item }) } satisfies FolderDragPayload;
}
