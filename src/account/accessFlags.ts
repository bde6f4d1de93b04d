import type { AppConfig } from '#api/session.ts';

export interface AccessFlags {
  /** Someone else signs the visitor in, or nobody has to: there is no form. */
  formless: boolean;
  phone: boolean;
  signUp: boolean;
  emailCode: boolean;
}

/** How the service lets people in. Until it has said so, by e-mail and password. */
export function accessFlags(config?: AppConfig): AccessFlags {
  const flag = (name: string, feature: string) =>
    config?.authentication?.[name] ?? config?.features?.[feature];
  return {
    formless:
      Boolean(flag('trusted_signin', 'auth_trusted_header')) ||
      flag('session_required', 'auth') === false,
    phone: Boolean(flag('phone_signin', 'enable_sms_auth')),
    signUp: Boolean(flag('account_creation', 'enable_signup') ?? true),
    emailCode: Boolean(flag('email_code', 'enable_email_verification_code')),
  };
}
