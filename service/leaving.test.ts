/*
 * Checks what remains in the store after an account is deleted, and what must survive it. The
 * tests share one running service: most steps are requests to it, while its platform object sets
 * up rows and looks at results directly. Several tests turn the kept rows into one text and search
 * it for names, ids or phrases of whoever left. People, classrooms and other records carry over
 * from test to test, so the order counts: the last test removes the teacher whom an earlier one
 * signs in as.
 */
import { expect, test, vi } from 'vitest';
import type { Json } from './base/http.ts';
import { reportOf } from './learning/report.ts';
import { removePerson } from './leaving.ts';
import { API, agree, CHAT, startService } from './testService.ts';

const service = await startService();
const { platform } = service;

/** All that is kept, as text. The pieces of words by which texts are found change in quiet moments. */
function everything() {
  // Each entry is the tail of a SELECT. A trace in a table or column that is not named here would
  // go unnoticed.
  const kept = ['collection, id, data FROM records', '* FROM contents', 'id, within FROM texts'];
  // Bytes are decoded before they are written out. JSON would otherwise show them as numbers by
  // index, and a search for words would miss what stands in an uploaded file.
  return JSON.stringify(
    kept.map((rows) => platform.store.database.prepare(`SELECT ${rows}`).all()),
    (_, value) => (value instanceof Uint8Array ? Buffer.from(value).toString() : value),
  );
}

test('a deleted account leaves nothing behind, and one that could not be deleted has lost nothing', async () => {
  const session = await service
    .as('')
    .read<{ session_ticket: string; account: { id: string } }>('POST', '/tarnis/control/newcomer');
  const { id } = session.account;
  const me = service.as(session.session_ticket);
  const { id: chat } = await me.read<Json>('POST', '/conversations/new', {
    chat: { title: '只有我知道' },
  });
  await me.read('POST', `/conversations/${String(chat)}/share`);
  const file = new FormData();
  // The file holds the same words as the title of the chat, so one search at the end covers both.
  file.append('file', new File(['只有我知道'], 'notes.txt', { type: 'text/plain' }));
  await me.read('POST', '/resources/', file);
  platform.memberships.put({
    id: 'm1',
    school_id: 's1',
    class_id: null,
    user_id: id,
    role: 'staff',
    status: 'active',
  });
  await me.read('POST', '/identity/personal-token');

  const leave = () => me.send('POST', '/people/me/deletion', { confirmation: 'DELETE' });
  const before = everything();
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  // Just the first call throws, so the later requests reach the real deletion. Whatever was
  // removed before this point has to be back for the two snapshots to match.
  vi.spyOn(platform.people, 'delete').mockImplementationOnce(() => {
    throw new Error('The disk is full');
  });
  expect((await leave()).status).toBe(500);
  // Comparing the whole text also shows that the failed request has added nothing to these tables.
  expect(everything()).toBe(before);
  // The old ticket still opens the chat, so the session has survived the failure as well.
  expect(await me.read('GET', `/conversations/${String(chat)}`)).toMatchObject({ id: chat });

  // The answer may get lost, and its person asks again.
  for (const time of ['first', 'again']) {
    // The second round sends the ticket of an account that is already gone, and has to get the
    // same answer as the first.
    const answer = await leave();
    expect([time, await answer.json()]).toEqual([time, { success: true, identity_revoked: true }]);
    // The device forgets who was there, too.
    const cookies = answer.headers.getSetCookie().map((cookie) => cookie.split(';')[0]);
    // Only the part before the first semicolon is compared, which is the name and value of a
    // cookie. An empty value takes the old one away. The round stands on both sides so that a
    // failure shows which one it was.
    expect([time, ...cookies]).toEqual([time, 'tarnis_session=', 'tarnis_device=']);
  }
  expect((await me.send('GET', '/identity/me')).status).toBe(401);
  // The counterpart to the repeated request: a session that ended by signing out, with its account
  // still there, gets 401 and no report of success.
  const ended = service.as(await service.signIn('student'));
  await ended.read('DELETE', '/identity/session');
  expect((await ended.send('POST', '/people/me/deletion')).status).toBe(401);
  expect(everything()).not.toContain(id);
  expect(everything()).not.toContain('只有我知道');
});

