import type { AppConfig, SessionUser } from '#api/session.ts';

/**
 * What a route says of itself, in its `+page.ts`. In a `+layout.ts` it holds for every page below,
 * unless that page says otherwise.
 */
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

export const page = (info: PageInfo) => () => info;

export const admins = (user: SessionUser) => user.role === 'admin';
