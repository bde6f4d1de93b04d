import type { CloudConnection, CloudInferenceConfig } from '#api/inference.ts';

/** Each connection with what belongs to it. Older settings keep its options under its address. */
export function connectionsIn(config: CloudInferenceConfig): CloudConnection[] {
  const { CLOUD_INFERENCE_CONFIGS: configs, CLOUD_INFERENCE_KEYS: keys } = config;
  return config.CLOUD_INFERENCE_URLS.map((url, index) => ({
    url,
    key: keys[index] ?? '',
    config: configs[index] ?? configs[url] ?? {},
  }));
}

export const configOf = (isOn: boolean, connections: CloudConnection[]): CloudInferenceConfig => ({
  ENABLE_CLOUD_INFERENCE: isOn,
  CLOUD_INFERENCE_URLS: connections.map(({ url }) => withoutSlash(url)),
  CLOUD_INFERENCE_KEYS: connections.map(({ key }) => key),
  CLOUD_INFERENCE_CONFIGS: Object.fromEntries(
    connections.map(({ config }, index) => [index, config]),
  ),
});

export const withoutSlash = (url: string) => url.replace(/\/$/, '');

/** The headers that a text holds: none for an empty one, null for anything but a JSON object. */
export function readHeaders(text: string): Record<string, string> | undefined | null {
  if (!text.trim()) return undefined;
  try {
    const value: unknown = JSON.parse(text);
    return typeof value === 'object' && !Array.isArray(value)
      ? (value as Record<string, string> | null)
      : null;
  } catch {
    return null;
  }
}
