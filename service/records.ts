import { isRecord, type Json, textOf } from './base/http.ts';
import type { Store } from './base/store.ts';

export interface Person {
  id: string;
  /** Empty for accounts that only know a phone number. */
  email: string;
  phone: string;
  name: string;
  role: 'admin' | 'user' | 'pending';
  password: string | null;
  must_change_password: boolean;
  login_enabled: boolean;
  /** The school that has closed the account, if it was one. */
  closed_by_school?: string | null;
  avatar: string;
  /** The picture of a moment that lies behind their own, if they have one. */
  cover?: string;
  bio: string;
  gender: string;
  birth_date: string | null;
  info: Json;
  presence: { emoji?: string; message?: string; valid_until?: number | null };
  settings: Json;
  /** Wrong answers file themselves in the notebook, unless the person has said no. */
  collects_mistakes?: boolean;
  timezone: string;
  /** Fingerprint of the personal API key, and the key itself, sealed by the vault. */
  api_key_id: string | null;
  api_key: string;
  created_at: number;
  updated_at: number;
  last_active_at: number;
}

/** What long lists of people show. */
export const PERSON_FACTS = ['name', 'email', 'phone', 'role', 'login_enabled'] as const;
export type PersonFacts = Pick<Person, 'id' | (typeof PERSON_FACTS)[number]>;

export interface Session {
  /** Fingerprint of the token. */
  id: string;
  owner: string;
  agent: string;
  created_at: number;
  last_active_at: number;
  /** Null for a session that never ends by itself. */
  expires_at: number | null;
  /** Its person came by a code, and may not know the password. */
  by_code?: boolean;
}

/** What somebody has made, as it was answered then. */
export interface Receipt {
  id: string;
  owner: string;
  /** Sealed: some answers hold a password that shows once. */
  answer: string;
  /** The record that was made, where the answer names one. */
  made: string | null;
  created_at: number;
}

/** A chat without its messages, so that lists stay quick however long the chats are. */
export interface Chat {
  id: string;
  owner: string;
  title: string;
  /** The person has chosen the title: no answer brings another one. */
  named?: boolean;
  folder_id: string | null;
  pinned: boolean;
  archived: boolean;
  share_id: string | null;
  tags: string[];
  meta: Json;
  /** Counts how often pages have saved its messages. Chats of earlier releases have none. */
  version?: number;
  /** The page's own name for a new chat: whoever sends it twice gets the same chat. */
  key?: string;
  created_at: number;
  updated_at: number;
}

export interface ChatContent {
  id: string;
  chat: Json;
}

/** A chat as it was when its owner shared it. */
export interface SharedChat extends ChatContent {
  owner: string;
  title: string;
  updated_at: number;
}

export interface Folder {
  id: string;
  owner: string;
  name: string;
  parent_id: string | null;
  is_expanded: boolean;
  meta: Json;
  data: Json;
  created_at: number;
  updated_at: number;
}

export interface Resource {
  id: string;
  owner: string;
  filename: string;
  meta: { name: string; size: number; content_type: string; [more: string]: unknown };
  data: { status: 'pending' | 'completed' | 'failed'; content?: string; error?: string };
  /** What it was uploaded for has been deleted, or has a copy of its own. */
  is_left?: boolean;
  created_at: number;
  updated_at: number;
}

/** What lists of files are searched and ordered by. */
export const FILE_FACTS = ['owner', 'filename', 'created_at', 'updated_at'] as const;
export type FileFacts = Pick<Resource, 'id' | (typeof FILE_FACTS)[number]>;

export interface KnowledgeBase {
  id: string;
  owner: string;
  name: string;
  description: string;
  file_ids: string[];
  /** Null is open to everybody. */
  access_control: Json | null;
  /** Its files have been cut into passages; those of earlier releases wait for the first question. */
  is_read?: boolean;
  created_at: number;
  updated_at: number;
}

/** A piece of a file, as a knowledge base finds it. */
export interface Passage {
  id: string;
  base_id: string;
  file_id: string;
  /** Counted from 0; null where a file has no pages. */
  page: number | null;
  text: string;
}

