import { randomUUID } from 'node:crypto';
import { now, textOf } from '../base/http.ts';
import { maskedContact, nameOf, personByEmail } from '../people/accounts.ts';
import { isStaff, placesOf } from '../people/places.ts';
import type { Platform } from '../platform.ts';
import type { Classroom, ClassroomRole, Invitation, Membership, Person } from '../records.ts';
import { keepProfile } from './accounts.ts';
import { logClassroom } from './classroomLogs.ts';
import { changeMember, roleIn } from './classrooms.ts';
import { log } from './logs.ts';
import { type Place, takePlace } from './members.ts';
import { bindParent, type Family, hasEnded, nameParent } from './parents.ts';
import { maySchool } from './rights.ts';

type Offer = Pick<Invitation, 'user_id' | 'role'> & Partial<Invitation>;

/**
 * Whether somebody has to agree before they get a place. A school disposes of its own people alone: whose account
 * it has opened, and who has agreed to be there. Nobody becomes a pupil of their colleagues unasked, nor of a teacher
 * who has none of their classes, nor once they have left.
 */
export function mustAgree(
  platform: Platform,
  actor: Person,
  { school_id = null, class_id = null, user_id, role }: Offer,
) {
  const { classroomMembers, classrooms, memberships, schoolProfiles } = platform;
  if (actor.id === user_id) return false;
  const places = school_id ? memberships.all({ user_id, school_id }) : [];
  const isOwn = !!school_id && !!schoolProfiles.find({ user_id, school_id })?.is_issuer;
  const isRun = maySchool(platform, actor, 'school.member.manage', { school_id });
  if (!isStaff(role) && places.some((place) => isStaff(place.role))) return !isOwn || !isRun;
  const classes = places.flatMap((place) => place.class_id ?? []);
  const isNew = !classes.length && !places.some((place) => place.role === 'alumni');
  const taught = placesOf(platform, actor.id).filter((place) => isStaff(place.role));
  const isTaught = [class_id, ...taught.map((place) => place.class_id)].some(
    (id) => id && classes.includes(id),
  );
  const isTheirs = isOwn && (isStaff(role) || isNew || isTaught);
  const isHere = places.some((place) => !place.moved_on);
  if (isRun ? isOwn || isHere : isTheirs) return false;
  // Whoever has come into the classroom by its code means the class behind it, too.
  const rooms = class_id ? classrooms.all({ school_class_id: class_id }) : [];
  const joined = { user_id, role: 'student', status: 'active' } as const;
  return (
    isStaff(role) || !rooms.some(({ id }) => classroomMembers.find({ ...joined, classroom_id: id }))
  );
}

/** Gives somebody a place in a school or class, or asks them first. */
export function admit(
  platform: Platform,
  actor: Person,
  place: Place,
  {
    status = 'active',
    profile,
    parent_email,
  }: { status?: Membership['status'] } & Pick<Invitation, 'profile' | 'parent_email'> = {},
) {
  const { school_id, class_id, user_id, role } = place;
  const held = platform.memberships.find({ school_id, class_id, user_id });
  if (held?.role !== role && mustAgree(platform, actor, place)) {
    log(platform, actor, 'member.invite', { school_id, class_id, subject: { id: user_id } });
    invite(platform, actor, { school_id, class_id, user_id, role, profile, parent_email });
    return;
  }
  platform.store.together(() => {
    platform.invitations.deleteAll({ school_id, class_id, user_id });
    takePlace(platform, actor, place, status);
    if (profile) keepProfile(platform, { ...profile, user_id, school_id });
  });
}

/** The same for a classroom: who is there already goes on as something else, but no colleague becomes a pupil. */
export function mustAgreeIn(
  platform: Platform,
  actor: Person,
  { school_id, school_class_id: class_id }: Classroom,
  user_id: string,
  role: ClassroomRole,
  held: ClassroomRole | null,
) {
  const isDemoted = held !== 'student' && role === 'student';
  const stays = held !== null && !isDemoted;
  return !stays && mustAgree(platform, actor, { school_id, class_id, user_id, role });
}

