import type { ChatListItem } from '#api/conversations.ts';
import { textKey } from '#base/textKey.ts';
import { markdownToPlainText } from '#content/plainText.ts';

export interface ChatGroup {
  /** The heading, to be translated. */
  key: string;
  items: ChatListItem[];
}

/** Pinned chats first, then the others under the headings of their time, in the list's own order. */
export function groupChatHistory(pinned: ChatListItem[], chats: ChatListItem[]): ChatGroup[] {
  const groups: ChatGroup[] = pinned.length ? [{ key: textKey('Pinned'), items: pinned }] : [];
  const pinnedIds = new Set(pinned.map(({ id }) => id));
  let current: ChatGroup | undefined;
  for (const chat of chats) {
    if (pinnedIds.has(chat.id)) continue;
    const key = chat.time_range ?? '';
    if (current?.key !== key) groups.push((current = { key, items: [] }));
    current.items.push(chat);
  }
  return groups;
}

/** Titles come from people, models and imports: only their words are shown. */
export function chatTitleText(title: string): string {
  return /[`*_#[\]<>$&~\\]/.test(title) ? markdownToPlainText(title, { maxLength: 240 }) : title;
}
