import type { ActionSheetPlugin } from '@capacitor/action-sheet';
import type { AppPlugin } from '@capacitor/app';
import type { AppLauncherPlugin } from '@capacitor/app-launcher';
import type { CameraPlugin } from '@capacitor/camera';
import type { ClipboardPlugin } from '@capacitor/clipboard';
import type { DevicePlugin } from '@capacitor/device';
import type { DialogPlugin } from '@capacitor/dialog';
import type { FileTransferPlugin } from '@capacitor/file-transfer';
import type { FileViewerPlugin } from '@capacitor/file-viewer';
import type { FilesystemPlugin } from '@capacitor/filesystem';
import type { HapticsPlugin } from '@capacitor/haptics';
import type { InAppBrowserPlugin } from '@capacitor/inappbrowser';
import type { KeyboardPlugin } from '@capacitor/keyboard';
import type { LocalNotificationsPlugin } from '@capacitor/local-notifications';
import type { NetworkPlugin } from '@capacitor/network';
import type { PreferencesPlugin } from '@capacitor/preferences';
import type { ScreenOrientationPlugin } from '@capacitor/screen-orientation';
import type { SharePlugin } from '@capacitor/share';
import type { StatusBarPlugin } from '@capacitor/status-bar';
import type { ToastPlugin } from '@capacitor/toast';
import type { DatePickerPlugin } from '@capacitor-community/date-picker';
import type { KeepAwakePlugin } from '@capacitor-community/keep-awake';
import type { MediaPlugin } from '@capacitor-community/media';
import type { CapacitorSQLitePlugin } from '@capacitor-community/sqlite';
import type { VideoRecorderPlugin } from '@capacitor-community/video-recorder';

/**
 * Ties each service's name to its plugin's interface, so that scripts are checked against the real
 * methods. A new service must also go into the names inside scriptShell, which nothing compares
 * with this list.
 */
interface Services {
  ActionSheet: ActionSheetPlugin;
  App: AppPlugin;
  AppLauncher: AppLauncherPlugin;
  Camera: CameraPlugin;
  CapacitorSQLite: CapacitorSQLitePlugin;
  Clipboard: ClipboardPlugin;
  DatePicker: DatePickerPlugin;
  Device: DevicePlugin;
  Dialog: DialogPlugin;
  FileTransfer: FileTransferPlugin;
  FileViewer: FileViewerPlugin;
  Filesystem: FilesystemPlugin;
  Haptics: HapticsPlugin;
  InAppBrowser: InAppBrowserPlugin;
  KeepAwake: KeepAwakePlugin;
  Keyboard: KeyboardPlugin;
  LocalNotifications: LocalNotificationsPlugin;
  Media: MediaPlugin;
  Network: NetworkPlugin;
  Preferences: PreferencesPlugin;
  ScreenOrientation: ScreenOrientationPlugin;
  Share: SharePlugin;
  StatusBar: StatusBarPlugin;
  Toast: ToastPlugin;
  VideoRecorder: VideoRecorderPlugin;
}

/**
 * Takes the answer out of its promise: a method that returns Promise<{ value: string }> may be
 * scripted as a plain { value: 'x' }. Methods that don't return a promise become never.
 */
type Scripted<Method> = Method extends (...args: infer Args) => Promise<infer Answer>
  ? Answer | ((...args: Args) => Answer | Promise<Answer>)
  : never;

/** What each service answers: a value, or a function of what it is asked. All others fail. */
export type ShellScript = {
  [Name in keyof Services]?: {
    /**
     * addListener can't be scripted because nativeCallback serves it for all services.
     */
    [Method in Exclude<keyof Services[Name], 'addListener'>]?: Scripted<Services[Name][Method]>;
  };
};

export interface ScriptedShell {
  /** What the page has asked for, "Toast.show" with its options. */
  calls: [call: string, options: unknown][];
  /** Something happens on the phone. */
  emit: (service: keyof Services, event: string, detail?: unknown) => void;
  /**
   * May be assigned in the middle of a test; the next call is answered from the new script.
   */
  script: ShellScript;
}