/** Gives somebody a part in a classroom, or asks them first. Answers whether they have it now. */
export function seat(
  platform: Platform,
  actor: Person,
  room: Classroom,
  person: Person,
  role: ClassroomRole,
  held = roleIn(platform, person, room),
) {
  const classroom_id = room.id;
  const user_id = person.id;
  if (mustAgreeIn(platform, actor, room, user_id, role, held)) {
    invite(platform, actor, { classroom_id, user_id, role });
    return false;
  }
  platform.invitations.deleteAll({ classroom_id, user_id });
  changeMember(platform, room, user_id, { role, status: 'active' });
  return true;
}

/** Asks somebody whether they are the parent of a student. */
export function askParent(
  platform: Platform,
  actor: Person,
  { school_id, ...family }: Family & { school_id: string },
  relation?: unknown,
) {
  return platform.store.together(() => {
    const { binding, isAsked } = nameParent(platform, family, relation);
    if (isAsked) {
      log(platform, actor, 'parent.invite', { school_id, subject: { id: family.student.id } });
      const offer = { user_id: family.parent.id, role: 'parent', parent_binding_id: binding.id };
      invite(platform, actor, offer);
    }
    return binding;
  });
}

/** The same for the parent whom a list names, if there is one. */
export function askListedParent(
  platform: Platform,
  actor: Person,
  student: Person,
  school_id: string,
  email = '',
) {
  const parent = personByEmail(platform, email);
  if (parent && parent.id !== student.id && !hasEnded(platform, { student, parent }))
    askParent(platform, actor, { student, parent, school_id });
}

/** Asks somebody whether they want a place; who has no account yet is asked as soon as they have one. */
export function invite({ invitations, notices, store }: Platform, actor: Person, offer: Offer) {
  const { school_id = null, class_id = null, classroom_id = null, user_id, email = '' } = offer;
  const { parent_binding_id = null } = offer;
  const place = { school_id, class_id, classroom_id, user_id, email, parent_binding_id };
  return store.together(() => {
    const known = invitations.find(place);
    if (known) invitations.delete(known.id);
    const made = {
      id: randomUUID(),
      ...offer,
      ...place,
      from_user_id: actor.id,
      created_at: now(),
    };
    const invitation = invitations.put(made);
    if (user_id) tell({ notices }, invitation);
    return invitation;
  });
}

function tell({ notices }: Pick<Platform, 'notices'>, { id, user_id, created_at }: Invitation) {
  notices.put({
    id: randomUUID(),
    owner: user_id,
    source: 'learning',
    category: 'invitation',
    // Its words are those of the invitation, in the language of whoever reads them.
    title: '',
    text: '',
    link: '',
    read_at: null,
    invitation_id: id,
    created_at,
  });
}

/** What somebody is asked now. Invitations to their address find them here. */
export function invitationsOf(platform: Platform, { id: user_id, email }: Person) {
  const { invitations } = platform;
  for (const found of email ? invitations.all({ email }) : []) {
    platform.store.together(() =>
      tell(platform, invitations.put({ ...found, email: '', user_id })),
    );
  }
  return invitations.all({ user_id });
}

/** Who has been asked to come to a classroom, as its members are shown. */
export const waitingFor = ({ invitations, people }: Platform, { id: classroom_id }: Classroom) =>
  invitations.all({ classroom_id }).map(({ id, user_id, email, role }) => {
    const person = people.get(user_id);
    const contact = person ? maskedContact(person) : email;
    return { id, user_id, role, status: 'waiting', name: person?.name ?? '', email: contact };
  });

/** Earlier releases had people without an account among the members of a classroom, and didn't note who asked them. */
export function moveInvited({ classroomMembers, classrooms, invitations }: Platform) {
  for (const { id, ...member } of classroomMembers.all({ user_id: '' })) {
    const { classroom_id, role, created_at } = member;
    const email = textOf(Object.entries(member).find(([field]) => field === 'email')?.[1]);
    const from_user_id = classrooms.get(classroom_id)?.owner_id ?? '';
    const place = { school_id: null, class_id: null, classroom_id };
    if (email && role)
      invitations.put({ id, user_id: '', email, role, ...place, from_user_id, created_at });
    classroomMembers.delete(id);
  }
}

