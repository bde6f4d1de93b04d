/** The models that answer without any network. */
export const DEMO_MODELS = [
  demoModel('tarnis-guide', 'Tarnis 引导', '陪你把题想明白，不急着给答案。', '💡'),
  demoModel('tarnis-reason', 'Tarnis 深思', '先想清楚再回答，适合难题和证明。', '🧭'),
  demoModel('tarnis-swift', 'Tarnis 轻快', '短而快，适合查词和核对。', '⚡'),
];

/**
 * As a function declaration it is hoisted, so the list above can call it while the module loads.
 * The id and name each stand twice, outside and within info, and must agree.
 */
function demoModel(id: string, name: string, description: string, mark: string) {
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
        profile_image_url: badge(mark),
        capabilities: { vision: true, usage: true, file_upload: true, citations: true },
        suggestion_prompts: null,
      },
      params: {},
      access_control: null,
    },
  };
}

function badge(mark: string) {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 64 64"><rect width="64" height="64" rx="18" fill="#e3f0ec"/><text x="32" y="43" font-size="32" text-anchor="middle">${mark}</text></svg>`;
  // Buffer.from encodes as UTF-8, which keeps the emoji whole; base64 spares escaping the quotes
  // and the # of the colour within the URL.
  return `data:image/svg+xml;base64,${Buffer.from(svg).toString('base64')}`;
}
