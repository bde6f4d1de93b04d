import { tick } from 'svelte';
import { scrollBehavior } from '#app/motion.ts';

/** The desks that the arrow keys walk. The school's organisation stands beside them. */
export const EDUCATION_DESK_ORDER = ['accounts', 'safety', 'schedule', 'people'] as const;
export type DeskId = 'org' | (typeof EDUCATION_DESK_ORDER)[number];

/** Where a key leads from a desk; nowhere when it is none that moves. */
export function nextEducationDesk(desk: DeskId, key: string): DeskId | undefined {
  const here = EDUCATION_DESK_ORDER.findIndex((id) => id === desk);
  const last = EDUCATION_DESK_ORDER.length - 1;
  const after = here === last ? 0 : here + 1;
  const before = here <= 0 ? last : here - 1;
  const goals: Record<string, number> = {
    ArrowRight: after,
    ArrowDown: after,
    ArrowLeft: before,
    ArrowUp: before,
    Home: 0,
    End: last,
  };
  return EDUCATION_DESK_ORDER[goals[key]];
}

/** Whoever comes from elsewhere on the page sees a desk from its top. */
export async function bringDesksIntoView() {
  await tick();
  const desks = document.getElementById('education-operations');
  desks?.scrollIntoView({ behavior: scrollBehavior() });
}
