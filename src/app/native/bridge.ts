import type { OrientationLockType } from '@capacitor/screen-orientation';
import type { DatePickerMode } from '@capacitor-community/date-picker';
import { getNativePlatform, isNativeShell } from '#app/native/platform.ts';
import { localStore } from '#base/browserStorage.ts';
import { asRecord, parseJson } from '#base/records.ts';

/*
 * The phone's own services. In a browser each of these does nothing and answers false or null,
 * unless it says otherwise; in the shell a failing service rejects.
 *
 * Each package loads on first use. Take the service out of the package in the line that awaits it:
 * it answers to every name, so that a promise of the service itself would wait for ever.
 */

// What the phone keeps.

async function preferences() {
  const module = await import('@capacitor/preferences');
  await module.Preferences.configure({ group: 'Tarnis' }).catch(() => {});
  return module;
}

export async function getNativePreference(key: string): Promise<string | null> {
  if (!isNativeShell() || !key) return null;
  const { Preferences } = await preferences();
  return (await Preferences.get({ key })).value ?? null;
}

export async function setNativePreference(key: string, value: unknown): Promise<boolean> {
  if (!isNativeShell() || !key) return false;
  const text = typeof value === 'string' ? value : (JSON.stringify(value) ?? 'null');
  const { Preferences } = await preferences();
  await Preferences.set({ key, value: text });
  return true;
}

export async function removeNativePreference(key: string): Promise<boolean> {
  if (!isNativeShell() || !key) return false;
  const { Preferences } = await preferences();
  await Preferences.remove({ key });
  return true;
}

export async function clearNativePreferences(): Promise<boolean> {
  if (!isNativeShell()) return false;
  const { Preferences } = await preferences();
  await Preferences.clear();
  return true;
}

// What the person feels and reads.

export type HapticKind = 'light' | 'success' | 'warning' | 'error';

function isHapticFeedbackEnabled(): boolean {
  return Boolean(asRecord(parseJson(localStore.read('tn.settings'), null)).hapticFeedback);
}

export async function nativeHaptic(kind: HapticKind = 'light'): Promise<boolean> {
  if (!isNativeShell() || !isHapticFeedbackEnabled()) return false;
  const { Haptics, ImpactStyle, NotificationType } = await import('@capacitor/haptics');
  const types = {
    success: NotificationType.Success,
    warning: NotificationType.Warning,
    error: NotificationType.Error,
  };
  if (kind === 'light') await Haptics.impact({ style: ImpactStyle.Light });
  else await Haptics.notification({ type: types[kind] });
  return true;
}

export async function showNativeToast(
  text: string,
  duration: 'short' | 'long' = 'short',
): Promise<boolean> {
  if (!isNativeShell() || !text) return false;
  const { Toast } = await import('@capacitor/toast');
  await Toast.show({ text, duration, position: 'bottom' });
  return true;
}

interface Message {
  title?: string;
  message: string;
}

/** A browser shows its own alert. */
export async function nativeAlert({
  title = 'Tarnis',
  message,
  buttonTitle,
}: Message & { buttonTitle?: string }): Promise<boolean> {
  if (!message) return false;
  if (!isNativeShell()) {
    window.alert(message);
    return true;
  }
  const { Dialog } = await import('@capacitor/dialog');
  await Dialog.alert({ title, message, buttonTitle });
  await nativeHaptic();
  return true;
}

/** A browser asks by itself. */
export async function nativeConfirm({
  title = 'Tarnis',
  message,
  ...buttons
}: Message & { okButtonTitle?: string; cancelButtonTitle?: string }): Promise<boolean> {
  if (!message) return false;
  if (!isNativeShell()) return window.confirm(message);
  const { Dialog } = await import('@capacitor/dialog');
  const { value } = await Dialog.confirm({ title, message, ...buttons });
  if (value) await nativeHaptic();
  return value;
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
  const { ActionSheet, ActionSheetButtonStyle } = await import('@capacitor/action-sheet');
  const styles = {
    default: ActionSheetButtonStyle.Default,
    destructive: ActionSheetButtonStyle.Destructive,
    cancel: ActionSheetButtonStyle.Cancel,
  };
  const answer = await ActionSheet.showActions({
    title,
    options: actions.map((action) => {
      return { title: action.title, style: styles[action.style ?? 'default'] };
    }),
    cancelable: true,
  });
  const chosen = (!answer.canceled && actions[answer.index]) || null;
  if (chosen) await nativeHaptic();
  return chosen;
}

