import { getNativePlatform, isNativeShell, shellBridge } from '#app/native/platform.ts';
import { localStore } from '#base/browserStorage.ts';
import { asRecord, parseJson } from '#base/records.ts';

/**
 * The phone's own services. In a browser each of these does nothing and answers false or null,
 * unless it says otherwise; in the shell a failing service rejects.
 */
async function call<Answer>(plugin: string, method: string, options?: object): Promise<Answer> {
  const service = shellBridge()?.plugins[plugin]?.[method];
  if (!service) throw new Error(`The shell offers no ${plugin}.${method}`);
  return (await service(options)) as Answer;
}

const PREFERENCE_GROUP = 'Tarnis';

export async function getNativePreference(key: string): Promise<string | null> {
  if (!isNativeShell() || !key) return null;
  const answer = await call<{ value?: string | null }>('Preferences', 'get', {
    group: PREFERENCE_GROUP,
    key,
  });
  return answer.value ?? null;
}

export async function setNativePreference(key: string, value: unknown): Promise<boolean> {
  if (!isNativeShell() || !key) return false;
  const text = typeof value === 'string' ? value : (JSON.stringify(value) ?? 'null');
  await call('Preferences', 'set', { group: PREFERENCE_GROUP, key, value: text });
  return true;
}

export async function removeNativePreference(key: string): Promise<boolean> {
  if (!isNativeShell() || !key) return false;
  await call('Preferences', 'remove', { group: PREFERENCE_GROUP, key });
  return true;
}

export async function clearNativePreferences(): Promise<boolean> {
  if (!isNativeShell()) return false;
  await call('Preferences', 'clear', { group: PREFERENCE_GROUP });
  return true;
}

export type HapticKind = 'light' | 'success' | 'warning' | 'error';

function isHapticFeedbackEnabled(): boolean {
  return Boolean(asRecord(parseJson(localStore.read('tn.settings'), null)).hapticFeedback);
}

export async function nativeHaptic(kind: HapticKind = 'light'): Promise<boolean> {
  if (!isNativeShell() || !isHapticFeedbackEnabled()) return false;
  if (kind === 'light') await call('Haptics', 'impact', { style: 'light' });
  else await call('Haptics', 'notification', { type: kind });
  return true;
}

export async function showNativeToast(
  text: string,
  duration: 'short' | 'long' = 'short',
): Promise<boolean> {
  if (!isNativeShell() || !text) return false;
  await call('Toast', 'show', { text, duration, position: 'bottom' });
  return true;
}

export async function writeNativeClipboardText(text: string): Promise<boolean> {
  if (!isNativeShell()) return false;
  await call('Clipboard', 'write', { string: text, label: 'Tarnis' });
  await nativeHaptic('success');
  return true;
}

export async function readNativeClipboardText(): Promise<string | null> {
  if (!isNativeShell()) return null;
  return (await call<{ value?: string }>('Clipboard', 'read')).value || null;
}

export async function applyNativeTextZoom(scale: unknown): Promise<boolean> {
  if (!isNativeShell()) return false;
  const zoom = Math.min(1.6, Math.max(0.8, Number(scale) || 1));
  await call('TextZoom', 'set', { value: zoom });
  await setNativePreference('ui.textScale', String(zoom)).catch(() => false);
  return true;
}

export interface NativeNotification {
  id?: number;
  title: string;
  body: string;
  extra?: object;
}

/** The permission after asking for it where that is still open; null in a browser. */
export async function requestNativeNotificationPermission(): Promise<string | null> {
  if (!isNativeShell()) return null;
  const current = await call<{ display: string }>('LocalNotifications', 'checkPermissions');
  if (current.display === 'granted') return 'granted';
  return (await call<{ display: string }>('LocalNotifications', 'requestPermissions')).display;
}

export async function notifyNative(notification: NativeNotification): Promise<boolean> {
  if ((await requestNativeNotificationPermission()) !== 'granted') return false;
  await call('LocalNotifications', 'schedule', {
    notifications: [
      {
        ...notification,
        // Android takes signed 32-bit ids only.
        id: notification.id ?? Date.now() % 2147483647,
        channelId: 'tarnis-general',
        schedule: { at: new Date(Date.now() + 100) },
      },
    ],
  });
  return true;
}

export async function playNativeNotificationSound(): Promise<boolean> {
  if (!isNativeShell()) return false;
  await call('NativeAudio', 'play', { assetId: 'tarnis-notification' });
  return true;
}

const BLOCKED_URL_SCHEMES = ['about:', 'data:', 'file:', 'filesystem:', 'javascript:', 'vbscript:'];

/** Opens an address outside the page: in a new tab, or by the phone. False when it is refused. */
export async function openNativeUrl(
  url: string,
  options: { appLauncher?: boolean; external?: boolean } = {},
): Promise<boolean> {
  if (!url || !URL.canParse(url, location.href)) return false;
  const { href, protocol } = new URL(url, location.href);
  if (BLOCKED_URL_SCHEMES.includes(protocol)) return false;
  if (!isNativeShell()) {
    window.open(href, '_blank', 'noopener')?.focus();
    return true;
  }
  if (options.appLauncher || !['http:', 'https:'].includes(protocol)) {
    const launched = call<{ completed?: boolean }>('AppLauncher', 'openUrl', { url: href });
    return launched.then(
      (answer) => Boolean(answer.completed),
      () => false,
    );
  }
  await call('Browser', options.external ? 'openInSystemBrowser' : 'open', { url: href });
  return true;
}

