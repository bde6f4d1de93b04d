import { expect, test } from 'vitest';
import { startService } from './testService.ts';

const service = await startService();

test('code is put in order in its language, and left alone in others', async () => {
  const { read, send } = service.as(await service.signIn('student'));
  const format = async (language: string, code: string) =>
    (await read('POST', '/utilities/code/format', { code, language })).code;

  expect(await format('python', 'x = [1,2 ]')).toBe('x = [1, 2]\n');
  expect(await format('ts', 'let a:number=1')).toBe('let a: number = 1;\n');
  expect(await format('json', '{"a":1}')).toBe('{ "a": 1 }\n');
  expect(await format('ruby', 'a  = 1')).toBeUndefined();

  const broken = { code: 'def f(:', language: 'python' };
  expect((await send('POST', '/utilities/code/format', broken)).status).toBe(422);
  expect((await service.as('').send('POST', '/utilities/code/format', broken)).status).toBe(401);
});