test('who has worked in a class and leaves Tarnis is found nowhere by name, address or id', async () => {
  const [name, email, phone] = ['辛夷坞', 'xinyi@tarnis.local', '13900139002'];
  const teacher = service.as(await service.signIn('teacher'));
  const principal = service.as(await service.signIn('principal'));
  const ROOM = '/learning/classrooms/math-club';
  const CLASS = '/learning/classrooms/yunshan-8-3';
  // On a list before there is an account.
  const { job } = await teacher.read<{ job: Json }>('POST', `${CLASS}/students/import/preview`, {
    csv_text: `姓名,邮箱,手机号\n${name},${email},\n${name},,${phone}`,
  });
  // The two rows of the list share a name, but one has just the email and the other just the phone
  // number. Either one must be cleared without help from the other.
  await teacher.read('POST', `${CLASS}/students/import/commit`, { job_id: job.id });

  const { account, session_ticket } = await service
    .as('')
    .read<{ session_ticket: string; account: { id: string } }>('POST', '/tarnis/control/newcomer');
  const { id } = account;
  const me = service.as(session_ticket);
  // The account gets its name, email and phone after the list was imported, so the list was
  // written without knowing the account.
  platform.people.change(id, { name, email, phone });
  const policy = platform.settings.read('policy');
  // The address now also stands in a setting, which is no record of the person's own. The other
  // values of the policy are spread in so that they stay as they are.
  platform.settings.write('policy', { ...policy, ADMIN_EMAIL: email });
  agree(platform, id);

  await me.read('POST', '/learning/classrooms/join', { invite_code: 'ZP2H9D' });
  const task = await teacher.read<Json>('POST', `${ROOM}/tasks`, { title: '带一把尺子' });
  await me.read('POST', `${ROOM}/tasks/${String(task.id)}/complete`, { note: `${name}带了` });
  const homework = await teacher.read<Json>('POST', `${ROOM}/assignments`, { title: '画图' });
  const sent = { content: `${name}画的` };
  const work = await me.read<Json>(
    'POST',
    `/learning/assignments/${String(homework.id)}/submit`,
    sent,
  );
  // Here the name stands in a text about the person, written into the store as the comment on
  // their work.
  platform.assignmentSubmissions.change(String(work.id), { status: 'graded', comment: name });
  const EXAM = '/learning/exams/exam-buoyancy';
  const attempt = await me.read<Json>('POST', `${EXAM}/attempts`);
  const answers = { 'buoyancy-q12': name };
  await me.read('POST', `${EXAM}/attempts/${String(attempt.id)}/submit`, { answers });
  // They have marked the paper of somebody else, too.
  const paper = platform.examAttempts.get(String(attempt.id))!;
  const [mark] = paper.marks;
  // The answer is emptied because it holds the name. What ties this mark to the person is the id
  // of the reviewer, in a paper that belongs to another student.
  const marked = { ...mark, answer: '', review_status: 'reviewed' as const, reviewed_by: id };
  const theirs = { id: 'other', user_id: 'student', answers: {}, marks: [marked] };
  platform.examAttempts.put({ ...paper, ...theirs });
  // This has to follow the submission, since an earlier snapshot could hold nothing of the
  // attempt.
  await teacher.read('POST', `${EXAM}/class-report/snapshots`, { title: '第一次' });

  await me.read('POST', '/learning/moments', { content: name, visibility: 'public' });
  await me.read('POST', '/learning/moments/bean-1/like');
  await me.read('POST', '/learning/moments/bean-1/comments', { content: name });
  const place = { user_id: id, role: 'student' };
  const SCHOOL = '/learning/permissions/schools/yunshan/members';
  // The person is asked twice. The first invitation is declined; after the second there is a
  // membership, which the principal then ends. So a refused invitation, an agreed one and the log
  // of a removal are all there when the account goes.
  await principal.read<Json>('POST', SCHOOL, place);
  const [asked] = platform.invitations.all({ user_id: id });
  await me.read('POST', `/learning/invitations/${asked.id}/decline`);
  await principal.read<Json>('POST', SCHOOL, place);
  agree(platform, id);
  // A null class_id picks the membership of the school itself, not one of a class.
  const member = platform.memberships.find({ ...place, class_id: null })!;
  await principal.read('DELETE', `${SCHOOL}/${member.id}`);
  // This feedback sits in a mistake of somebody else, so the deletion has to change that record
  // and may not drop it.
  const note = { id: 'note', content: '再读一遍题', teacher_id: id, teacher_name: name };
  platform.mistakes.change('math-variance', { feedback: [note] });
  // Earlier releases wrote down the name.
  const entry = { classroom_id: 'math-club', actor_user_id: 'teacher', created_at: 1 };
  platform.classroomLogs.put({ ...entry, id: 'old', action: 'member.remove', subject: name });
  // In the entry before, the name is the whole subject, but here it is part of a sentence. Only
  // the name may be replaced, so that the rest, 来了, can still be read below.
  platform.classroomLogs.put({
    ...entry,
    id: 'older',
    action: 'member.add',
    summary: `${name}来了`,
  });
  await me.read('POST', `${ROOM}/leave`);

  await me.read('POST', '/people/me/deletion', { confirmation: 'DELETE' });
  const left = everything();
  // The filter keeps the traces that were found, so a failure names which of the four is left.
  expect([name, email, phone, id].filter((trace) => left.includes(trace))).toEqual([]);

  // The log of the room is read once for each language, because the words that replace the name
  // have to suit the reader.
  const logIn = async (language: string) => {
    const headers = { Authorization: `Bearer ${await service.signIn('teacher')}` };
    const { audit_logs } = await service
      .as({ ...headers, 'Accept-Language': language })
      .read<{ audit_logs: { summary: string }[] }>('GET', ROOM);
    return audit_logs.map(({ summary }) => summary);
  };
  expect(await logIn('zh-CN')).toEqual(
    expect.arrayContaining(['已删除用户加入课堂', '移除成员：已删除用户', '已删除用户来了']),
  );
  expect(await logIn('en')).toContain('Deleted user left');
  // The entry about the removal stays in the school's log, with other words for the name and an
  // empty id.
  expect(
    await principal.read('GET', '/learning/permissions/audit-logs?school_id=yunshan&limit=1'),
  ).toMatchObject({
    items: [{ action: '移除成员', resource_name: '已删除用户', resource_id: '' }],
  });
  const student = service.as(await service.signIn('student'));
  // The advice is kept word for word for the student, while its author loses both id and name.
  expect(JSON.stringify(await student.read('GET', '/corrections/7/items?limit=200'))).toContain(
    '"content":"再读一遍题","teacher_id":"","teacher_name":"已删除用户"',
  );
});

