import type { Context } from 'hono';
import { refuse, speaksChinese } from '../base/http.ts';
import type { Platform } from '../platform.ts';

/** What a code is for, as the mail says that brings it. */
const PURPOSES: Record<string, [chinese: string, english: string]> = {
  register: ['用来注册 Tarnis', 'It creates your Tarnis account'],
  reset: ['用来设置新密码', 'It sets a new password'],
  bind: ['用来绑定这个邮箱', 'It lets you sign in with this email'],
  current: [
    '用来确认是你本人在修改登录方式',
    "It confirms that it's you who is changing how you sign in",
  ],
};

/**
 * Sends a code to an e-mail address or phone number: by mail where the administrators have named a server,
 * else it is told where the service runs. Without a reader, nothing goes out, and neither the answer nor the
 * time that it takes tells so.
 */
export async function sendCode(
  c: Context,
  platform: Platform,
  target: string,
  purpose: string,
  isReader = true,
) {
  const { codes, mail, options } = platform;
  const { code, isNew, pause } = codes.issue(target, purpose, isReader);
  if (isNew && mail.isOn && target.includes('@')) {
    const send = () => mail.send(target, ...messageWith(c, code, purpose));
    const isHidden = purpose === 'reset';
    if (!(await (isHidden ? mail.isReady() : send()))) {
      codes.spend(target, purpose);
      refuse(
        c,
        502,
        '验证码邮件没有发出。请稍后重试，或联系管理员。',
        'The email with your code was not sent. Try again later, or contact your administrator.',
      );
    }
    if (isHidden && isReader) void send();
  } else if (code) {
    options.announce(`Code for ${target} (${purpose}): ${code}`);
  }
  return c.json({ sent: true, cooldown_seconds: pause });
}

function messageWith(c: Context, code: string, purpose: string): [subject: string, text: string] {
  const [chinese, english] = PURPOSES[purpose];
  return speaksChinese(c)
    ? [
        `Tarnis 验证码：${code}`,
        `你的验证码是 ${code}，${chinese}，10 分钟内有效。\n\n如果不是你在操作，不用理会这封邮件。`,
      ]
    : [
        `Your Tarnis code: ${code}`,
        `Your code is ${code}. ${english} and is valid for 10 minutes.\n\nIf this was not you, ignore this email.`,
      ];
}
