const APP_SCHEMES = ['tarnis', 'com.brevond.tarnis'];

const SERVICE_PATH = /^\/(api|oauth|tarnis\/(platform|system|inference|realtime|runtime))(\/|$)/i;

/** Whether a path belongs to the service's own interfaces, which are never opened as a page. */
export function isServicePath(path: unknown): boolean {
  return typeof path === 'string' && SERVICE_PATH.test(path);
}

/** The path with dot segments and doubled leading slashes resolved, as a browser would open it. */
function normalizedPath(path: string): string | null {
  const base = 'https://page.invalid';
  try {
    const url = new URL(path.replace(/^[/\\]+/, '/'), base);
    const resolved = url.pathname.replace(/^\/+/, '/') + url.search + url.hash;
    return url.origin === base ? resolved : null;
  } catch {
    return null;
  }
}

/** The in-app path that a link in one of the application's own schemes carries, else null. */
export function parseDeepLink(url: unknown): string | null {
  if (typeof url !== 'string') return null;
  const parts = /^([a-z][a-z\d+.-]*):(.+)$/is.exec(url.trim());
  if (!parts || !APP_SCHEMES.includes(parts[1].toLowerCase())) return null;
  const path = normalizedPath('/' + parts[2].replace(/^[/\\]+/, ''));
  return path === null || isServicePath(path.replace(/[?#].*$/s, '')) ? null : path;
}

export function pathOrRoot(value: unknown): string {
  return typeof value === 'string' && value ? value : '/';
}
