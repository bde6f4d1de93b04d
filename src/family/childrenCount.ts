import { listFamilyChildren } from '#api/learning/family.ts';
import { onSessionEnd } from '#app/endSession.ts';
import { loadOnce } from '#base/loadOnce.ts';

async function countChildren() {
  const answer = await listFamilyChildren();
  if (!answer) throw new Error('family-children-empty-response');
  return answer.count ?? 0;
}

let counted = loadOnce(countChildren);

/** How many children the school has bound to the person. Asked once; after a failure, again. */
export const loadFamilyChildrenCount = () => counted();

export const resetFamilyChildrenCount = () => void (counted = loadOnce(countChildren));

onSessionEnd(resetFamilyChildrenCount);
