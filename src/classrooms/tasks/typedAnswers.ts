import { SvelteMap } from 'svelte/reactivity';
import { onSessionEnd } from '#app/endSession.ts';

/** What somebody has written for an assignment and not handed in yet, as long as the page lives. */
export const typedAnswers = new SvelteMap<string, string>();
onSessionEnd(() => typedAnswers.clear());
