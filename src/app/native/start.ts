/*
 * Starts what the page needs inside the mobile shell and answers with one function that ends it.
 * initializeNativeShell marks the root element, watches the safe area and then sets off the STEPS
 * without waiting for them. Steps load their plugins on demand, note what they learn in data
 * attributes on the root or send "tarnis:native-" events on the window, and hand their endings to
 * keep. Styles and other code can thus react without touching the plugins.
 */
import { get } from 'svelte/store';
import { checkNativeSqliteAvailable, recordNativeAuditEvent } from '#app/native/auditLog.ts';
import {
  NOTICE_CHANNEL,
  NOTICE_SOUND,
  preventNativeTapJacking,
  setNativePreference,
} from '#app/native/bridge.ts';
import { restoreNativeLearningMode } from '#app/native/learningMode.ts';
import { applyLegacyStyleSupport } from '#app/native/legacyStyles.ts';
import { getNativePlatform, isNativeShell } from '#app/native/platform.ts';
import { watchNativeSafeArea } from '#app/native/safeArea.ts';
import { KEYBOARD_OPEN, followNativeKeyboard } from '#app/native/shellKeyboard.ts';
import { followSystemBars } from '#app/native/systemBars.ts';

type Stop = () => unknown;
/** Part of the start. It hands over how what it began is ended. */
type Step = (keep: (stop: Stop) => void) => Promise<unknown>;

const SHELL = ['tn-native-shell', 'wx-native-shell'];
const OFFLINE = ['tn-native-offline', 'wx-native-offline'];

const root = () => document.documentElement;

/**
 * Returns false only when the event is cancelable and a listener called preventDefault; the back
 * button relies on this.
 */
const send = (name: string, detail: unknown, cancelable = false) =>
  window.dispatchEvent(new CustomEvent(`tarnis:native-${name}`, { detail, cancelable }));

/** The page is being replaced by the one that says that nothing works. */
const isTerminal = () =>
  root().dataset.tarnisTerminalNavigation === 'true' || location.pathname === '/unavailable';

async function describeDevice() {
  const { Device } = await import('@capacitor/device');
  const { operatingSystem, model } = await Device.getInfo();
  root().dataset.nativeOperatingSystem = operatingSystem;
  root().dataset.nativeModel = model;
}

async function hideSplash() {
  const { SplashScreen } = await import('@capacitor/splash-screen');
  await SplashScreen.hide();
}

const followNetwork: Step = async (keep) => {
  const { Network } = await import('@capacitor/network');
  type Status = Awaited<ReturnType<typeof Network.getStatus>>;
  const note = ({ connected, connectionType }: Status) => {
    root().dataset.nativeNetwork = connected ? connectionType : 'offline';
  };
  // Listening begins before the present status is asked for, so that no change is lost between the
  // two.
  const changes = await Network.addListener('networkStatusChange', (status) => {
    note(status);
    for (const name of OFFLINE) root().classList.toggle(name, !status.connected);
  });
  // Handed over before the next await, so the listener is still ended if getStatus fails.
  keep(() => changes.remove());
  note(await Network.getStatus());
};

const hearNotifications: Step = async (keep) => {
  const { i18n } = await import('#locales/i18n.ts');
  const { LocalNotifications } = await import('@capacitor/local-notifications');
  // Notification channels belong to Android. If creating one fails, taps are still heard.
  if (getNativePlatform() === 'android')
    await LocalNotifications.createChannel({
      id: NOTICE_CHANNEL,
      name: 'Tarnis',
      description: get(i18n).t('Tarnis chat and classroom notifications'),
      importance: 4,
      visibility: 1,
      vibration: true,
      lights: true,
      lightColor: '#2f6f5e',
    }).catch(() => {});
  const taps = await LocalNotifications.addListener(
    'localNotificationActionPerformed',
    ({ notification }) => send('notification-action', notification.extra ?? {}),
  );
  keep(() => taps.remove());
};

async function prepareSound() {
  const { NOTICE_SOUND_PATH } = await import('#api/origin.ts');
  const { NativeAudio } = await import('@capacitor-community/native-audio');
  await NativeAudio.configure({ focus: false, fade: false });
  // The sound is loaded under NOTICE_SOUND, the id by which it has to be played.
  await NativeAudio.preload({
    assetId: NOTICE_SOUND,
    // The app carries the built client in this folder.
    assetPath: `public${NOTICE_SOUND_PATH}`,
    volume: 1,
  });
}

