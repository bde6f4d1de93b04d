/*
 * Handles signing in and out, sign-up, password resets, one's own profile and personal key, and
 * the administrators' accounts and policy. Requests are checked step by step, and a failed check
 * ends the request before later steps change anything. Sign-in and sign-up both finish in welcome.
 * Order matters: Hono runs middleware for routes registered after it, so what stands below the
 * administrator check is for administrators, and what stands above names its own check where it
 * needs one.
 */
import { randomBytes } from 'node:crypto';
import { Hono } from 'hono';
import {
  active,
  administrator,
  bodyOf,
  refuse,
  requireShort,
  signedIn,
  textOf,
  type Visit,
} from '../base/http.ts';
import { fingerprint, hashPassword } from '../base/passwords.ts';
import { endSession } from '../base/sessions.ts';
import { takeSecret } from '../base/vault.ts';
import { accessOf } from '../people/access.ts';
import {
  accountOf,
  cleanEmail,
  enrol,
  knowsPassword,
  newPerson,
  personByEmail,
  requireCaptcha,
  requireCode,
  requireEmail,
  requireFreeLogin,
  requireOpenSignUp,
  requirePassword,
  sessionAnswer,
  welcome,
} from '../people/accounts.ts';
import { sendCode } from '../people/codeMessages.ts';
import { changePassword, resetPassword } from '../people/logins.ts';
import { keepPicture } from '../people/pictures.ts';
import type { Platform } from '../platform.ts';

