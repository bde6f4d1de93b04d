import { on } from 'svelte/events';
import { get } from 'svelte/store';
import { updated } from '$app/state';
import { toast } from '#components/common/toast.ts';
import { i18n } from '#locales/i18n.ts';

/**
 * A page that was opened before a release no longer gets the parts that it hasn't loaded yet, however often
 * it tries. It stays, with all that stands on it, until its person loads it anew.
 */
export const watchNewRelease = () =>
  on(window, 'vite:preloadError', async () => {
    if (!(await updated.check().catch(() => false))) return;
    toast.info('Tarnis has been updated. Refresh the page to go on.', {
      id: 'new release',
      duration: Infinity,
      action: { label: get(i18n).t('Refresh'), onClick: () => location.reload() },
    });
  });
