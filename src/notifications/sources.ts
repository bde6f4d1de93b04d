/*
 * Holds what is shown for each source of notifications and words the line about its latest notice.
 * `formatSourceLatest` has `describeNotificationTitle` turn the service's short form into a
 * sentence, strips the markdown from it and adds the time. The texts in the tables are keys, so
 * they go through the translator before anyone reads them.
 */
import type { Component } from 'svelte';
import type { NotificationSummary } from '#api/notificationSummary.ts';
import { textKey } from '#base/textKey.ts';
import { formatMoment } from '#components/common/dates.ts';
import type { IconProps } from '#components/common/icons/Drawing.svelte';
import BookOpenIcon from '#components/common/icons/BookOpenIcon.svelte';
import ChatBubblesIcon from '#components/common/icons/ChatBubblesIcon.svelte';
import HeartOutlineIcon from '#components/common/icons/HeartOutlineIcon.svelte';
import type { Tone } from '#components/common/tones.ts';
import { markdownToPlainText } from '#content/plainText.ts';
import type { Translator } from '#locales/translator.ts';

type Translate = Translator['t'];

interface SourceMeta {
  label: string;
  description: string;
  /** The tab that shows its notices. */
  tab: string;
  tone: Tone;
  icon: Component<IconProps>;
}

/**
 * By the key that the summary gives them. A source that isn't here is not shown, and one with a tab of its
 * own gets it in `NotificationCenterPage.svelte`.
 */
export const NOTIFICATION_SOURCE_META: Record<string, SourceMeta | undefined> = {
  learning: {
    label: textKey('Learning notifications'),
    description: textKey('Classroom, homework and system notices'),
    tab: 'teaching',
    tone: 'sky',
    icon: BookOpenIcon,
  },
  engagement: {
    label: textKey('Engagement notifications'),
    description: textKey('Review reminders and streaks'),
    tab: 'engagement',
    tone: 'lime',
    icon: ChatBubblesIcon,
  },
  community: {
    label: textKey('Community notifications'),
    description: textKey('Moments likes and comments'),
    tab: 'community',
    tone: 'rose',
    icon: HeartOutlineIcon,
  },
};

/**
 * The keys are the lower-case deeds that the pattern in `describeNotificationTitle` lets through.
 * The look-up there has no fallback, so a deed added to the pattern needs an entry here, or its
 * titles throw.
 */
const DEEDS: Record<string, { by: string; byNobody: string }> = {
  like: {
    by: textKey('{{name}} liked your moment'),
    byNobody: textKey('Someone liked your moment'),
  },
  comment: {
    by: textKey('{{name}} commented on your moment'),
    byNobody: textKey('Someone commented on your moment'),
  },
  reply: {
    by: textKey('{{name}} replied to your comment'),
    byNobody: textKey('Someone replied to your comment'),
  },
  mention: {
    by: textKey('{{name}} posted a moment for you'),
    byNobody: textKey('Someone posted a moment for you'),
  },
};

/** The service titles a like "@like: name"; people read a sentence. */
export function describeNotificationTitle(title: string | undefined, t: Translate): string {
  const text = title?.trim() ?? '';
  const [, deed, name = ''] = /^@(like|comment|reply|mention)(?:[:：\s]+(.*))?$/is.exec(text) ?? [];
  if (!deed) return text;
  const { by, byNobody } = DEEDS[deed.toLowerCase()];
  return name.trim() ? t(by, { name: name.trim() }) : t(byNobody);
}

type Latest = NonNullable<NotificationSummary['sources']>[number]['latest'];

export function formatSourceLatest(latest: Latest, t: Translate, language: string): string {
  if (!latest) return t('No notifications yet');
  const { created_at: at } = latest;
  // Takes seconds as well as milliseconds: 1700000000 is below the limit and becomes
  // 1700000000000, while a value already that large stays as it is.
  const time = formatMoment(at > 1e11 ? at : at * 1000, language);
  const title = markdownToPlainText(describeNotificationTitle(latest.title, t));
  // An empty title is dropped, so that the line doesn't begin with a lone dot.
  return [title, time].filter(Boolean).join(' · ');
}