/** Takes the place that was offered. */
export function accept(platform: Platform, person: Person, invitation: Invitation) {
  const { classrooms, invitations, memberships, parentBindings, people, store } = platform;
  const { id, school_id, class_id, classroom_id, role, profile } = invitation;
  const user_id = person.id;
  store.together(() => {
    invitations.delete(id);
    const room = classrooms.get(classroom_id ?? '');
    if (room) {
      changeMember(platform, room, user_id, { role: role as ClassroomRole, status: 'active' });
      logClassroom(platform, person, room.id, 'member.join', person);
    }
    const binding = parentBindings.get(invitation.parent_binding_id ?? '');
    if (binding) bindParent(platform, binding);
    if (!school_id) return;
    takePlace(platform, person, { school_id, class_id, user_id, role });
    if (profile) keepProfile(platform, { ...profile, user_id, school_id });
    // Who is in a class is in its school.
    const general = memberships.find({ school_id, class_id: null, user_id });
    invitations.deleteAll({ school_id, class_id: null, user_id, role: general?.role });
    const inviter = people.get(invitation.from_user_id);
    if (inviter) askListedParent(platform, inviter, person, school_id, invitation.parent_email);
  });
}

/** What they have stays as it is. */
export function decline(platform: Platform, person: Person, invitation: Invitation) {
  const { id, school_id, class_id, classroom_id, parent_binding_id } = invitation;
  platform.store.together(() => {
    platform.invitations.delete(id);
    if (parent_binding_id) platform.parentBindings.change(parent_binding_id, { status: 'revoked' });
    if (classroom_id) logClassroom(platform, person, classroom_id, 'member.decline', person);
    if (school_id)
      log(platform, person, 'member.decline', { school_id, class_id, subject: person });
  });
}

/** Whoever comes by the code of a classroom agrees to it, and to the class behind it. */
export function acceptByCode(platform: Platform, person: Person, room: Classroom) {
  for (const invitation of invitationsOf(platform, person)) {
    const { classroom_id, class_id } = invitation;
    if (classroom_id === room.id || (class_id && class_id === room.school_class_id))
      accept(platform, person, invitation);
  }
}

/** What an invitation says to the person whom it asks. */
export function wordsOf(platform: Platform, invitation: Invitation, isChinese: boolean) {
  const { classrooms, schoolClasses, schools } = platform;
  const { school_id, class_id, classroom_id, role, from_user_id } = invitation;
  const school = schools.get(school_id ?? '')?.name ?? '';
  const name = [school, schoolClasses.get(class_id ?? '')?.name].filter(Boolean).join(' ');
  const place = classrooms.get(classroom_id ?? '')?.name ?? name;
  const inviter = nameOf(platform, from_user_id, isChinese);
  const binding = platform.parentBindings.get(invitation.parent_binding_id ?? '');
  if (binding) {
    const child = nameOf(platform, binding.student_user_id, isChinese);
    return isChinese
      ? {
          title: `${inviter}邀请你关联孩子：${child}`,
          text: '同意以后，你能查看孩子的学习情况。如果不是你的孩子，就不要同意。',
        }
      : {
          title: `${inviter} invites you to follow your child ${child}`,
          text: 'If you agree, you see how your child is learning. Decline if this is not your child.',
        };
  }
  if (isChinese) {
    return {
      title: `${inviter}邀请你加入“${place}”`,
      text: isStaff(role)
        ? '同意以后，你就能和这里的老师一起工作。'
        : `同意以后，这里的老师能看到你的学习情况和错题${school && '，学校也可以管理你的 AI 对话'}。`,
    };
  }
  return {
    title: `${inviter} invites you to join "${place}"`,
    text: isStaff(role)
      ? 'If you agree, you work together with the teachers there.'
      : `If you agree, the teachers there see your learning and your mistakes${school && ', and the school can manage your AI chats'}.`,
  };
}
