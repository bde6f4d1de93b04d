/** The mobile shell's own script puts this object on the window before the page loads. */
export interface ShellBridge {
  getPlatform?: () => string;
  /** The address under which the page can load a file of the phone. */
  convertFileSrc?: (path: string) => string;
}

const shellBridge = () => (globalThis as { Capacitor?: ShellBridge }).Capacitor;

/** The shell's platform, "ios" or "android" as a rule; "web" in a browser. */
export function getNativePlatform(): string {
  return (typeof window !== 'undefined' && shellBridge()?.getPlatform?.()) || 'web';
}

export const isNativeShell = (): boolean => getNativePlatform() !== 'web';

export function isMobileNativeShell(): boolean {
  return ['ios', 'android'].includes(getNativePlatform());
}

export const loadableFile = (path: string): string => shellBridge()?.convertFileSrc?.(path) ?? path;
