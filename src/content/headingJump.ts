import { tick } from 'svelte';
import { headingId } from '#content/answerMap.ts';

/** Puts the heading with that running number on the page. */
type BringHeading = (number: number) => Promise<void>;

const texts = new Map<string, BringHeading>();

export function registerHeadings(prefix: string, bring: BringHeading): () => void {
  texts.set(prefix, bring);
  return () => {
    if (texts.get(prefix) === bring) texts.delete(prefix);
  };
}

/**
 * The heading that an entry of an answer's outline stands for. Its part of the text may be off the page
 * for the moment; it comes back first.
 */
export async function bringHeading(targetId: string): Promise<HTMLElement | null> {
  const [, prefix, number] = /^([^]*)-heading-(\d+)$/.exec(targetId) ?? [];
  if (number === undefined) return null;
  await texts.get(prefix)?.(Number(number));
  await tick();
  return document.getElementById(headingId(prefix, Number(number)));
}
