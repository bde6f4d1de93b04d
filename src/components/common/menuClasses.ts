/** The look of every menu. Their rules stand in the shared stylesheet. */
export const MENU_SURFACE_CLASS = 'tn-menu-surface';
export const MENU_ITEM_CLASS = 'tn-menu-item';
export const MENU_DIVIDER_CLASS = 'tn-menu-divider';