export interface ViewerImage {
  url: string;
  title?: string;
}

const isViewable = ({ url }: ViewerImage) =>
  /^\s*(https?:|file:|data:image\/[^;,]+;base64,)/i.test(url);

/** False where the phone has no viewer for the pictures: the caller then shows its own. */
export async function showNativePhotoViewer(
  images: string | ViewerImage[],
  startFrom = 0,
): Promise<boolean> {
  if (!isNativeShell()) return false;
  const list = (typeof images === 'string' ? [{ url: images }] : images).filter(({ url }) => url);
  if (list.length === 0 || !list.every(isViewable)) return false;
  const answer = await call<{ result?: boolean }>('PhotoViewer', 'show', {
    images: list,
    mode: list.length > 1 ? 'slider' : 'one',
    startFrom,
    options: { share: true, title: true, backgroundcolor: 'black' },
  });
  return Boolean(answer.result);
}

export async function saveNativePhoto(path: string, fileName: string): Promise<boolean> {
  if (!isNativeShell() || !path) return false;
  await call('Media', 'savePhoto', {
    path,
    fileName: fileName.replace(/\.[^.]*$/, ''),
    ...(getNativePlatform() === 'android' ? { album: 'Tarnis' } : {}),
  });
  await nativeHaptic('success');
  return true;
}

/** Writes data into the app's cache folder and gives the address of the file. */
export async function writeNativeCacheFile(path: string, base64: string): Promise<string> {
  return (await call<{ uri: string }>('Filesystem', 'writeFile', { path, data: base64 })).uri;
}

export async function shareNativeFile(title: string, uri: string): Promise<void> {
  await call('Share', 'share', { title, files: [uri], dialogTitle: 'Tarnis' });
}

export interface SheetAction {
  title: string;
  style?: 'default' | 'destructive' | 'cancel';
}

/** The action that the person has chosen; null when there was none, as in every browser. */
export async function nativeActionSheet<Action extends SheetAction>(
  title: string,
  actions: Action[],
): Promise<Action | null> {
  if (!isNativeShell() || !actions.length) return null;
  const options = actions.map((action) => {
    return { title: action.title, style: (action.style ?? 'default').toUpperCase() };
  });
  const answer = await call<{ index: number; canceled?: boolean }>('ActionSheet', 'showActions', {
    title,
    options,
    cancelable: true,
  });
  const chosen = (!answer.canceled && actions[answer.index]) || null;
  if (chosen) await nativeHaptic('light');
  return chosen;
}

/** Hands a link to other apps. False when the phone can't. */
export async function nativeShare(link: {
  title: string;
  text: string;
  url: string;
}): Promise<boolean> {
  if (!isNativeShell()) return false;
  const can = await call<{ value: boolean }>('Share', 'canShare').catch(() => ({ value: false }));
  if (!can.value) return false;
  await call('Share', 'share', { ...link, dialogTitle: 'Tarnis' });
  await nativeHaptic('success');
  return true;
}

/** Shows a file of the phone: pictures, films and sound in its player, others in their own app. */
export async function openNativeFile(uri: string, isMedia = false): Promise<void> {
  await call('FileViewer', isMedia ? 'previewMedia' : 'open', { path: uri });
}

/** Downloads a file into the app's cache folder and gives its address there. */
export async function downloadNativeFile(
  url: string,
  path: string,
  headers?: Record<string, string>,
): Promise<string> {
  const timeouts = { connectTimeout: 60_000, readTimeout: 120_000 };
  const options = { url, path, headers, progress: false, ...timeouts };
  return (await call<{ uri: string }>('FileTransfer', 'downloadFile', options)).uri;
}

/** A rough position, at most a minute old. */
export async function getNativeCurrentPosition(): Promise<Pick<
  GeolocationPosition,
  'coords'
> | null> {
  if (!isNativeShell()) return null;
  return call('Geolocation', 'getCurrentPosition', {
    enableHighAccuracy: false,
    timeout: 10_000,
    maximumAge: 60_000,
  });
}

/** Speaks a text in place of whatever is being spoken, and answers once that is done. */
export async function nativeSpeakText(
  text: string,
  options: { lang?: string; rate?: number; pitch?: number; volume?: number } = {},
): Promise<boolean> {
  if (!isNativeShell() || !text.trim()) return false;
  await call('TextToSpeech', 'speak', {
    lang: navigator.language || 'zh-CN',
    rate: 1,
    pitch: 1,
    volume: 1,
    category: 'playback',
    ...options,
    text,
  });
  return true;
}

export async function stopNativeTextToSpeech(): Promise<boolean> {
  if (!isNativeShell()) return false;
  await call('TextToSpeech', 'stop');
  return true;
}

/** Whether the screen stays on without touches. False where the phone can't do that. */
export async function setNativeKeepAwake(on: boolean): Promise<boolean> {
  if (!isNativeShell()) return false;
  const support = call<{ isSupported?: boolean }>('KeepAwake', 'isSupported');
  if (!(await support.catch(() => null))?.isSupported) return false;
  await call('KeepAwake', on ? 'keepAwake' : 'allowSleep');
  return true;
}
