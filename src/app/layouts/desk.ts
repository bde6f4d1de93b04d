import { loadOnce } from '#base/loadOnce.ts';

/** What a wide window has around its pages, and a phone has not. */
export const loadDesk = loadOnce(async () => {
  const [toolbar, column] = await Promise.all([
    import('#app/layouts/WindowToolbar.svelte'),
    import('#conversations/frame/SidebarColumn.svelte'),
  ]);
  return { WindowToolbar: toolbar.default, SidebarColumn: column.default };
});