export type ClassroomRole = 'owner' | 'teacher' | 'assistant' | 'observer' | 'student';

/** Where a teacher works with students. One that is linked to a school class has its pupils and staff. */
export interface Classroom {
  id: string;
  name: string;
  description: string;
  invite_code: string;
  owner_id: string;
  school_id: string | null;
  school_class_id: string | null;
  archived: boolean;
  archived_at?: number;
  created_at: number;
}

/** Who was added to a classroom besides, and what it keeps of those who belong to its class. */
export interface ClassroomMember {
  id: string;
  classroom_id: string;
  user_id: string;
  /** Null for somebody whom the class brings along. */
  role: ClassroomRole | null;
  status: 'active' | 'removed';
  /** Somebody else has removed them, and the code of the classroom doesn't bring them back. */
  barred?: boolean;
  group?: string;
  created_at: number;
}

/** Something that a classroom is to do: an assignment, an exam, or what the task itself says. */
export interface ClassroomTask {
  id: string;
  classroom_id: string;
  type: string;
  resource_type?: string;
  resource_id?: string;
  title: string;
  description: string;
  owner: string;
  status: string;
  due_at: number | null;
  payload: Json;
  /** Those who were chosen for it. Nobody else sees it. */
  only_for_user_ids?: string[];
  /** Who came too late for it, or wasn't chosen. They don't see it. */
  not_for_user_ids?: string[];
  /** Who has finished a task that is nothing but itself. */
  completions: { user_id: string; completed_at: number; note?: string }[];
  created_at: number;
}

export interface Assignment {
  id: string;
  classroom_id: string;
  owner: string;
  title: string;
  type: string;
  /** Markdown. */
  instructions: string;
  due_at: number | null;
  payload: { closed?: boolean };
  /** What each part is worth, and what it is about. */
  questions?: { text: string; points: number; knowledge_point: string; answer?: string }[];
  created_at: number;
}

export interface AssignmentSubmission {
  id: string;
  assignment_id: string;
  user_id: string;
  content: string;
  status: 'submitted' | 'graded';
  /** One for each question. */
  marks?: number[];
  score?: number;
  comment?: string;
  submitted_at: number;
  graded_at?: number;
}

/** What a teacher has told a classroom. Each recipient has a notice of their own that names it. */
export interface ClassroomNotice {
  id: string;
  classroom_id: string;
  owner: string;
  title: string;
  content: string;
  recipient_scope: string;
  /** How many have read it and cleared it away. */
  put_away?: number;
  created_at: number;
}

/** Who has done what in a classroom. Its words come with the language of whoever reads it. */
export interface ClassroomLog {
  id: string;
  classroom_id: string;
  actor_user_id: string;
  action: string;
  /** What it was done to: its name, or the person. */
  subject?: string;
  subject_id?: string;
  /** Words of earlier releases. A name that was taken out has left "{}". */
  summary?: string;
  created_at: number;
}

/** A file of people that waits to be imported. */
export interface RosterImport {
  id: string;
  classroom_id: string;
  owner: string;
  rows: Json[];
  status: 'previewed' | 'committed';
  created_at: number;
}

/** Somebody went through a mistake once more. */
export interface ReviewRecord {
  id: string;
  owner: string;
  knowledge_point: string;
  is_right: boolean;
  created_at: number;
}

/** A student's notebook of mistakes. */
export interface Notebook {
  id: string;
  owner: string;
  name: string;
  description: string;
  description_code: 'auto_collect' | 'archive' | null;
  /** Takes what is filed without naming a notebook. */
  is_default: boolean;
  /** The chat folder of its archived chats. */
  folder_id: string | null;
  file_ids: string[];
  created_at: number;
  updated_at: number;
}

/** How far a mistake is learned, and when it comes up again. Times are Unix seconds. */
export interface Review {
  status: 'new' | 'learning' | 'mastered';
  due_at: number | null;
  reviewed_at: number | null;
  /** Days until it comes up again, and how quickly they grow. Missing in reviews of earlier releases. */
  interval?: number;
  ease?: number;
}