/** Signing in and registering by e-mail, and one's own login. */
export function identity(platform: Platform) {
  const { people, settings, vault } = platform;

  return new Hono<Visit>()
    .get('/me', signedIn, (c) => {
      const { person, session, token } = c.var;
      // Someone may be signed in without a session, in which case the ticket has no expiry.
      const { expires_at } = session ?? {};
      const ticket = { session_ticket: token, scheme: 'Bearer', valid_until: expires_at };
      return c.json(sessionAnswer(platform, person, ticket));
    })

    .post('/session', async (c) => {
      const form = await bodyOf(c);
      // Comes before the account is looked up and the password compared, so a failed captcha costs
      // neither.
      requireCaptcha(c, platform, form);
      const email = cleanEmail(form.email);
      const person = personByEmail(platform, email);
      // Called even when no person was found, and both cases end in the same message, so the
      // answer does not tell whether the email or the password was wrong.
      const right = await knowsPassword(c, platform, email, person, form.password);
      if (person && right) return welcome(c, platform, person);
      return refuse(c, 400, '邮箱或密码不正确。', 'The email or password is incorrect.');
    })

    .delete('/session', (c) => {
      endSession(c, platform);
      return c.json({ signed_out: true });
    })

    .post('/enrollment', async (c) => {
      const form = await bodyOf(c);
      // While the policy asks for codes, this direct way is closed and people must go through
      // /verification/register. Without this test the code could simply be skipped.
      if (settings.read('policy').ENABLE_EMAIL_VERIFICATION_CODE) {
        refuse(
          c,
          403,
          '请输入邮箱验证码完成注册。',
          'Enter the code from your email to finish signing up.',
        );
      }
      const person = await enrol(c, platform, form, { email: requireEmail(c, form.email) });
      return welcome(c, platform, person, { created_account: true });
    })

    .post('/verification/send', async (c) => {
      const { email, purpose } = await bodyOf(c);
      const address = requireEmail(c, email);
      // Any purpose other than reset is treated as registration. Here the caller is told if the
      // address is taken or sign-up is closed, before a code is sent.
      if (purpose !== 'reset') {
        requireOpenSignUp(c, platform);
        requireFreeLogin(c, platform, { email: address });
        return sendCode(c, platform, address, 'register');
      }
      // Whoever asks learns nothing about who has an account here.
      return sendCode(c, platform, address, 'reset', !!personByEmail(platform, address));
    })

    .post('/verification/register', async (c) => {
      const form = await bodyOf(c);
      const email = requireEmail(c, form.email);
      // The form and the sign-up policy are checked ahead of the code, so a password that is
      // refused never gets as far as requireCode.
      requirePassword(c, form.password);
      requireOpenSignUp(c, platform);
      requireCode(c, platform, email, 'register', form.code);
      const person = await enrol(c, platform, form, { email });
      return welcome(c, platform, person, { created_account: true });
    })

    .post('/verification/reset-password', async (c) => {
      const { email, code, new_password } = await bodyOf(c);
      const address = requireEmail(c, email);
      requirePassword(c, new_password);
      // The code is tied to both the address and the purpose: one sent for registering is asked
      // for under a different name and does not serve here.
      requireCode(c, platform, address, 'reset', code);
      return c.json(
        await resetPassword(c, platform, personByEmail(platform, address), new_password),
      );
    })

    .post('/password', signedIn, async (c) => {
      // The new password is taken out of the form, and the remaining fields go along separately
      // for changePassword to work with.
      const { new_password, ...form } = await bodyOf(c);
      return c.json(await changePassword(c, platform, form, new_password));
    })

    .post('/profile', signedIn, async (c) => {
      const { name, profile_image_url, bio, gender, date_of_birth } = await bodyOf(c);
      const { id, bio: knownBio, name: knownName } = c.var.person;
      // A name that is empty after trimming is left out below, so the stored name stays.
      const newName = requireShort(c, 'name', name, knownName).trim();
      // Only fields that were sent are changed. An empty date of birth is stored as null, which is
      // how a person clears it.
      const person = people.change(id, {
        ...(newName && { name: newName }),
        ...(bio !== undefined && { bio: requireShort(c, 'title', bio, knownBio) }),
        ...(gender !== undefined && { gender: requireShort(c, 'name', gender) }),
        ...(date_of_birth !== undefined && {
          birth_date: requireShort(c, 'name', date_of_birth) || null,
        }),
        // Stored at once, so it comes when nothing can be refused any more.
        ...(typeof profile_image_url === 'string' && {
          avatar: keepPicture(platform, id, profile_image_url),
        }),
      });
      return c.json(accountOf(person));
    })

    .post('/timezone', signedIn, async (c) => {
      const { timezone } = await bodyOf(c);
      people.change(c.var.person.id, { timezone: requireShort(c, 'name', timezone) });
      return c.json(true);
    })

    .get('/personal-token', active, (c) => {
      // The key is kept sealed and opened just for its owner. An empty result is answered as no
      // key created yet.
      const key = vault.open(c.var.person.api_key);
      return key
        ? c.json({ api_key: key })
        : refuse(c, 404, '还没有创建 API 密钥。', 'No API key has been created yet.');
    })
    .post('/personal-token', active, (c) => {
      const { capabilities } = accessOf(platform, c.var.person);
      // Two conditions must hold together: the policy allows keys at all, and this person's own
      // access includes them.
      if (!settings.read('policy').ENABLE_API_KEYS || !capabilities.personal_api_tokens) {
        refuse(c, 403, '管理员没有开放 API 密钥。', 'API keys are turned off.');
      }
      // 24 random bytes become 32 base64url characters, so a key is 35 characters long with its
      // prefix.
      const api_key = `tk-${randomBytes(24).toString('base64url')}`;
      // The fingerprint and the sealed key are written together and must stay a pair. A new key
      // overwrites both, so an account has one key at a time.
      people.change(c.var.person.id, {
        api_key_id: fingerprint(api_key),
        api_key: vault.seal(api_key),
      });
      return c.json({ api_key });
    })

    .get('/admin/summary', signedIn, (c) => {
      const { SHOW_ADMIN_DETAILS, ADMIN_EMAIL } = settings.read('policy');
      const first = people.find({ role: 'admin', login_enabled: true });
      // The account behind the configured address is preferred, and the first administrator who
      // can log in stands in for it. If the address belongs to no account, the answer joins that
      // administrator's name with the configured address.
      const contact = personByEmail(platform, ADMIN_EMAIL) ?? first;
      if (!SHOW_ADMIN_DETAILS)
        refuse(
          c,
          403,
          '管理员没有公开联系方式，请问学校。',
          "The administrators' contact is not shown here. Ask your school.",
        );
      return c.json({ name: contact?.name, email: ADMIN_EMAIL || first?.email });
    })

    .use(administrator)
    .post('/accounts', async (c) => {
      const form = await bodyOf(c);
      const email = requireEmail(c, form.email);
      requirePassword(c, form.password);
      // Hashing takes time, so it is done before the check for a free login. Nothing is awaited
      // between that check and storing the person, which keeps two requests for one address from
      // both getting through.
      const password = await hashPassword(form.password);
      requireFreeLogin(c, platform, { email });
      // Unknown or missing roles become pending, so a typing error cannot grant access.
      const role = form.role === 'admin' || form.role === 'user' ? form.role : 'pending';
      const person = newPerson({ email, password, role, name: requireShort(c, 'name', form.name) });
      // The picture is kept under the person's id, which exists only after newPerson.
      person.avatar = keepPicture(platform, person.id, textOf(form.profile_image_url));
      return c.json({ account: accountOf(people.put(person)) });
    })

    .get('/admin/policy', (c) => c.json(settings.read('policy')))
    .post('/admin/policy', async (c) => c.json(settings.save(c, 'policy', await bodyOf(c))))

    .get('/admin/policy/smtp', (c) => c.json(mailSettings(platform)))
    .post('/admin/policy/smtp', async (c) => {
      const { enable_smtp, password, sent_from, host, port, username } = await bodyOf(c);
      // The page is shown a veiled password, so takeSecret gets the stored one as well as what was
      // sent.
      const stored = settings.read('smtp').password;
      // Values of another type are passed on unchanged, which leaves judging them to
      // settings.save.
      settings.save(c, 'smtp', {
        ENABLE_SMTP: enable_smtp,
        host,
        port,
        username,
        password: typeof password === 'string' ? takeSecret(c, vault, password, stored) : password,
        sent_from: typeof sent_from === 'string' ? cleanEmail(sent_from) : sent_from,
      });
      return c.json(mailSettings(platform));
    });
}

/**
 * Used for reading and for the answer after saving, so the password leaves in veiled form both
 * times.
 */
function mailSettings({ settings, vault }: Platform) {
  const mail = settings.read('smtp');
  return { ...mail, password: vault.veil(mail.password) };
}
