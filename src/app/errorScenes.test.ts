/*
 * Checks a table of statuses against the scene, code, seed and buttons they lead to, with 302, the
 * string '404' and NaN all falling back to 500.
 */
import { expect, test } from 'vitest';
import { errorSceneForStatus } from '#app/errorScenes.ts';

test.each([
  [401, 'gate', '401', 'signin home'],
  [403, 'fog', '403', 'home'],
  [404.9, 'blank', '404', 'home'],
  [418, 'blank', '418', 'home'],
  [503, 'compass', '503', 'retry home'],
  [302, 'compass', '500', 'retry home'],
  ['404', 'compass', '500', 'retry home'],
  [NaN, 'compass', '500', 'retry home'],
])('status %s is the scene "%s"', (status, id, code, actions) => {
  const scene = errorSceneForStatus(status);
  expect(scene).toMatchObject({ id, code, seed: Number(code) });
  expect(scene.actions.map((action) => action.kind).join(' ')).toBe(actions);
  // Only the first button may be primary, however many there are.
  expect(scene.actions.map((action) => action.primary)).toEqual(
    [true, false].slice(0, scene.actions.length),
  );
});
