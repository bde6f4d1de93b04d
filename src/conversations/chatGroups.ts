import type { ChatListItem } from '#api/conversations.ts';
import { chatTimeBucket } from '#base/dateText.ts';
import { textKey } from '#base/textKey.ts';
import { markdownToPlainText } from '#content/plainText.ts';

export interface ChatGroup {
  /** Stays the same when another group comes or goes: what is being done in its rows goes on. */
  id: string;
  /** The heading, to be translated. */
  key: string;
  items: ChatListItem[];
}

/** Chats under the headings of their time, in the list's own order. What came as today's is yesterday's tomorrow. */
export function groupByTime(chats: ChatListItem[]): ChatGroup[] {
  const groups: ChatGroup[] = [];
  for (const chat of chats) {
    const key = chatTimeBucket(chat.updated_at);
    if (groups.at(-1)?.key !== key) {
      const former = groups.filter((group) => group.key === key).length;
      groups.push({ id: `${key} ${former}`, key, items: [] });
    }
    groups.at(-1)!.items.push(chat);
  }
  return groups;
}

/** Where one list shows them all: the pinned ones first, and only there. */
export function groupChatHistory(pinned: ChatListItem[], chats: ChatListItem[]): ChatGroup[] {
  const pinnedIds = new Set(pinned.map(({ id }) => id));
  const others = groupByTime(chats.filter(({ id }) => !pinnedIds.has(id)));
  return pinned.length
    ? [{ id: 'pinned', key: textKey('Pinned'), items: pinned }, ...others]
    : others;
}

/** Titles come from people, models and imports: only their words are shown. */
export function chatTitleText(title: string): string {
  return /[`*_#[\]<>$&~\\]/.test(title) ? markdownToPlainText(title, { maxLength: 240 }) : title;
}
