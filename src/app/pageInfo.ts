import type { AppConfig, SessionUser } from '#api/session.ts';

/** What a route says of itself. */
export interface PageInfo {
  /** The page's name in the window, the toolbar and its own header. A key of the catalogs. */
  title?: string;
  /** Everybody else is sent to the home page. */
  mayOpen?: (user: SessionUser, config?: AppConfig) => boolean;
  /** Where its header offers no way back, because a navigation leads here. */
  noBack?: 'on phones' | 'anywhere';
  /** Looks like a phone's page on every screen. */
  phoneStyle?: boolean;
}

declare global {
  namespace App {
    interface PageData extends PageInfo {}
  }
}

/** For a `+page.ts`: `export const load = page('Users', { mayOpen: admins })`. */
export const page = (title: string, info: PageInfo = {}) => {
  return () => ({ title, ...info });
};

/** For a `+layout.ts`: holds for every page below that doesn't say otherwise. */
export const section = (info: PageInfo) => () => info;

export const admins = (user: SessionUser) => user.role === 'admin';
