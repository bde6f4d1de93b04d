import { toErrorMessage } from '#api/errorText.ts';
import { textKey } from '#base/textKey.ts';
import { toast } from '#components/common/toast.ts';
import { refreshModels } from '#models/catalogue.ts';
import { saveSettings, type Change } from '#settings/userSettings.ts';

/**
 * How the settings save: shown at once, told once the service has it. An empty text tells nothing.
 * The catalogue is asked for first, since a setting may decide what it holds.
 */
export async function saveChoice(change: Change, done = textKey('Saved')) {
  try {
    const saved = await saveSettings(change, refreshModels);
    if (saved && done) toast.success(done);
  } catch (failure) {
    toast.error(toErrorMessage(failure, textKey('Failed to update settings')));
  }
}
