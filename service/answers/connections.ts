import type { Context } from 'hono';
import { recordOf } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { CloudSettings } from '../settings.ts';
import { changeHeaders } from './providers.ts';

/** The connections as forms and files hold them: with a stand-in for each key, and for what headers say. */
export function shownCloud({ settings, vault }: Platform): CloudSettings {
  const config = settings.read('cloud');
  return {
    ...config,
    CLOUD_INFERENCE_KEYS: config.CLOUD_INFERENCE_KEYS.map((key) => vault.veil(key)),
    CLOUD_INFERENCE_CONFIGS: withHeaders(
      config.CLOUD_INFERENCE_CONFIGS,
      (value) => vault.veil(value) || value,
    ),
  };
}

/** Each connection's options with other values in their headers. */
const withHeaders = (
  configs: CloudSettings['CLOUD_INFERENCE_CONFIGS'],
  change: (value: string) => string,
) =>
  Object.fromEntries(
    Object.entries(configs).map(([place, config]) => [
      place,
      changeHeaders(recordOf(config), change),
    ]),
  );

/** Everything that the vault has sealed for the connections. */
export function sealedIn({
  CLOUD_INFERENCE_KEYS: keys,
  CLOUD_INFERENCE_CONFIGS: configs,
}: CloudSettings) {
  const headers = Object.values(configs).map((config) =>
    Object.values(recordOf(recordOf(config).headers)),
  );
  return [...keys, ...headers.flat().map(String)];
}

/** Takes over what a form or a file holds. A key that comes back as its stand-in stays as it was. */
export function saveCloud(c: Context, platform: Platform, form: unknown) {
  const { settings, vault } = platform;
  const known = sealedIn(settings.read('cloud'));
  const shown = { ...shownCloud(platform), ...recordOf(form) };
  const { CLOUD_INFERENCE_KEYS: keys, ...cloud } = settings.check(c, 'cloud', shown);
  const urls = cloud.CLOUD_INFERENCE_URLS.map((url) => url.trim().replace(/\/$/, ''));
  settings.write('cloud', {
    ...cloud,
    CLOUD_INFERENCE_CONFIGS: withHeaders(cloud.CLOUD_INFERENCE_CONFIGS, (value) =>
      vault.take(value, known),
    ),
    CLOUD_INFERENCE_URLS: urls,
    CLOUD_INFERENCE_KEYS: urls.map((_, index) => vault.take(keys[index] ?? '', known)),
  });
}
