import { Hono } from 'hono';
import { captchaImage, captchaText } from '../base/captcha.ts';
import type { Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';

export function phoneAuth({ codes }: Platform) {
  return new Hono<Visit>().get('/captcha', (c) => {
    const text = captchaText();
    return c.json({ token: codes.challenge(text), image: captchaImage(text) });
  });
}
