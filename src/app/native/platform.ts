/**
 * The mobile shell puts this object on the window before the page loads; in a browser it is absent
 * or holds no platform. Its plugins are the phone's own services, each a record of asynchronous methods.
 */
export interface ShellBridge {
  platform?: string;
  plugins: Record<string, Record<string, (options?: object) => Promise<unknown>> | undefined>;
}

export function shellBridge(): ShellBridge | undefined {
  return (globalThis as { TarnisShell?: ShellBridge }).TarnisShell;
}

export function isNativeShell(): boolean {
  return typeof window !== 'undefined' && Boolean(shellBridge()?.platform);
}

/** The shell's platform, "ios" or "android" as a rule; "web" in a browser. */
export function getNativePlatform(): string {
  return (typeof window !== 'undefined' && shellBridge()?.platform) || 'web';
}

export function isMobileNativeShell(): boolean {
  return ['ios', 'android'].includes(getNativePlatform());
}