interface DateRequest {
  value?: Date | string | number | null;
  min?: Date | string | number | null;
  max?: Date | string | number | null;
  mode?: DatePickerMode;
  locale?: string;
}

/** In whole seconds: phones read thousandths as seconds, and iPhones end the app over more than 59 of them. */
function isoDate(value: DateRequest['value']): string | undefined {
  const date = new Date(value || Number.NaN);
  if (Number.isNaN(date.getTime())) return undefined;
  date.setMilliseconds(0);
  return date.toISOString();
}

/** The date as the phone writes it; null when none was picked. */
export async function pickNativeDate(request: DateRequest): Promise<string | null> {
  if (!isNativeShell()) return null;
  const { DatePicker } = await import('@capacitor-community/date-picker');
  const { value } = await DatePicker.present({
    mode: request.mode ?? 'date',
    date: isoDate(request.value) ?? isoDate(Date.now()),
    min: isoDate(request.min),
    max: isoDate(request.max),
    locale: request.locale,
    theme: isDark() ? 'dark' : 'light',
    is24h: true,
  });
  return value || null;
}

// What leaves the app.

export interface NativeShare {
  title?: string;
  text?: string;
  url?: string;
  /** Addresses of files on the phone. */
  files?: string[];
}

/** Hands a link or files to other apps. False when the phone can't. */
export async function nativeShare(content: NativeShare): Promise<boolean> {
  if (!isNativeShell()) return false;
  const { Share } = await import('@capacitor/share');
  const can = await Share.canShare().catch(() => ({ value: false }));
  if (!can.value) return false;
  await Share.share({ ...content, dialogTitle: 'Tarnis' });
  await nativeHaptic('success');
  return true;
}

export async function writeNativeClipboardText(text: string): Promise<boolean> {
  if (!isNativeShell()) return false;
  const { Clipboard } = await import('@capacitor/clipboard');
  await Clipboard.write({ string: text, label: 'Tarnis' });
  await nativeHaptic('success');
  return true;
}

export async function readNativeClipboardText(): Promise<string | null> {
  if (!isNativeShell()) return null;
  const { Clipboard } = await import('@capacitor/clipboard');
  return (await Clipboard.read()).value || null;
}

const BLOCKED_URL_SCHEMES = ['about:', 'data:', 'file:', 'filesystem:', 'javascript:', 'vbscript:'];

/**
 * Opens an address outside the page: in a new tab, or by the phone, where a link into Tarnis opens
 * its page. False when it is refused.
 */
export async function openNativeUrl(
  url: string,
  { appLauncher = false, external = false } = {},
): Promise<boolean> {
  if (!url || !URL.canParse(url, location.href)) return false;
  const { href, protocol } = new URL(url, location.href);
  if (BLOCKED_URL_SCHEMES.includes(protocol)) return false;
  if (!isNativeShell()) {
    window.open(href, '_blank', 'noopener')?.focus();
    return true;
  }
  const { toInAppPath } = await import('#app/inAppPath.ts');
  const inApp = external || appLauncher ? null : toInAppPath(href);
  if (inApp) {
    window.dispatchEvent(new CustomEvent('tarnis:native-url-open', { detail: { url: inApp } }));
    return true;
  }
  if (appLauncher || !['http:', 'https:', location.protocol].includes(protocol))
    return openExternalAppUrl(href).catch(() => false);

  const browser = await import('@capacitor/inappbrowser');
  const { InAppBrowser, DefaultSystemBrowserOptions, DefaultWebViewOptions } = browser;
  if (external)
    await InAppBrowser.openInSystemBrowser({ url: href, options: DefaultSystemBrowserOptions });
  else await InAppBrowser.openInWebView({ url: href, options: DefaultWebViewOptions });
  return true;
}

async function openExternalAppUrl(url: string): Promise<boolean> {
  const { AppLauncher } = await import('@capacitor/app-launcher');
  const { completed } = await AppLauncher.openUrl({ url });
  await nativeHaptic(completed ? 'success' : 'warning');
  return completed;
}

// How the phone behaves.

export const isDark = () => document.documentElement.classList.contains('dark');

