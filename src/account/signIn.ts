import { get } from 'svelte/store';
import { goto } from '$app/navigation';
import { updateUserTimezone } from '#api/identity.ts';
import { getBootstrapConfig, type SessionUser } from '#api/session.ts';
import { persistSessionToken } from '#api/sessionToken.ts';
import { toInAppPath } from '#app/inAppPath.ts';
import { takeTab } from '#app/personalStore.ts';
import { announceSession } from '#app/realtime.ts';
import { config, showSettings, user } from '#app/stores.ts';
import { localStore } from '#base/browserStorage.ts';
import { localTimeZone } from '#base/dateText.ts';
import { toast } from '#components/common/toast.ts';
import { i18n } from '#locales/i18n.ts';

/** Takes over the session that the service has opened: on this device, and for the whole client. */
export async function completeSignIn(person: SessionUser) {
  const { token = '' } = person;
  toast.success(get(i18n).t("You're now logged in."));
  if (token) {
    await persistSessionToken(token);
    announceSession();
  }
  takeTab(person.id);
  user.set(person);
  // A signed-in person may be allowed more than a visitor.
  const current = await getBootstrapConfig(token).catch(() => null);
  if (current) config.set(current);
  if (token) void updateUserTimezone(token, localTimeZone());
  if (person.new_user && person.identity_kind === 'phone') inviteToAccount();
}

function inviteToAccount() {
  const { t } = get(i18n);
  toast.info(t('Your phone account is ready. Add email and name in Account settings.'), {
    action: {
      label: t('Open Account'),
      onClick() {
        localStore.write('tarnis.settings.requested_tab', 'account');
        showSettings.set(true);
      },
    },
  });
}

/** Where a person goes from the sign-in page: to the page asked for, else home. */
export function resolveSignInTarget(
  { role }: Pick<SessionUser, 'role'>,
  redirect: string | null,
): string {
  const asked = toInAppPath(redirect);
  if (asked && !asked.startsWith('/access')) return asked;
  return role === 'admin' ? '/control' : '/';
}

/** The sign-in page leaves no trace in the history: going back from inside must not lead to it. */
export async function leaveFor(target: string) {
  // The router refuses an address that no page has; loaded afresh, it says so itself.
  await goto(target, { replace: true }).catch(() => location.replace(target));
}
