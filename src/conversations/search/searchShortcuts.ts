/*
 * Builds what the search offers besides chats: actions, and links to the places that are open to a
 * person. Both come out as the same kind of entry, whose run is handed the typed query. Role and
 * screen are read once for each call of searchActions, so a later change shows only after another
 * call.
 */
import MonitorIcon from '@lucide/svelte/icons/sun-moon';
import SettingsIcon from '@lucide/svelte/icons/settings';
import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import { showSettingsPanel } from '#app/settingsPanel.ts';
import { mobile, showArchivedChats, user } from '#app/stores.ts';
import { chooseTheme } from '#app/theme.ts';
import { textKey } from '#base/textKey.ts';
import type { IconComponent } from '#components/common/iconComponent.ts';
import FolderArchiveIcon from '#components/common/icons/FolderArchiveIcon.svelte';
import SquarePenIcon from '#components/common/icons/SquarePenIcon.svelte';
import { DESTINATIONS, isOpenTo, type Person } from '#conversations/frame/destinations.ts';
import { startNewChat } from '#conversations/frame/newChat.ts';

/** What the search offers besides chats. */
export interface SearchShortcut {
  id: string;
  label: string;
  icon: IconComponent;
  run: (query: string) => unknown;
  /** The dialog stays open. */
  stays?: boolean;
}

/** What is typed becomes the first question. */
function ask(query: string) {
  // Resets the folder and the temporary mode before the chat page is opened.
  startNewChat();
  // Encoded, so that signs such as & stay part of the question: "a&b" becomes /?q=a%26b.
  return goto(query ? `/?q=${encodeURIComponent(query)}` : '/');
}

/**
 * Goes by the class on the page, so the choice is the opposite of what is seen now and is always
 * plainly light or dark.
 */
const toggleTheme = () =>
  chooseTheme(document.documentElement.classList.contains('dark') ? 'light' : 'dark');

export function searchActions(): SearchShortcut[] {
  // While no user is known this is false, and the entries tied to it are left out.
  const isAdminAtDesk = get(user)?.role === 'admin' && !get(mobile);
  const actions: (SearchShortcut & { shown?: boolean })[] = [
    {
      id: 'new-chat',
      label: textKey('Start a new conversation'),
      icon: SquarePenIcon,
      run: ask,
    },
    {
      id: 'archived-chats',
      label: textKey('Archived Chats'),
      icon: FolderArchiveIcon,
      run: () => showArchivedChats.set(true),
      shown: isAdminAtDesk,
    },
    {
      id: 'settings',
      label: textKey('Settings'),
      icon: SettingsIcon,
      run: showSettingsPanel,
      shown: true,
    },
    {
      id: 'theme',
      label: textKey('Toggle theme'),
      icon: MonitorIcon,
      run: toggleTheme,
      stays: true,
      shown: isAdminAtDesk,
    },
  ];
  // Compares with false because an entry that doesn't set `shown`, as the new chat, is meant to
  // stay.
  return actions.filter(({ shown }) => shown !== false);
}

const PLACES = [
  'wrongbook',
  'classroom',
  'knowledge',
  'learning-report',
  'projects',
  'community',
] as const;

/**
 * Keeps the order of PLACES. The filter has to run before the last step, which drops the
 * destination's other fields, such as the condition that decides whom it is for.
 */
export const searchLinks = (person: Person): SearchShortcut[] =>
  PLACES.map((id) => ({ id, ...DESTINATIONS[id] }))
    .filter(isOpenTo(person))
    .map(({ id, href, icon, label }) => ({ id, icon, label, run: () => goto(href) }));
