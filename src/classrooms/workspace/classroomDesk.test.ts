/*
 * Checks that two overlapping renewals of a desk leave the later reading on show.
 */
import { expect, test, vi } from 'vitest';
import { getClassroom } from '#api/learning/classrooms.ts';
import { ClassroomDesk } from '#classrooms/workspace/classroomDesk.svelte.ts';

vi.mock('#api/learning/classrooms.ts', { spy: true });

test('of two pieces of news that come close together, the later one shows', async () => {
  // Queues one answer for each call: one task for the first, two for the second.
  for (const ids of [['first'], ['second', 'first']])
    vi.mocked(getClassroom).mockResolvedValueOnce({ tasks: ids.map((id) => ({ id })) } as never);
  const desk = new ClassroomDesk('class');
  // Both start before either has its answer.
  await Promise.all([desk.renew(), desk.renew()]);
  expect(desk.tasks.map(({ id }) => id)).toEqual(['second', 'first']);
});
