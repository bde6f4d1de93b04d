import BookOpenIcon from '@lucide/svelte/icons/book-open';
import DatabaseIcon from '@lucide/svelte/icons/database';
import LightbulbIcon from '@lucide/svelte/icons/lightbulb';
import SquarePenIcon from '@lucide/svelte/icons/square-pen';
import UserIcon from '@lucide/svelte/icons/square-user-round';
import { derived } from 'svelte/store';
import { textKey } from '#base/textKey.ts';
import {
  DESTINATIONS,
  isOpenTo,
  person,
  type Destination,
  type Person,
} from '#conversations/frame/destinations.ts';

/** Four places stand in the bar at the foot of a phone's screen, all others behind "More". */
export interface Tab extends Destination {
  /** Names the tab where its label doesn't fit. */
  shortLabel?: string;
  /** What belongs to it besides its own page. */
  includes?: string[];
}

const CHAT: Tab = { href: '/', label: textKey('Mobile Nav - Chat'), icon: SquarePenIcon };
const WRONGBOOK: Tab = {
  href: '/wrongbook',
  label: textKey('Mobile Nav - Wrongbook'),
  shortLabel: textKey('Mobile Nav Short - Wrongbook'),
  icon: BookOpenIcon,
};
const ME: Tab = { href: '/mobile/me', label: textKey('Mobile Nav - My'), icon: UserIcon };
const LEARNING: Omit<Tab, 'href'> = {
  label: textKey('Mobile Nav - Learning'),
  icon: LightbulbIcon,
  includes: ['/edu', '/classroom', '/exam', '/homework', '/quiz', '/practice', '/learning-report'],
};

/** Whoever has the console finds the classrooms behind "More". */
const learnsAt = (person: Person) => (isOpenTo(person)(DESTINATIONS.edu) ? '/edu' : '/classroom');

export const tabs = derived(person, ($person): Tab[] =>
  [
    CHAT,
    { ...LEARNING, href: learnsAt($person) },
    { ...WRONGBOOK, isFor: DESTINATIONS.wrongbook.isFor },
    ME,
  ].filter(isOpenTo($person)),
);

export const morePlaces = derived(person, ($person): Destination[] =>
  [
    { ...DESTINATIONS.classroom, isFor: () => learnsAt($person) === '/edu' },
    DESTINATIONS.community,
    // Without the column's condition: what somebody shares with a person is found here.
    { ...DESTINATIONS.knowledge, icon: DatabaseIcon, isFor: undefined },
    DESTINATIONS.projects,
    { ...DESTINATIONS.practice, icon: SquarePenIcon },
    DESTINATIONS['learning-report'],
    DESTINATIONS.family,
    DESTINATIONS.control,
  ].filter(isOpenTo($person)),
);