// Each row has a path and a JSON body cut in two. In the first, {"chat": is followed by
// {"title":"还没写完"}}, which makes a whole object. The second carries the same words in base64, so
// the search finds them where the picture is stored as decoded bytes.
test.each([
  ['/conversations/new', '{"chat":', '{"title":"还没写完"}}'],
  [
    '/identity/profile',
    '{"profile_image_url":"data:image/png;base64,',
    `${Buffer.from('还没写完').toString('base64')}"}`,
  ],
])(
  'what is still on its way to %s when somebody leaves goes after them',
  async (to, begun, rest) => {
    const { account, session_ticket } = await service
      .as('')
      .read<{ session_ticket: string; account: { id: string } }>(
        'POST',
        '/tarnis/control/newcomer',
      );
    const headers = { Authorization: `Bearer ${session_ticket}`, 'Idempotency-Key': 'late' };
    // The stream lets the test send half a body and keep the request open for as long as it likes.
    const body = new TransformStream<Uint8Array, Uint8Array>();
    const written = body.writable.getWriter();
    // The spy replaces nothing: sessions are still looked up as usual, and the calls are merely
    // counted.
    const isHere = vi.spyOn(platform.sessions, 'get');
    const path = service.address + API + to;
    // In Node, fetch takes a stream as a body only together with duplex set to half.
    const slow = { method: 'POST', headers, body: body.readable, duplex: 'half' } as RequestInit;
    const answer = fetch(path, slow);
    await written.write(Buffer.from(begun));
    await vi.waitFor(() => expect(isHere).toHaveBeenCalled());

    // The deletion falls between the two halves. When the rest arrives the account is gone, and
    // finishing the request must not bring anything of it back.
    await service
      .as(session_ticket)
      .read('POST', '/people/me/deletion', { confirmation: 'DELETE' });
    // Some have nobody left to change.
    vi.spyOn(console, 'error').mockImplementationOnce(() => {});
    await written.write(Buffer.from(rest));
    await written.close();
    // The status does not matter here. The answer is read to its end so that the store is looked
    // at after the request is over.
    await (await answer).text();
    const left = everything();
    expect([account.id, '还没写完'].filter((trace) => left.includes(trace))).toEqual([]);
  },
);

