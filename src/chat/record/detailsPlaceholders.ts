import { NEAREST_DETAILS } from '#content/detailsBlocks.ts';

/** What a model thought and looked up stays out of the way while its answer is edited by hand. */
export function protectDetailsBlocks(text: string): { text: string; blocks: string[] } {
  const blocks: string[] = [];
  const visible = text.replace(
    NEAREST_DETAILS,
    (block) => `<details id="__DETAIL_${blocks.push(block) - 1}__"/>`,
  );
  return { text: visible, blocks };
}

export const restoreDetailsBlocks = (text: string, blocks: string[]) =>
  text.replace(/<details id="__DETAIL_(\d+)__"\/>/g, (_, place: string) => blocks[+place] ?? '');
