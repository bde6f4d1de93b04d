import { Hono } from 'hono';
import { active, type Visit } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Classroom, Person } from '../records.ts';
import { classroomsOf, mayManage } from '../school/classrooms.ts';

/** A classroom as its people see it: the code that lets others in is for those who manage it. */
export const describedClassroom = (
  platform: Platform,
  person: Person,
  { invite_code, ...room }: Classroom,
) => ({
  ...room,
  ...(mayManage(platform, person, { invite_code, ...room }) && { invite_code }),
});

/** Where teachers and students work together. */
export function classrooms(platform: Platform) {
  return new Hono<Visit>()
    .use(active)
    .get('/', (c) =>
      c.json(
        classroomsOf(platform, c.var.person).map((room) =>
          describedClassroom(platform, c.var.person, room),
        ),
      ),
    );
}