test('a classroom whose owner leaves goes to who can lead it, and else goes too', async () => {
  const owner = platform.people.put({ ...platform.people.get('parent')!, id: 'owner', email: '' });
  // The code is emptied so that the four copies do not share the invitation of the room they are
  // made from.
  const room = { ...platform.classrooms.get('math-club')!, owner_id: owner.id, invite_code: '' };
  for (const id of ['taught', 'of-school', 'learnt', 'alone'])
    platform.classrooms.put({ ...room, id });
  platform.classrooms.change('of-school', { school_id: 'yunshan' });
  const member = { status: 'active', created_at: 1 } as const;
  platform.classroomMembers.put({
    ...member,
    id: 'second',
    classroom_id: 'taught',
    user_id: 'liu',
    role: 'teacher',
  });
  platform.classroomMembers.put({
    ...member,
    id: 'pupil',
    classroom_id: 'learnt',
    user_id: 'student',
    role: 'student',
  });
  const admin = service.as(await service.signIn('admin'));
  await admin.read('DELETE', `/people/${owner.id}`);
  const ownerOf = (id: string) => platform.classrooms.get(id)?.owner_id;
  // A teacher among the members comes first, here liu. Without one, the room of the school goes to
  // its principal. A room with just a student in it goes to admin, and the one with neither school
  // nor members is gone, so its lookup gives undefined.
  expect(['taught', 'of-school', 'learnt', 'alone'].map(ownerOf)).toEqual([
    'liu',
    'principal',
    'admin',
    undefined,
  ]);
});

test('who has left a class gets none of its papers back when it is deleted', async () => {
  // The copy has an id of its own and liu as owner. The test adds no member to it, so parent, who
  // owns one of the papers below, has no part in the room.
  const room = platform.classrooms.put({
    ...platform.classrooms.get('yunshan-8-3')!,
    id: 'handed-on',
    school_class_id: null,
    owner_id: 'liu',
  });
  const exam = { ...platform.exams.get('exam-linear')!, classroom_id: room.id };
  platform.exams.put({ ...exam, id: 'by-former', owner: 'parent' });
  platform.exams.put({ ...exam, id: 'by-principal', owner: 'principal' });
  const liu = service.as(await service.signIn('liu'));
  await liu.read('DELETE', `/learning/classrooms/${room.id}`);
  const ownerOf = (id: string) => platform.exams.get(id)?.owner;
  // The paper of parent falls to liu, who owned and deleted the room, while the principal keeps
  // theirs without being a listed member.
  expect(['by-former', 'by-principal'].map(ownerOf)).toEqual(['liu', 'principal']);
});

