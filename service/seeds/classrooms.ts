import type { Platform } from '../platform.ts';
import type { Classroom, ClassroomMember } from '../records.ts';
import { world } from './world.ts';

interface ClassroomsWorld {
  classrooms: {
    classroom: Classroom & { meta?: { school_id?: string; school_class_id?: string } };
    members: Omit<ClassroomMember, 'classroom_id'>[];
    groups?: { name: string; user_ids: string[] }[];
  }[];
}

/** The classrooms of the demo school, with those who were added to them. */
export function seedClassrooms({ classrooms, classroomMembers }: Platform) {
  for (const { classroom, members, groups = [] } of world<ClassroomsWorld>('classrooms')
    .classrooms) {
    const { meta = {}, ...room } = classroom;
    const { id: classroom_id, created_at } = room;
    classrooms.put({
      ...room,
      school_id: meta.school_id ?? null,
      school_class_id: meta.school_class_id ?? null,
      archived: false,
    });
    for (const member of members) classroomMembers.put({ ...member, classroom_id });
    for (const { name, user_ids } of groups) {
      for (const user_id of user_ids) {
        const known = classroomMembers.find({ classroom_id, user_id });
        classroomMembers.put({
          id: `${classroom_id}.${user_id}`,
          classroom_id,
          user_id,
          role: null,
          status: 'active',
          created_at,
          ...known,
          group: name,
        });
      }
    }
  }
}