export interface Mistake {
  id: string;
  owner: string;
  notebook_id: string;
  source_file_id: string | null;
  /** By which the same question is known again. */
  known_by: string;
  schema: Json;
  /** The question with its answers; whoever files a mistake may name the fields otherwise. */
  data: Json;
  /** Where it comes from. Reviews and teachers' notes stand beside it: no edit can undo them. */
  meta: Json;
  review: Review | null;
  feedback: Json[];
  created_at: number;
  updated_at: number;
}

/** Chats that are being read for mistakes, one after the other. */
export interface Extraction {
  id: string;
  owner: string;
  notebook_id: string;
  chat_ids: string[];
  model: string;
  /** Files what it finds; otherwise the person looks through it first. */
  save: boolean;
  dedupe: boolean;
  status: 'running' | 'completed' | 'failed';
  error: string;
  /** What each chat has given, as far as they are read. */
  chat_results: Json[];
  items: Json[];
  duplicates: { item_id: string; question: string }[];
  created_at: number;
}

/** A question like the one that went wrong. */
export interface Variant {
  id: string;
  owner: string;
  mistake_id: string;
  data: Json;
  /** Offered for practice; the others wait until somebody asks for some. */
  is_shown: boolean;
  created_at: number;
}

/** Work that belongs together, with a folder for its chats. */
export interface Project {
  id: string;
  owner: string;
  name: string;
  description: string;
  /** Older projects have it as `category` in their `meta`. */
  type?: string;
  meta?: Json;
  folder_id: string | null;
  created_at: number;
  updated_at: number;
}

/** Questions made from a knowledge base. */
export interface Quiz {
  id: string;
  owner: string;
  knowledge_id: string | null;
  /** Missing where it was made for none. */
  project_id?: string | null;
  title: string;
  difficulty: string;
  question_types: string[];
  items: Json[];
  created_at: number;
}

/** Homework with its grading. Whoever had it graded is the owner. */
export interface Submission {
  id: string;
  owner: string;
  /** Whose work it is, where somebody else had it graded. */
  user_id: string | null;
  project_id: string | null;
  model_id: string;
  title: string;
  file_ids: string[];
  text: string;
  result: Json;
  created_at: number;
}

export interface ExamQuestion {
  id: string;
  /** A short answer where older papers say nothing. */
  type?: string;
  question: string;
  options: string[];
  answer: string;
  analysis: string;
  points: number;
  knowledge_points: string[];
  /** What an option reads now, by its former text: whoever chose it has chosen it still. */
  renamed_options?: Record<string, string>;
  updated_at?: number;
}

/** A paper. Its settings hold when a class sits it, for how long, and what is watched meanwhile. */
export interface Exam {
  id: string;
  owner: string;
  title: string;
  description: string;
  status: 'draft' | 'published';
  classroom_id: string | null;
  /** The exam of another class that this one was made from. */
  copy_of?: string | null;
  duration_minutes?: number;
  settings: Json;
  questions: ExamQuestion[];
  created_at: number;
  updated_at: number;
}

export interface ExamMark {
  question_id: string;
  answer: string;
  score: number;
  max_score: number;
  comment: string;
  /** Only a teacher can be sure of this mark; until then its score is a guess that counts nowhere. */
  review_status?: 'pending_review' | 'reviewed';
  /** Whoever marked it by hand. */
  reviewed_by?: string;
  /** What they gave, of what the question was worth then: its points may change, or go and come back. */
  by_hand?: { score: number; of: number };
  /** That was no other mark than the key gives: it follows a corrected one. */
  is_confirmed?: boolean;
}

