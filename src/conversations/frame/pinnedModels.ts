import { derived, get } from 'svelte/store';
import type { UserSettings } from '#app/settingsRecord.ts';
import { config, models, settings } from '#app/stores.ts';
import { saveSettings } from '#settings/userSettings.ts';

/** The models that the person keeps in the sidebar, as far as the catalogue has them. */
export const pinnedModels = derived([models, settings], ([$models, $settings]) =>
  ($settings.pinnedModels ?? []).flatMap((id) => $models.find((model) => model.id === id) ?? []),
);

/**
 * Gives a person who has never chosen the models that the house recommends. Whoever has taken all out
 * wants none. Call it when both the settings and the catalogue are known.
 */
export async function seedPinnedModels() {
  const recommended = get(config)?.default_pinned_models?.split(',').filter(Boolean);
  if (!recommended || get(settings).pinnedModels) return;
  const offered = new Set(get(models).map(({ id }) => id));
  const seed = recommended.filter((id) => offered.has(id));
  // Another window may have been first.
  const unlessChosen = ({ pinnedModels = seed }: UserSettings) => ({ pinnedModels });
  // Nobody has asked for it, so nobody hears of a failure.
  await saveSettings(unlessChosen).catch(() => {});
}

/** Moves a model among those that are shown. The others keep their places. */
export function movePinnedModel(from: number, to: number) {
  const order = get(pinnedModels).map(({ id }) => id);
  order.splice(to, 0, ...order.splice(from, 1));
  return saveSettings(({ pinnedModels = [] }) => {
    const next = order.filter((id) => pinnedModels.includes(id));
    return { pinnedModels: pinnedModels.map((id) => (order.includes(id) ? next.shift()! : id)) };
  });
}
