/*
 * Builds the list of built-in models once, at load, and tells by exact id whether a model is one
 * of them; answerOf uses that to choose between a local answer and a provider.
 */
import { OWN_WORDS } from '../base/ownWords.ts';

/** The models that come with the service and answer without any network. */
export const houseModels = [
  houseModel('Tarnis-Max-v1', 'Tarnis Max', OWN_WORDS.max[0]),
  houseModel('Tarnis-Standard-v1', 'Tarnis Standard', OWN_WORDS.standard[0]),
];

export const isHouseModel = (id: string) => houseModels.some((model) => model.id === id);

/**
 * Hoisted, so houseModels can call it above.
 */
function houseModel(id: string, name: string, description: string) {
  return {
    id,
    name,
    object: 'model',
    owned_by: 'tarnis',
    connection_type: 'local',
    tags: [],
    info: {
      id,
      base_model_id: null,
      name,
      meta: {
        description,
        capabilities: { vision: true, usage: true, file_upload: true, citations: true },
      },
      params: {},
      access_control: null,
    },
  };
}
