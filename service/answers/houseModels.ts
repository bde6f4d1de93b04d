/** The models that come with the service and answer without any network. */
export const houseModels = [
  houseModel('Tarnis-Max-v1', 'Tarnis Max', '陪你把题想明白：先问思路，再给步骤。'),
  houseModel('Tarnis-Standard-v1', 'Tarnis Standard', '回答更短更快，适合查概念和核对答案。'),
];

export const isHouseModel = (id: string) => houseModels.some((model) => model.id === id);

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