export interface ExamAttempt {
  id: string;
  exam_id: string;
  user_id: string;
  /** Somebody who manages the exam tries it out: it counts nowhere. */
  is_trial: boolean;
  status: 'in_progress' | 'submitted';
  answers: Record<string, string>;
  /** When each of them was written, in seconds. */
  written_at?: Record<string, number>;
  marks: ExamMark[];
  /** What came after the paper was in. It doesn't count, but its teacher sees it. */
  late_answers?: Record<string, string>;
  started_at: number;
  submitted_at: number | null;
  /** Who has handed it in because the time was up: its page, or the service while that slept. */
  submitted_by?: 'page' | 'service';
  /** What went wrong goes to the notebook once its marks are shown. */
  holds_mistakes?: boolean;
  updated_at: number;
}

/** What happened while somebody sat an exam. */
export interface ProctorEvent {
  id: string;
  exam_id: string;
  attempt_id: string;
  user_id: string;
  type: string;
  severity: 'high' | 'warning' | 'info';
  message: string;
  payload: Json;
  created_at: number;
}

/** A class report as it was one day. */
export interface ExamSnapshot {
  id: string;
  exam_id: string;
  owner: string;
  title: string;
  report: Json;
  created_at: number;
}

/** A question to practise with. */
export interface PracticeQuestion {
  id: string;
  knowledge_point: string;
  /** Markdown, as are the options. */
  stem: string;
  options?: string[];
  /** Of a question with options the text of the right one, or its letter. */
  answer: string;
  analysis?: string;
  /** The mistake that comes back in it. */
  mistake_id?: string;
}

export interface Practice {
  id: string;
  owner: string;
  knowledge_point: string;
  items: PracticeQuestion[];
  /** For each question, null where nobody can tell; null as a whole until the answers have been submitted. */
  correct: (boolean | null)[] | null;
  created_at: number;
}

/** Something that somebody is told, and may read or not. */
export interface Notice {
  id: string;
  owner: string;
  source: 'learning' | 'engagement' | 'community';
  category: string;
  title: string;
  text: string;
  /** A path of the client. */
  link: string;
  read_at: number | null;
  /** The classroom's notice that this one brings. */
  classroom_notice_id?: string;
  /** The classroom's task that it speaks of. */
  classroom_task_id?: string;
  /** The exam whose paper is marked. */
  exam_id?: string;
  /** Asks whether they want a place. */
  invitation_id?: string;
  /** The mistake that a teacher has written something on. */
  mistake_id?: string;
  /** Whom it speaks of. In the community: who did something to which moment, and the comment that it was. */
  from_user_id?: string;
  moment_id?: string;
  comment_id?: string;
  created_at: number;
}

/** A short post. Its times are in milliseconds, and no two moments share theirs: pages go on from it. */
export interface Moment {
  id: string;
  owner: string;
  content: string;
  /** Their order is fixed: the picture with the number 2 is `<moment>.2` wherever it is asked for. */
  pictures: MomentPicture[];
  location?: string;
  visibility: 'public' | 'private' | 'partial' | 'exclude';
  /** The only ones who see a "partial" moment, beside its author. */
  visible_user_ids: string[];
  /** Who doesn't see an "exclude" one. */
  excluded_user_ids: string[];
  liked_user_ids: string[];
  comments: MomentComment[];
  /** The page's own name for it: whoever sends it twice gets the same moment. */
  nonce?: string;
  created_at: number;
}

export interface MomentPicture {
  type: string;
  /** Unknown for formats that only the reader's device can open. */
  width?: number;
  height?: number;
  has_thumbnail?: boolean;
}

export interface MomentComment {
  id: string;
  user_id: string;
  /** Whom it answers. */
  target_user_id?: string;
  content: string;
  created_at: number;
}

/** One group of settings that administrators change while the service runs. */
export interface Setting {
  id: string;
  value: unknown;
}

export interface StoredModel {
  id: string;
  owner: string;
  base_model_id: string | null;
  name: string;
  is_active: boolean;
  meta: Json;
  params: Json;
  access_control: Json | null;
  /** Those who built it and have left, each under an id that nobody has: it owns what they gave the model. */
  left_by?: string[];
  created_at: number;
  updated_at: number;
}

type Status = 'active' | 'disabled' | 'archived';

export interface School {
  id: string;
  name: string;
  code: string;
  created_at: number;
}

