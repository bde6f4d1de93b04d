import { getModelById, updateModelById, type ModelRecord } from '#api/assistants.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { withChanges } from '#base/records.ts';

/** Stores what was changed in a model since `before`. All else stays as others have made it meanwhile. */
export async function storeModelChanges(model: ModelRecord, before: ModelRecord) {
  const token = readSessionToken();
  const current = await getModelById(token, model.id);
  return updateModelById(token, model.id, withChanges(current, model, before));
}
