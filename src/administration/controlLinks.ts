import { textKey } from '#base/textKey.ts';

interface ControlLink {
  href: string;
  label: string;
}

/** The way through the administrators' pages. */
export const CONTROL_GROUPS: { title: string; links: ControlLink[] }[] = [
  {
    title: textKey('Admin Group - Users'),
    links: [
      { href: '/control', label: textKey('Admin Nav - Overview') },
      {
        href: '/control/users',
        label: textKey('Admin Nav - Users'),
      },
      {
        href: '/control/analytics',
        label: textKey('Admin Nav - Usage Analytics'),
      },
    ],
  },
  {
    title: textKey('Admin Group - Teaching'),
    links: [
      {
        href: '/control/tarnis',
        label: textKey('Admin Nav - Teaching Permissions'),
      },
    ],
  },
  {
    title: textKey('Admin Group - System'),
    links: [
      {
        href: '/control/settings',
        label: textKey('Admin Nav - System Settings'),
      },
    ],
  },
];

/** The link that stands for the path: the overview only for itself, all others for what lies below, too. */
export function currentLink<Link extends Pick<ControlLink, 'href'>>(links: Link[], path: string) {
  const bare = path.replace(/\/+$/, '');
  return links.find(({ href }) =>
    href === '/control' ? bare === href : `${bare}/`.startsWith(`${href}/`),
  );
}