export interface Campus {
  id: string;
  school_id: string;
  name: string;
  status: Status;
}

export interface GradeDepartment {
  id: string;
  school_id: string;
  name: string;
  campus_id: string | null;
  type: string;
  status: Status;
}

export interface SchoolClass {
  id: string;
  school_id: string;
  name: string;
  grade: string;
  campus_id: string | null;
  grade_department_id: string | null;
  status: Status;
}

/** A person's place in a school, or in one of its classes. It alone says who belongs where. */
export interface Membership {
  id: string;
  school_id: string;
  /** Null for the place in the school itself. */
  class_id: string | null;
  user_id: string;
  role: string;
  status: Status;
  /** When they came. Earlier releases didn't note it. */
  created_at?: number;
  /** A former pupil who has gone on to another school: this one has no say over them any more. */
  moved_on?: boolean;
}

/**
 * A place that somebody is offered: in a school, in a class of it or in a classroom. Until they agree they have
 * nothing of it, and nobody there has any right over them.
 */
export interface Invitation {
  id: string;
  /** Empty for somebody who has no account yet: `email` will bring them here. */
  user_id: string;
  email: string;
  school_id: string | null;
  class_id: string | null;
  classroom_id: string | null;
  role: string;
  /** What the school will keep of them. */
  profile?: Json;
  /** Who is asked next, once a student has agreed. */
  parent_email?: string;
  /** It asks whether they are the parent whom this link names. */
  parent_binding_id?: string | null;
  from_user_id: string;
  created_at: number;
}

/** What a school keeps of a person beside the account and the places. */
export interface SchoolProfile {
  id: string;
  user_id: string;
  school_id: string;
  /** The school opened the account: it may close it, and give it another password. */
  is_issuer: boolean;
  status: string;
  [more: string]: unknown;
}

/** A change to a school: who made it, and what was changed. */
export interface SchoolLog {
  id: string;
  school_id: string;
  class_id: string | null;
  actor_id: string;
  action: string;
  subject_id: string;
  /** What the subject was called; people are looked up. */
  name: string;
  created_at: number;
}

/** When students may chat with AI. Without a class it holds for the whole school. */
export interface TimeRule {
  id: string;
  school_id: string;
  class_id: string | null;
  name: string;
  type: 'weekly';
  timezone: string;
  schedule: { weekly: { days: number[]; time_ranges: { start: string; end: string }[] }[] };
  created_at: number;
}
export interface TimeException {
  id: string;
  school_id: string;
  class_id: string | null;
  /** "2026-10-01" */
  exception_date: string;
  type: 'closed' | 'open';
  reason: string;
  created_at: number;
}

/** What a school wants to know of, or not to have, in its students' questions. */
export interface SensitiveWord {
  id: string;
  school_id: string;
  class_id: string | null;
  word: string;
  category: string;
  level: number;
  match_type: 'contains' | 'exact' | 'prefix' | 'suffix' | 'regex';
  action: 'block' | 'alert' | 'mask';
  replacement: string;
  is_active: boolean;
  created_at: number;
}
export interface SafetyAlert {
  id: string;
  school_id: string;
  class_id: string | null;
  title: string;
  level: number;
  type: string;
  student_user_id: string | null;
  status: 'open' | 'handled' | 'ignored';
  created_at: number;
}
export interface AuditEntry {
  id: string;
  school_id: string;
  class_id: string | null;
  student_user_id: string | null;
  action: string;
  risk_level: number;
  redacted_text: string;
  created_at: number;
}

/** Rights over students that a school has handed to a teacher. */
export interface Delegation {
  id: string;
  school_id: string;
  class_id: string | null;
  delegatee_user_id: string;
  delegatee_email: string;
  permissions: string[];
  max_users_monthly: number | null;
  expires_at: number | null;
  status: 'active' | 'revoked';
  created_at: number;
}

export interface ParentBinding {
  id: string;
  parent_user_id: string;
  student_user_id: string;
  relation: string;
  status: 'pending' | 'active' | 'revoked';
  created_at: number;
}