async function recordStart() {
  const isReady = await checkNativeSqliteAvailable();
  root().dataset.nativeSqlite = isReady ? 'ready' : 'unavailable';
  const detail = { platform: getNativePlatform(), pathname: location.pathname };
  // Without a working database no entry is tried; the data attribute then says "unavailable".
  if (isReady) await recordNativeAuditEvent('app_start', detail);
}

const followOrientation: Step = async (keep) => {
  const { ScreenOrientation } = await import('@capacitor/screen-orientation');
  const note = ({ type }: { type: string }) => {
    root().dataset.nativeOrientation = type;
  };
  const turns = await ScreenOrientation.addListener('screenOrientationChange', note);
  keep(() => turns.remove());
  note(await ScreenOrientation.orientation());
};

const followScreenReader: Step = async (keep) => {
  const { ScreenReader } = await import('@capacitor/screen-reader');
  // The event and the answer of isEnabled have the same shape, so one function notes both.
  const note = ({ value }: { value: boolean }) => {
    root().dataset.nativeScreenReader = value ? 'enabled' : 'disabled';
  };
  const changes = await ScreenReader.addListener('stateChange', note);
  keep(() => changes.remove());
  note(await ScreenReader.isEnabled());
};

const followApp: Step = async (keep) => {
  const { App } = await import('@capacitor/app');
  const { isFirstLoad } = await import('#app/launchMark.ts');
  // The last link sent on, with its time in milliseconds since the page began, which a change of
  // the phone's clock doesn't touch.
  let last = { url: '', at: 0 };
  const openUrl = (link?: { url?: string }) => {
    const next = { url: link?.url ?? '', at: performance.now() };
    // Phones tell twice of the link that opens the app.
    if (!next.url || (next.url === last.url && next.at - last.at < 2000)) return;
    // Only a link that is sent on is remembered. The same one 300 ms later is dropped, and after
    // 2500 ms it is sent again; a different link goes through at once.
    last = next;
    send('url-open', link);
  };
  const listeners = [
    App.addListener('appUrlOpen', openUrl),
    App.addListener('appStateChange', (state) => send('app-state-change', state)),
    App.addListener('backButton', ({ canGoBack }) => {
      // Whoever closes something instead takes the press.
      if (!send('back', { canGoBack }, true)) return;
      // Reached only when nobody cancelled the event. With no page to go back to, the press closes
      // the app.
      if (canGoBack) history.back();
      else void App.exitApp();
    }),
  ];
  for (const listener of listeners)
    listener.then(
      (handle) => keep(() => handle.remove()),
      () => {},
    );
  // The launch link goes through openUrl as well, so it is dropped if appUrlOpen has just told of
  // it.
  if (isFirstLoad()) openUrl(await App.getLaunchUrl());
};

/**
 * The steps begin in this order but don't wait for one another, so none may count on an earlier
 * one being finished.
 */
const STEPS: Step[] = [
  followApp,
  hideSplash,
  followSystemBars,
  followNativeKeyboard,
  followNetwork,
  hearNotifications,
  preventNativeTapJacking,
  restoreNativeLearningMode,
  () => setNativePreference('native.platform', getNativePlatform()),
  describeDevice,
  followOrientation,
  followScreenReader,
  prepareSound,
  recordStart,
];

/**
 * Makes the page at home on the phone, once for each page that loads. Whatever service is missing or
 * fails leaves out its own part. The answer ends all that was begun.
 */
export async function initializeNativeShell(): Promise<() => void> {
  if (!isNativeShell()) return () => {};
  const stops: Stop[] = [];
  let hasEnded = false;
  // A step may get its listener only after the shell was ended. Its stop function then runs at
  // once instead of joining a list that nobody goes through again.
  const keep = (stop: Stop) => void (hasEnded ? stop() : stops.push(stop));

  root().classList.add(...SHELL);
  root().dataset.nativePlatform = getNativePlatform();
  applyLegacyStyleSupport();
  keep(watchNativeSafeArea());
  // A page about to be replaced gets only the classes, the platform, the legacy styles and the
  // safe area. The catch on each step keeps its failure from the others.
  if (!isTerminal()) for (const step of STEPS) step(keep).catch(() => {});

  return () => {
    // Set before the stops run, so that whatever arrives from now on is ended directly.
    hasEnded = true;
    for (const stop of stops) stop();
    // OFFLINE and KEYBOARD_OPEN were set by steps, and no state of theirs may outlast the shell.
    root().classList.remove(...SHELL, ...OFFLINE, ...KEYBOARD_OPEN);
    delete root().dataset.tarnisTerminalNavigation;
  };
}
