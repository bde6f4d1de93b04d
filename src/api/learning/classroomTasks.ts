import { path, sessionClient, withQuery } from '#api/request.ts';

// Times are Unix seconds, rates lie between 0 and 1.

const learning = sessionClient();

export type TaskStatus = 'todo' | 'in_progress' | 'submitted' | 'done' | 'published';

export interface ClassroomTask {
  id: string;
  /** "homework", "assignment", "exam", "practice", "announcement" or "study_task". */
  type: string;
  /** The record that the task stands for: "assignment", "exam" or "announcement". */
  resource_type?: string;
  resource_id?: string;
  title: string;
  description?: string;
  due_at?: number;
  status?: TaskStatus;
  /** The user's own progress, and what they wrote when they were done. */
  user_state?: { status?: TaskStatus; note?: string };
  /** What students wrote when they were done, for those who teach them. */
  notes?: { user_id: string; note: string }[];
  payload?: { publisher_type?: string; exam_id?: string; [field: string]: unknown };
  target_student_count?: number | null;
  completed_student_count?: number | null;
  completion_rate?: number | null;
}
export interface Assignment {
  id: string;
  title: string;
  type?: string;
  instructions?: string;
  due_at?: number;
  payload?: { closed?: boolean; [field: string]: unknown };
}
export interface AssignmentSubmission {
  id: string;
  user_id: string;
  user_name?: string;
  /** Markdown. */
  content?: string;
  score?: number;
  /** What the teacher has written under it. */
  comment?: string;
}
export interface ClassroomNotification {
  id: string;
  title: string;
  content?: string;
  recipient_summary?: { total?: number; read?: number; unread?: number };
}

export const createClassroomTask = (classroomId: string, task: object) =>
  learning.postAgain<ClassroomTask>(path`/learning/classrooms/${classroomId}/tasks`, task);

export const updateClassroomTask = (
  classroomId: string,
  taskId: string,
  changes: Partial<ClassroomTask>,
) =>
  learning.patch<ClassroomTask>(path`/learning/classrooms/${classroomId}/tasks/${taskId}`, changes);

export const cancelClassroomTask = (classroomId: string, taskId: string) =>
  learning.remove(path`/learning/classrooms/${classroomId}/tasks/${taskId}`);

export const completeClassroomTask = (
  classroomId: string,
  taskId: string,
  request: { note?: string } = {},
) => learning.post(path`/learning/classrooms/${classroomId}/tasks/${taskId}/complete`, request);

export const remindClassroomTask = (
  classroomId: string,
  taskId: string,
  request: { note?: string } = {},
) =>
  learning.postAgain<{ reminded_count?: number }>(
    path`/learning/classrooms/${classroomId}/tasks/${taskId}/remind`,
    request,
  );

export const listClassroomNotifications = (classroomId: string, limit = 50) =>
  learning.get<{ items?: ClassroomNotification[] }>(
    withQuery(path`/learning/classrooms/${classroomId}/notifications`, { limit }),
  );

export const createClassroomNotification = (classroomId: string, notice: object) =>
  learning.postAgain<ClassroomNotification>(
    path`/learning/classrooms/${classroomId}/notifications`,
    notice,
  );

export const deleteClassroomNotification = (classroomId: string, notificationId: string) =>
  learning.remove(path`/learning/classrooms/${classroomId}/notifications/${notificationId}`);

export const createAssignment = (classroomId: string, assignment: object) =>
  learning.postAgain<Assignment>(path`/learning/classrooms/${classroomId}/assignments`, assignment);

export const updateAssignment = (
  assignmentId: string,
  changes: { due_at?: number; closed?: boolean },
) => learning.patch<Assignment>(path`/learning/assignments/${assignmentId}`, changes);

/** Words that were handed in elsewhere are replaced by whoever has seen them; others are refused with 409. */
export const submitAssignment = (
  assignmentId: string,
  submission: { content: string; replaces: string },
) =>
  learning.post<AssignmentSubmission>(
    path`/learning/assignments/${assignmentId}/submit`,
    submission,
  );

export const listAssignmentSubmissions = (assignmentId: string) =>
  learning.get<AssignmentSubmission[]>(path`/learning/assignments/${assignmentId}/submissions`);