function textOfChat({ title }: Chat, content: ChatContent | undefined) {
  const history = content?.chat.history;
  const messages = isRecord(history) && isRecord(history.messages) ? history.messages : {};
  const texts = Object.values(messages).map((message) =>
    isRecord(message) ? textOf(message.content) : '',
  );
  return [title, ...texts].join('\n');
}

/** What names no other collection is its owner's alone. */
const OWNED = { whose: ['owner' as const] };
/** What a school has laid down, for all of it or for one class. */
const LAID_DOWN = {
  whose: [],
  goesWith: { school_id: 'schools', class_id: 'schoolClasses' },
};
/** What was found among a student's questions stays on record, without their name. */
const FOUND = {
  whose: [],
  goesWith: { school_id: 'schools' },
  letsGoOf: { class_id: 'schoolClasses', student_user_id: 'people' },
};
const READERS = {
  'access_control.read.user_ids[]': 'people',
  'access_control.write.user_ids[]': 'people',
};

/** Each collection says what becomes of its records when a person goes, or anything else that they name. */
export function openCollections(store: Store) {
  const chatContents = store.collection<ChatContent>('chatContents', {
    whose: [],
    goesWith: { id: 'chats' },
  });
  return {
    people: store.collection<Person>('people', {
      whose: [],
      indexes: [['id', ...PERSON_FACTS], ['email'], ['phone'], ['role']],
    }),
    sessions: store.collection<Session>('sessions', { ...OWNED, indexes: [['expires_at', 'id']] }),
    receipts: store.collection<Receipt>('receipts', { ...OWNED, indexes: [['created_at', 'id']] }),
    chats: store.collection<Chat>('chats', {
      whose: ['owner'],
      letsGoOf: { folder_id: 'folders', share_id: 'sharedChats', 'meta.project_id': 'projects' },
      indexes: [['owner', 'updated_at', 'archived', 'pinned', 'folder_id']],
      search: { within: 'owner', text: (chat) => textOfChat(chat, chatContents.get(chat.id)) },
    }),
    chatContents,
    sharedChats: store.collection<SharedChat>('sharedChats', OWNED),
    folders: store.collection<Folder>('folders', {
      whose: ['owner'],
      goesWith: { parent_id: 'folders' },
    }),
    resources: store.collection<Resource>('resources', {
      whose: [],
      letsGoOf: {
        owner: 'people',
        'meta.knowledge_id': 'knowledgeBases',
        'meta.wrongbook_id': 'notebooks',
        'meta.project_id': 'projects',
      },
      indexes: [
        ['id', ...FILE_FACTS],
        ['created_at', 'id'],
      ],
      hasContents: true,
    }),
    knowledgeBases: store.collection<KnowledgeBase>('knowledgeBases', {
      whose: [],
      letsGoOf: { owner: 'people', 'file_ids[]': 'resources', ...READERS },
    }),
    passages: store.collection<Passage>('passages', {
      whose: [],
      goesWith: { base_id: 'knowledgeBases', file_id: 'resources' },
      indexes: [['base_id', 'file_id']],
      search: { within: 'base_id', text: ({ text }) => text },
    }),
    classrooms: store.collection<Classroom>('classrooms', {
      whose: [],
      letsGoOf: { owner_id: 'people', school_id: 'schools', school_class_id: 'schoolClasses' },
      indexes: [['invite_code']],
    }),
    classroomMembers: store.collection<ClassroomMember>('classroomMembers', {
      whose: ['user_id'],
      goesWith: { classroom_id: 'classrooms' },
    }),
    classroomTasks: store.collection<ClassroomTask>('classroomTasks', {
      whose: ['completions[].user_id'],
      goesWith: {
        classroom_id: 'classrooms',
        resource_id: ['exams', 'assignments', 'classroomNotices'],
        'payload.exam_id': 'exams',
      },
      letsGoOf: {
        owner: 'people',
        'only_for_user_ids[]': 'people',
        'not_for_user_ids[]': 'people',
      },
    }),
    assignments: store.collection<Assignment>('assignments', {
      whose: [],
      goesWith: { classroom_id: 'classrooms' },
      letsGoOf: { owner: 'people' },
    }),
    assignmentSubmissions: store.collection<AssignmentSubmission>('assignmentSubmissions', {
      whose: ['user_id'],
      goesWith: { assignment_id: 'assignments' },
      indexes: [['assignment_id', 'user_id']],
    }),
    classroomNotices: store.collection<ClassroomNotice>('classroomNotices', {
      whose: [],
      goesWith: { classroom_id: 'classrooms' },
      letsGoOf: { owner: 'people' },
    }),
    classroomLogs: store.collection<ClassroomLog>('classroomLogs', {
      whose: [],
      goesWith: { classroom_id: 'classrooms' },
      letsGoOf: { actor_user_id: 'people', subject_id: 'people' },
      indexes: [['classroom_id', 'created_at']],
    }),
    rosterImports: store.collection<RosterImport>('rosterImports', {
      whose: ['owner', 'rows[].user_id'],
      goesWith: { classroom_id: 'classrooms' },
    }),
    reviewRecords: store.collection<ReviewRecord>('reviewRecords', OWNED),
    notebooks: store.collection<Notebook>('notebooks', {
      whose: ['owner'],
      letsGoOf: { folder_id: 'folders', 'file_ids[]': 'resources' },
    }),
    mistakes: store.collection<Mistake>('mistakes', {
      whose: ['owner'],
      goesWith: { notebook_id: 'notebooks' },
      letsGoOf: {
        source_file_id: 'resources',
        'data.source_chat_id': 'chats',
        'meta.chat_id': 'chats',
        'meta.exam_id': 'exams',
        'meta.attempt_id': 'examAttempts',
        'meta.quiz_id': 'quizzes',
        'feedback[].teacher_id': 'people',
      },
      indexes: [
        ['notebook_id', 'known_by'],
        ['notebook_id', 'created_at'],
      ],
    }),
    extractions: store.collection<Extraction>('extractions', {
      whose: ['owner'],
      goesWith: { notebook_id: 'notebooks' },
    }),
    variants: store.collection<Variant>('variants', {
      whose: ['owner'],
      goesWith: { mistake_id: 'mistakes' },
    }),
    projects: store.collection<Project>('projects', {
      whose: ['owner'],
      letsGoOf: { folder_id: 'folders' },
    }),
    quizzes: store.collection<Quiz>('quizzes', {
      whose: ['owner'],
      letsGoOf: { knowledge_id: 'knowledgeBases', project_id: 'projects' },
      indexes: [['owner', 'created_at']],
    }),
    submissions: store.collection<Submission>('submissions', {
      whose: ['owner', 'user_id'],
      letsGoOf: { project_id: 'projects', 'file_ids[]': 'resources' },
      indexes: [['owner', 'created_at']],
    }),
    exams: store.collection<Exam>('exams', {
      whose: [],
      letsGoOf: { owner: 'people', classroom_id: 'classrooms', copy_of: 'exams' },
    }),
    examAttempts: store.collection<ExamAttempt>('examAttempts', {
      whose: ['user_id'],
      goesWith: { exam_id: 'exams' },
      letsGoOf: { 'marks[].reviewed_by': 'people' },
      indexes: [['exam_id', 'user_id'], ['status']],
    }),
    proctorEvents: store.collection<ProctorEvent>('proctorEvents', {
      whose: ['user_id'],
      goesWith: { exam_id: 'exams', attempt_id: 'examAttempts' },
    }),
    examSnapshots: store.collection<ExamSnapshot>('examSnapshots', {
      whose: ['report.students[].id', 'report.proctor.events[].user_id'],
      goesWith: { exam_id: 'exams', 'report.review_queue[].attempt_id': 'examAttempts' },
      letsGoOf: { owner: 'people' },
    }),
    notices: store.collection<Notice>('notices', {
      whose: ['owner', 'from_user_id'],
      goesWith: {
        classroom_notice_id: 'classroomNotices',
        classroom_task_id: 'classroomTasks',
        exam_id: 'exams',
        invitation_id: 'invitations',
        mistake_id: 'mistakes',
        moment_id: 'moments',
      },
      indexes: [['link']],
    }),
    moments: store.collection<Moment>('moments', {
      whose: ['owner', 'comments[].user_id'],
      letsGoOf: {
        'comments[].target_user_id': 'people',
        'visible_user_ids[]': 'people',
        'excluded_user_ids[]': 'people',
        'liked_user_ids[]': 'people',
      },
      indexes: [['created_at'], ['owner', 'created_at']],
    }),
    practices: store.collection<Practice>('practices', OWNED),
    practiceQuestions: store.collection<PracticeQuestion>('practiceQuestions', { whose: [] }),
    settingGroups: store.collection<Setting>('settings', { whose: [] }),
    models: store.collection<StoredModel>('models', {
      whose: [],
      goesWith: { 'meta.knowledge[].id': ['knowledgeBases', 'resources'] },
      letsGoOf: {
        owner: 'people',
        'meta.knowledge[].owner': 'people',
        'meta.knowledge[].file.owner': 'people',
        ...READERS,
      },
    }),
    schools: store.collection<School>('schools', { whose: [] }),
    campuses: store.collection<Campus>('campuses', {
      whose: [],
      goesWith: { school_id: 'schools' },
    }),
    gradeDepartments: store.collection<GradeDepartment>('gradeDepartments', {
      whose: [],
      goesWith: { school_id: 'schools' },
      letsGoOf: { campus_id: 'campuses' },
    }),
    schoolClasses: store.collection<SchoolClass>('schoolClasses', {
      whose: [],
      goesWith: { school_id: 'schools' },
      letsGoOf: { campus_id: 'campuses', grade_department_id: 'gradeDepartments' },
    }),
    memberships: store.collection<Membership>('memberships', {
      whose: ['user_id'],
      goesWith: { school_id: 'schools', class_id: 'schoolClasses' },
      indexes: [
        ['school_id', 'class_id'],
        ['user_id', 'school_id'],
      ],
    }),
    invitations: store.collection<Invitation>('invitations', {
      whose: ['user_id'],
      goesWith: {
        school_id: 'schools',
        class_id: 'schoolClasses',
        classroom_id: 'classrooms',
        parent_binding_id: 'parentBindings',
      },
      letsGoOf: { from_user_id: 'people' },
      indexes: [['email']],
    }),
    schoolProfiles: store.collection<SchoolProfile>('schoolProfiles', {
      whose: ['user_id'],
      goesWith: { school_id: 'schools' },
      indexes: [['user_id', 'school_id']],
    }),
    schoolLogs: store.collection<SchoolLog>('schoolLogs', {
      whose: [],
      goesWith: { school_id: 'schools' },
      letsGoOf: {
        class_id: 'schoolClasses',
        actor_id: 'people',
        subject_id: ['people', 'campuses', 'gradeDepartments', 'schoolClasses'],
      },
      indexes: [['school_id', 'created_at']],
    }),
    timeRules: store.collection<TimeRule>('timeRules', LAID_DOWN),
    timeExceptions: store.collection<TimeException>('timeExceptions', LAID_DOWN),
    sensitiveWords: store.collection<SensitiveWord>('sensitiveWords', LAID_DOWN),
    safetyAlerts: store.collection<SafetyAlert>('safetyAlerts', {
      ...FOUND,
      indexes: [['school_id', 'created_at']],
    }),
    auditEntries: store.collection<AuditEntry>('auditEntries', {
      ...FOUND,
      indexes: [['school_id', 'created_at']],
    }),
    delegations: store.collection<Delegation>('delegations', {
      ...LAID_DOWN,
      whose: ['delegatee_user_id'],
    }),
    parentBindings: store.collection<ParentBinding>('parentBindings', {
      whose: ['parent_user_id', 'student_user_id'],
    }),
  };
}

export type Collections = ReturnType<typeof openCollections>;