test('an assistant for all keeps what its builder gave it when they leave, and lends nothing more', async () => {
  const { contents, knowledgeBases, models, people, resources } = platform;
  const builder = people.put({ ...people.get('parent')!, id: 'builder', email: 'b@tarnis.local' });
  const me = service.as(await service.signIn(builder.id));
  const upload = async (text: string, knowledge_id = '') => {
    const form = new FormData();
    form.set('file', new File([text], `${text}.txt`));
    form.set('metadata', JSON.stringify({ knowledge_id }));
    const file = await me.read<{ id: string }>('POST', '/resources/', form);
    // Reading the status stream to its end waits until the file has been processed. A question
    // asked sooner might not find its text.
    await (await me.send('GET', `/resources/${file.id}/process/status?stream=true`)).text();
    return { ...file, type: 'file' };
  };
  const newBase = async (text: string, access_control = {}) => {
    const { id } = await me.read<{ id: string }>('POST', '/library/create', { name: text });
    const file = await upload(text, id);
    await me.read('POST', `/library/${id}/file/add`, { file_id: file.id });
    knowledgeBases.change(id, { access_control });
    return { id, file };
  };
  const given = await newBase('彩虹出现在下雨之后');
  const shared = await newBase('露水出现在清晨', { write: { user_ids: ['liu'] } });
  const alone = await upload('霜花出现在冬天');
  // Only the file is taken from this base. The assistant names the file and not the base around
  // it.
  const { file: chosen } = await newBase('极光出现在北方');
  const own = await upload('流星出现在夜里');
  // Nobody's either, and never theirs to lend.
  const foreign = await newBase('海市蜃楼出现在海上');
  // With its owner emptied, this base no longer belongs to the builder, although the assistant
  // goes on naming it.
  knowledgeBases.change(foreign.id, { owner: '' });
  const build = (id: string, access_control: Json | null, knowledge: Json[]) =>
    models.put({
      id,
      name: id,
      owner: builder.id,
      base_model_id: 'Tarnis-Max-v1',
      is_active: true,
      meta: { knowledge },
      params: {},
      access_control,
      created_at: 1,
      updated_at: 1,
    });
  const old = { collection_names: [shared.id, foreign.id] };
  // Knowledge can be named in several ways: a collection by id, an older entry with a list of
  // collection names, a file with its record nested inside, and a file on its own. The deletion
  // has to understand each of them.
  const knowledge = [{ type: 'collection', id: given.id }, old, { ...alone, file: alone }, chosen];
  build('for-all', null, knowledge);
  build('for-all-too', null, [{ collection_name: given.id }]);
  build('for-me', {}, [own]);

  const student = service.as(await service.signIn('student'));
  const known = async (model = 'for-all') => {
    const messages = [{ role: 'user', content: '什么时候出现？' }];
    const answer = await student.send('POST', CHAT, { model, messages, stream: true });
    const text = await answer.text();
    // Each text holds one of these signs, and the result keeps their order. 虹露霜极 therefore means
    // that four texts were lent, without 流, which belongs to another assistant, and without 海,
    // whose base has no owner.
    return [...'虹露霜极流海'].filter((sign) => text.includes(sign)).join('');
  };
  expect(await known()).toBe('虹露霜极');
  const admin = service.as(await service.signIn('admin'));
  await admin.read('DELETE', `/people/${builder.id}`);
  expect(everything()).not.toContain(`"${builder.id}"`);
  // The answer is the same as before the deletion: nothing lent is lost, and the base without an
  // owner has not slipped in.
  expect([await known(), await known('for-all-too')]).toEqual(['虹露霜极', '虹']);
  // This file served only the assistant that was not open to everybody, so it goes with its owner.
  expect(resources.get(own.id)).toBeUndefined();

  // Whoever builds on at it has other rights, and it lends the same.
  await admin.read('POST', '/assistants/model/update', { id: 'for-all', name: '天气' });
  models.change('for-all', { owner: 'liu' });
  expect(await known()).toBe('虹露霜极');
  await admin.read('DELETE', '/assistants/delete/all');
  const left = [given.id, given.file.id, alone.id, chosen.id, shared.id];
  // Once the assistants are gone, what was kept for their sake goes too. The shared base stays
  // because liu may write to it. The list mixes ids of bases and files, hence the two lookups.
  expect(left.filter((id) => knowledgeBases.get(id) ?? contents.get(id))).toEqual([shared.id]);
});

test('the last administrator stays', async () => {
  const admin = service.as(await service.signIn('admin'));
  const preflight = await admin.read('GET', '/people/me/deletion');
  expect(preflight).toMatchObject({ allowed: false, blocked_reason: 'last_admin' });
  // The form is filled in completely, so that the refusal with 409 comes from the role and not
  // from a missing field.
  const form = { confirmation: 'DELETE', password: 'Tarnis2026' };
  expect((await admin.send('POST', '/people/me/deletion', form)).status).toBe(409);
});

test('students keep their graded homework when the teacher leaves Tarnis', () => {
  const graded = () => reportOf(platform, 'student', 30).homework_submission_count;
  const before = graded();
  // Without such homework the count would stay the same for no reason, and the test would prove
  // nothing.
  expect(platform.submissions.all({ owner: 'teacher', user_id: 'student' })).not.toEqual([]);
  // The removal is called directly, without a request or a session. It takes away an account that
  // an earlier test needs, so this test belongs at the end.
  removePerson(platform, platform.people.get('teacher')!);
  expect(graded()).toBe(before);
});
