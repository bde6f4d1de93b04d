import { get } from 'svelte/store';
import { isNewcomer, isTourDone } from '#app/layouts/tour/newcomer.ts';
import { localStore } from '#base/browserStorage.ts';
import { textKey } from '#base/textKey.ts';
import { person } from '#conversations/frame/destinations.ts';

export type TourRole = 'student' | 'teacher' | 'parent';

/** One card of the tour. Texts are keys. */
export interface TourStep {
  title: string;
  body: string;
  /** The place that is lit up; without it the card stands in the middle. */
  place?: string;
  /** The last step suggests what to do first. */
  action?: { label: string; href: string };
}

const SEEN = 'tarnis.tour.first-seen';

/** Whether this person is shown around. Asked once on each start: the answer is remembered on the device. */
export function needsTour(createdAt: unknown): boolean {
  if (isTourDone()) return false;
  const isFirstVisit = localStore.read(SEEN) === null;
  // A device that remembers nothing would show the tour for ever.
  if (!localStore.write(SEEN, '1')) return false;
  return Number(createdAt) > 0 ? isNewcomer(createdAt) : isFirstVisit;
}

const CAPTURE = '/mobile/wrongbook-capture';
const WRONGBOOK = '#sidebar-wrongbook-button, .tn-mobile-tabbar a[href^="/wrongbook"]';
const PRACTICE = '#sidebar-practice-button, a[href="/practice"]';
const CLASSROOM = 'a[href="/classroom"]';
const FAMILY = '#sidebar-family-button';

const ROLE_STEPS: Record<TourRole, TourStep[]> = {
  student: [
    {
      title: textKey('Tour - Photo capture'),
      body: textKey('Tour - Photo capture body'),
      place: `a[href="${CAPTURE}"], ${WRONGBOOK}`,
    },
    {
      title: textKey('Tour - Review'),
      body: textKey('Tour - Review body'),
      place: WRONGBOOK,
    },
    {
      title: textKey('Tour - Practice'),
      body: textKey('Tour - Practice body'),
      place: PRACTICE,
    },
  ],
  teacher: [
    {
      title: textKey('Tour - Classroom'),
      body: textKey('Tour - Classroom body'),
      place: CLASSROOM,
    },
    {
      title: textKey('Tour - Classroom tasks'),
      body: textKey('Tour - Classroom tasks body'),
      place: CLASSROOM,
    },
  ],
  parent: [
    {
      title: textKey('Tour - Family'),
      body: textKey('Tour - Family body'),
      place: FAMILY,
    },
  ],
};

/** An element that people see: a closed column's entries have a size, but nobody finds them. */
export function findPlace(selector = ''): Element | undefined {
  if (!selector) return undefined;
  return [...document.querySelectorAll(selector)].find((element) => {
    const { width, height } = element.getBoundingClientRect();
    const isSeen = element.checkVisibility({ visibilityProperty: true, opacityProperty: true });
    return isSeen && width > 0 && height > 0 && !element.closest('[inert]');
  });
}

export function stepsFor(role: TourRole): TourStep[] {
  const action =
    role === 'teacher'
      ? { label: textKey('Tour CTA - Open classroom'), href: '/classroom' }
      : { label: textKey('Tour CTA - Capture first question'), href: CAPTURE };
  const steps = ROLE_STEPS[role].map((step) => {
    if (step.place !== FAMILY || get(person).hasFamily) return step;
    return {
      title: step.title,
      body: textKey('Family view appears in the sidebar after the principal binds a child'),
    };
  });
  return [
    { title: textKey('Tour - Welcome title'), body: textKey('Tour - Welcome body') },
    ...steps,
    { title: textKey('Tour - Final title'), body: textKey('Tour - Final body'), action },
  ];
}