/**
 * For tests: stands where the phone begins, so that the shell's own packages run above it. A second
 * call in one page changes the script. It uses nothing from outside, so that a browser can be given it.
 */
export function scriptShell(script: ShellScript, platform: 'ios' | 'android' | 'web' = 'android') {
  type Listener = { key: string; callback: (detail: unknown) => void };
  interface Page {
    androidBridge?: object;
    webkit?: object;
    Capacitor?: Record<string, unknown> & { scripted?: ScriptedShell };
  }
  const page = globalThis as Page;
  // Capacitor's core tells the platform by androidBridge and by webkit's bridge handler, so what
  // an earlier call left has to go.
  delete page.androidBridge;
  if (platform === 'android') page.androidBridge = {};
  // Has to be configurable, or a second call that defines another value would throw.
  Object.defineProperty(page, 'webkit', {
    configurable: true,
    value: platform === 'ios' ? { messageHandlers: { bridge: {} } } : undefined,
  });

  const shell = (page.Capacitor ??= {});
  // The first object is handed out again, because packages already loaded may hold listeners on
  // it. The calls are emptied in place, so a test that kept the array sees the new ones.
  if (shell.scripted) {
    shell.scripted.script = script;
    shell.scripted.calls.length = 0;
    return shell.scripted;
  }

  const listeners = new Map<string, Listener>();
  const scripted: ScriptedShell = {
    script,
    calls: [],
    // Runs the callbacks in the order they were added. An event that nobody listens to does
    // nothing.
    emit(service, event, detail) {
      for (const { key, callback } of listeners.values())
        if (key === `${service}.${event}`) callback(detail);
    },
  };
  // A service missing from the script counts as one without methods.
  const answersOf = (service: string) =>
    (scripted.script as Record<string, Record<string, unknown> | undefined>)[service] ?? {};

  // The Services type doesn't exist at run time, so the names are spelled out here, within the
  // function that may be sent to a browser.
  const names =
    'ActionSheet App AppLauncher Camera CapacitorSQLite Clipboard DatePicker Device Dialog ' +
    'FileTransfer FileViewer Filesystem Haptics InAppBrowser KeepAwake Keyboard LocalNotifications Media ' +
    'Network Preferences ScreenOrientation Share StatusBar Toast VideoRecorder';
  Object.assign(shell, {
    scripted,
    // Looks at the globals when asked, so it follows a later call with another platform.
    getPlatform: () =>
      page.androidBridge ? 'android' : (page.webkit as object | undefined) ? 'ios' : 'web',
    convertFileSrc: (path: string) => path,
    PluginHeaders: names.split(' ').map((name) => ({
      name,
      // A getter, so the list fits the script in force whenever it is read. The core sends
      // "promise" methods to nativePromise and "callback" ones to nativeCallback; a method that
      // isn't listed is refused as not implemented.
      get methods() {
        return [
          { name: 'addListener', rtype: 'callback' },
          ...['removeListener', ...Object.keys(answersOf(name))].map((method) => {
            return { name: method, rtype: 'promise' };
          }),
        ];
      },
    })),
    async nativePromise(service: string, method: string, options: { callbackId?: string }) {
      // The callbackId is the id that nativeCallback returned. Removals don't appear among the
      // calls.
      if (method === 'removeListener') return void listeners.delete(options.callbackId!);
      scripted.calls.push([`${service}.${method}`, options]);
      const answer = answersOf(service)[method];
      // As the method is async, a scripted function that throws gives a rejected promise, which is
      // how a test plays a failing service.
      return typeof answer === 'function' ? answer(options) : answer;
    },
    nativeCallback(
      service: string,
      _method: string,
      { eventName }: { eventName: string },
      callback: Listener['callback'],
    ) {
      // The size alone could repeat: after two listeners are added and the first is removed, it is
      // 1 again, as it was for the second. The random part keeps their ids apart.
      const id = `${service}.${eventName}.${listeners.size}.${Math.random()}`;
      listeners.set(id, { key: `${service}.${eventName}`, callback });
      return id;
    },
  });
  return scripted;
}
