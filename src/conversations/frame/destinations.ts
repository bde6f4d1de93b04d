/*
 * Decides which places of the app a person is shown, and groups them for the sidebar's column.
 * `DESTINATIONS` describes the places, some with an `isFor` test that gets a `Person`. That
 * `Person` is derived from the user, the config, the education rights and `hasFamily`, so
 * `columnGroups` follows a change in one of them by itself. `hasFamily` is filled by
 * `lookForFamily` and falls back to false when the session ends.
 */
import BookOpenIcon from '@lucide/svelte/icons/book-open';
import BookOpenTextIcon from '@lucide/svelte/icons/book-open-text';
import ClipboardCheckIcon from '@lucide/svelte/icons/clipboard-check';
import EarthIcon from '@lucide/svelte/icons/earth';
import FileCheckIcon from '@lucide/svelte/icons/file-check';
import FolderOpenIcon from '@lucide/svelte/icons/folder-open';
import MessageIcon from '@lucide/svelte/icons/message-square-text';
import NotebookPenIcon from '@lucide/svelte/icons/notebook-pen';
import PresentationIcon from '@lucide/svelte/icons/presentation';
import SchoolIcon from '@lucide/svelte/icons/school';
import UsersIcon from '@lucide/svelte/icons/users';
import WandIcon from '@lucide/svelte/icons/wand-sparkles';
import { derived, get, writable } from 'svelte/store';
import type { AppConfig, SessionUser } from '#api/session.ts';
import { educationAccess, type EducationAccess } from '#app/educationAccess.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { config, user } from '#app/stores.ts';
import { latest } from '#base/latest.ts';
import { asRecord } from '#base/records.ts';
import { textKey } from '#base/textKey.ts';
import type { IconComponent } from '#components/common/iconComponent.ts';
import ChartBarIcon from '#components/common/icons/ChartBarIcon.svelte';
import type { Tone } from '#components/common/tones.ts';
import { loadFamilyChildrenCount } from '#family/childrenCount.ts';

/** What decides where a person may go. */
export interface Person {
  user: SessionUser | null | undefined;
  config: AppConfig | undefined;
  education: EducationAccess;
  /**
   * Also true when the number of children couldn't be read.
   */
  hasFamily: boolean;
}

export interface Destination {
  href: string;
  /**
   * A key for the translation, not the text that is shown.
   */
  label: string;
  icon: IconComponent;
  tone?: Tone;
  /** Everybody, when absent. */
  isFor?: (person: Person) => boolean;
}

/** Where the navigation leads. An entry shows once its page is built. */
export const DESTINATIONS = {
  wrongbook: {
    href: '/wrongbook',
    label: textKey('Wrongbook'),
    icon: BookOpenTextIcon,
    tone: 'warm',
    // Must be stated as true: while the config is missing or silent, the notebook stays hidden.
    isFor: ({ config }) => config?.capabilities?.wrongbook === true,
  },
  edu: {
    href: '/edu',
    label: textKey('Education Console'),
    icon: SchoolIcon,
    tone: 'sky',
    isFor: ({ education }) => education.canUseEducationConsole,
  },
  classroom: {
    href: '/classroom',
    label: textKey('AI Classroom'),
    icon: PresentationIcon,
    tone: 'sky',
    isFor: ({ education }) => education.canUseSchoolLearning,
  },
  'wrongbook-review': {
    href: '/teaching/wrongbook',
    label: textKey('Wrongbook review'),
    icon: MessageIcon,
    tone: 'warm',
    isFor: ({ education }) => education.teaches,
  },
  knowledge: {
    href: '/knowledge',
    label: textKey('Knowledge Base'),
    icon: BookOpenIcon,
    tone: 'accent',
    // Administrators need no grant. For others a missing `access` or `studio` counts as no, as
    // only a stated `true` opens it.
    isFor: ({ user }) =>
      user?.role === 'admin' || asRecord(user?.access?.studio).knowledge_library === true,
  },
  quiz: {
    href: '/quiz',
    label: textKey('Quiz Generator'),
    icon: WandIcon,
    tone: 'berry',
    // Quiz, homework and exam hang on the same right, so they show or hide together.
    isFor: ({ education }) => education.canManageTeachingContent,
  },
  homework: {
    href: '/homework',
    label: textKey('Homework Grading'),
    icon: ClipboardCheckIcon,
    tone: 'sky',
    isFor: ({ education }) => education.canManageTeachingContent,
  },
  exam: {
    href: '/exam',
    label: textKey('Intelligent Exam'),
    icon: FileCheckIcon,
    tone: 'berry',
    isFor: ({ education }) => education.canManageTeachingContent,
  },
  'learning-report': {
    href: '/learning-report',
    label: textKey('Learning Report'),
    icon: ChartBarIcon,
    tone: 'lime',
  },
  practice: {
    href: '/practice',
    label: textKey('Practice'),
    icon: NotebookPenIcon,
    tone: 'accent',
  },
  projects: {
    href: '/projects',
    label: textKey('Projects'),
    icon: FolderOpenIcon,
    tone: 'accent',
  },
  community: {
    href: '/community',
    label: textKey('Moments'),
    icon: EarthIcon,
    tone: 'violet',
    // The other way round from the notebook: it shows unless the config says false, so also before
    // the config is there.
    isFor: ({ config }) => config?.capabilities?.moments !== false,
  },
  family: {
    href: '/family',
    label: textKey('Family view'),
    icon: UsersIcon,
    tone: 'sky',
    isFor: ({ hasFamily }) => hasFamily,
  },
  control: {
    href: '/control',
    label: textKey('Admin Panel'),
    icon: FileCheckIcon,
    isFor: ({ user }) => user?.role === 'admin',
  },
} satisfies Record<string, Destination>;

