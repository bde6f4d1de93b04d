import { isBuilt } from '#app/coming.ts';
import { textKey } from '#base/textKey.ts';

interface ControlLink {
  href: string;
  label: string;
  /** What has to be built before the link shows. */
  needs: string;
}

/** The way through the administrators' pages. A link shows by itself once its page is there. */
const GROUPS: { title: string; links: ControlLink[] }[] = [
  {
    title: textKey('Admin Group - Users'),
    links: [
      { href: '/control', label: textKey('Admin Nav - Overview'), needs: 'adminOverview' },
      {
        href: '/control/users',
        label: textKey('Admin Nav - Users'),
        needs: '/control/users/[tab]',
      },
      {
        href: '/control/analytics',
        label: textKey('Admin Nav - Usage Analytics'),
        needs: '/control/analytics/[tab]',
      },
    ],
  },
  {
    title: textKey('Admin Group - Teaching'),
    links: [
      {
        href: '/control/tarnis',
        label: textKey('Admin Nav - Teaching Permissions'),
        needs: '/control/tarnis',
      },
    ],
  },
  {
    title: textKey('Admin Group - System'),
    links: [
      {
        href: '/control/settings',
        label: textKey('Admin Nav - System Settings'),
        needs: '/control/settings/[tab]',
      },
    ],
  },
];

export const controlGroups = () =>
  GROUPS.map(({ title, links }) => ({ title, links: links.filter(({ needs }) => isBuilt(needs)) }));

/** The link that stands for the path: the overview only for itself, all others for what lies below, too. */
export function currentLink<Link extends Pick<ControlLink, 'href'>>(links: Link[], path: string) {
  const bare = path.replace(/\/+$/, '');
  return links.find(({ href }) =>
    href === '/control' ? bare === href : `${bare}/`.startsWith(`${href}/`),
  );
}
