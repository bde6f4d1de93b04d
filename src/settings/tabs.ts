/*
 * Keeps one table of settings panels and derives from it which tabs a person gets and which
 * element ids belong to them. The table's order is the tabs' order, and a panel's component is
 * imported only once its `load` is called.
 */
import type { Component } from 'svelte';
import type { SessionUser } from '#api/session.ts';
import { textKey } from '#base/textKey.ts';

interface SettingsTab {
  title: string;
  /** Everybody else doesn't see it. */
  forAdmins?: boolean;
  /** Its root element has the id `panelId` gives. */
  load: () => Promise<{ default: Component }>;
}

/** What there is to set, in the dialog and on the pages. */
export const SETTINGS_TABS = {
  general: {
    title: textKey('General'),
    forAdmins: true,
    load: () => import('#settings/GeneralSettings.svelte'),
  },
  interface: {
    title: textKey('Interface'),
    forAdmins: true,
    load: () => import('#settings/InterfaceSettings.svelte'),
  },
  audio: {
    title: textKey('Audio'),
    load: () => import('#settings/AudioSettings.svelte'),
  },
  data_controls: {
    title: textKey('Data Controls'),
    forAdmins: true,
    load: () => import('#settings/DataControlsSettings.svelte'),
  },
  account: {
    title: textKey('Account'),
    load: () => import('#account/AccountSettings.svelte'),
  },
  about: {
    title: textKey('About'),
    load: () => import('#settings/AboutSettings.svelte'),
  },
} satisfies Record<string, SettingsTab>;

export type SettingsTabId = keyof typeof SETTINGS_TABS;
const IDS = Object.keys(SETTINGS_TABS) as SettingsTabId[];

/**
 * Without a person the role is undefined, so only the tabs without `forAdmins` remain: audio,
 * account, about.
 */
export const settingsTabsFor = (person?: Pick<SessionUser, 'role'> | null): SettingsTabId[] =>
  IDS.filter((id) => {
    // The wider type is needed, since `satisfies` keeps each entry's own shape and `audio` has no
    // `forAdmins` to read.
    const tab: SettingsTab = SETTINGS_TABS[id];
    return person?.role === 'admin' || !tab.forAdmins;
  });

/**
 * A string pattern replaces the first underscore only: `data_controls` gives `tab-data-controls`.
 */
const inIds = (id: SettingsTabId) => id.replace('_', '-');
export const panelId = (id: SettingsTabId) => `tab-${inIds(id)}`;
export const tabButtonId = (id: SettingsTabId) => `tab-button-${inIds(id)}`;