/**
 * Tells whether a path belongs to a destination, including the pages below it.
 */
export function isAt(path: string, { href }: Pick<Destination, 'href'>): boolean {
  // The general rule would look for paths beginning with `//` here. The start page therefore has
  // its own: itself and the chats, so `/dialogue/c1` belongs to `/` but `/wrongbook/w1` doesn't.
  if (href === '/') return path === '/' || path.startsWith('/dialogue/');
  // A project's page lies beside the list of them.
  const isProject = href === '/projects' && path.startsWith('/project/');
  // The added slash keeps neighbours apart: `/wrongbook/w1` lies in `/wrongbook`, while `/exams`
  // is not part of `/exam`.
  return isProject || path === href || path.startsWith(`${href}/`);
}

/**
 * Starts as false, so the family view stays hidden until a request has answered or failed.
 */
const hasFamily = writable(false);

/** Who can't be told whether a child is bound to them may look for themselves. */
const askForFamily = latest(() =>
  loadFamilyChildrenCount().then(
    (count) => count > 0,
    () => true,
  ),
);

export async function lookForFamily() {
  // `??` and not `||`, because false is a real answer and has to hide the entry. Only a call that
  // brings no answer keeps the value, and that is read after the waiting, so it is the current
  // one.
  hasFamily.set((await askForFamily()) ?? get(hasFamily));
}

// The request is cancelled before the value is reset, so that an answer meant for the former
// person doesn't bring the entry back for the next.
onSessionEnd(() => {
  askForFamily.cancel();
  hasFamily.set(false);
});

/**
 * Gathers the four stores into one object, so that an `isFor` test needs no store and depends on
 * its argument alone.
 */
export const person = derived(
  [user, config, educationAccess, hasFamily],
  ([$user, $config, $education, $hasFamily]): Person => {
    return { user: $user, config: $config, education: $education, hasFamily: $hasFamily };
  },
);

/** Whether the person sees the way there. */
export const isOpenTo =
  (person: Person) =>
  ({ isFor }: Destination) =>
    !isFor || isFor(person);

/**
 * The order here is the order on the screen. The ids are typed as keys of `DESTINATIONS`, so a
 * misspelt one fails the type check. A destination that isn't listed, such as `control`, never
 * shows in the column, whatever its `isFor` says.
 */
const COLUMN: { label: string; ids: (keyof typeof DESTINATIONS)[] }[] = [
  { label: textKey('Navigation - Learning'), ids: ['wrongbook', 'edu'] },
  {
    label: textKey('Navigation - Teaching'),
    ids: [
      'classroom',
      'wrongbook-review',
      'knowledge',
      'quiz',
      'homework',
      'exam',
      'learning-report',
      'practice',
    ],
  },
  { label: textKey('Navigation - Management'), ids: ['projects', 'community', 'family'] },
];

/** The column's entries under their headings; a heading without entries is left out. */
export const columnGroups = derived(person, ($person) =>
  COLUMN.map(({ label, ids }) => {
    // `satisfies` leaves each entry its own narrow type, and some have no `isFor` or `tone`. The
    // stated return type makes them alike, so that one filter fits them all.
    const entries = ids.map((id): Destination & { id: string } => ({ id, ...DESTINATIONS[id] }));
    // For a pupil with no console the first group keeps `wrongbook` alone. If the notebook isn't
    // offered either, the group is empty and the filter below drops it with its heading.
    return { label, entries: entries.filter(isOpenTo($person)) };
  }).filter(({ entries }) => entries.length),
);
