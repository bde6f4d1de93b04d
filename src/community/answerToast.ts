import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import NotificationToast from '#community/NotificationToast.svelte';
import { loadToastLayer } from '#components/common/toast.ts';
import { i18n } from '#locales/i18n.ts';

/** Tells that a chat nobody looks at has an answer. A tap opens it. */
export async function showAnswerToast(chatId: string, title: string, content: string) {
  const { toast } = await loadToastLayer();
  toast.custom(NotificationToast, {
    duration: 15_000,
    unstyled: true,
    componentProps: {
      title,
      content,
      closeLabel: get(i18n).t('Close'),
      onClick: () => void goto(`/dialogue/${encodeURIComponent(chatId)}`),
    },
  });
}