export async function applyNativeTextZoom(scale: unknown): Promise<boolean> {
  if (!isNativeShell()) return false;
  const zoom = Math.min(1.6, Math.max(0.8, Number(scale) || 1));
  const { TextZoom } = await import('@capacitor/text-zoom');
  await TextZoom.set({ value: zoom });
  await setNativePreference('ui.textScale', String(zoom)).catch(() => false);
  return true;
}

/** Whether the screen stays on without touches. False where the phone can't do that. */
export async function setNativeKeepAwake(on: boolean): Promise<boolean> {
  if (!isNativeShell()) return false;
  const { KeepAwake } = await import('@capacitor-community/keep-awake');
  if (!(await KeepAwake.isSupported().catch(() => null))?.isSupported) return false;
  await (on ? KeepAwake.keepAwake() : KeepAwake.allowSleep());
  return true;
}

export async function lockNativeOrientation(orientation: OrientationLockType): Promise<boolean> {
  if (!isNativeShell()) return false;
  const { ScreenOrientation } = await import('@capacitor/screen-orientation');
  await ScreenOrientation.lock({ orientation });
  return true;
}

export async function unlockNativeOrientation(): Promise<boolean> {
  if (!isNativeShell()) return false;
  const { ScreenOrientation } = await import('@capacitor/screen-orientation');
  await ScreenOrientation.unlock();
  return true;
}

/** Android lets other apps draw over this one; touches that go through them count for nothing. */
export async function preventNativeTapJacking(): Promise<boolean> {
  if (getNativePlatform() !== 'android') return false;
  const { TapJacking } = await import('@capacitor-community/tap-jacking');
  await TapJacking.preventOverlays();
  return true;
}

// Notices.

export const NOTICE_CHANNEL = 'tarnis-general';
export const NOTICE_SOUND = 'tarnis-notification';

export interface NativeNotification {
  id?: number;
  title: string;
  body: string;
  extra?: object;
}

/** The permission after asking for it where that is still open; null in a browser. */
export async function requestNativeNotificationPermission(): Promise<string | null> {
  if (!isNativeShell()) return null;
  const { LocalNotifications } = await import('@capacitor/local-notifications');
  const current = await LocalNotifications.checkPermissions();
  if (current.display === 'granted') return 'granted';
  return (await LocalNotifications.requestPermissions()).display;
}

export async function notifyNative(notification: NativeNotification): Promise<boolean> {
  if ((await requestNativeNotificationPermission()) !== 'granted') return false;
  const { LocalNotifications } = await import('@capacitor/local-notifications');
  await LocalNotifications.schedule({
    notifications: [
      {
        ...notification,
        // Android takes signed 32-bit ids only.
        id: notification.id ?? Date.now() % 2147483647,
        channelId: NOTICE_CHANNEL,
        schedule: { at: new Date(Date.now() + 100) },
      },
    ],
  });
  return true;
}

export async function playNativeNotificationSound(): Promise<boolean> {
  if (!isNativeShell()) return false;
  const { NativeAudio } = await import('@capacitor-community/native-audio');
  await NativeAudio.play({ assetId: NOTICE_SOUND });
  return true;
}

// Voice and place.

/** Speaks a text in place of whatever is being spoken, and answers once that is done. */
export async function nativeSpeakText(
  text: string,
  options: { lang?: string; rate?: number; pitch?: number; volume?: number } = {},
): Promise<boolean> {
  if (!isNativeShell() || !text.trim()) return false;
  const { TextToSpeech, QueueStrategy } = await import('@capacitor-community/text-to-speech');
  await TextToSpeech.speak({
    lang: navigator.language || 'zh-CN',
    rate: 1,
    pitch: 1,
    volume: 1,
    category: 'playback',
    queueStrategy: QueueStrategy.Flush,
    ...options,
    text,
  });
  return true;
}

export async function stopNativeTextToSpeech(): Promise<boolean> {
  if (!isNativeShell()) return false;
  const { TextToSpeech } = await import('@capacitor-community/text-to-speech');
  await TextToSpeech.stop();
  return true;
}

/** A rough position, at most a minute old. */
export async function getNativeCurrentPosition() {
  if (!isNativeShell()) return null;
  const { Geolocation } = await import('@capacitor/geolocation');
  return Geolocation.getCurrentPosition({
    enableHighAccuracy: false,
    timeout: 10_000,
    maximumAge: 60_000,
  });
}
