/*
 * Leads a teacher from their classrooms to one student's mistakes, and lets them write, change or
 * delete notes on a single item. The ids link the calls: a classroom's id lists its students, a
 * student's id gets the wrongbooks, and an item's id takes the notes. The calls that change notes
 * share one answer type, and all calls go through one session client, so callers pass no token.
 */
import { path, sessionClient } from '#api/request.ts';
import type { WrongbookItem } from '#api/wrongbook.ts';

// How teachers see and comment their students' mistakes.

const corrections = sessionClient();

export interface TeacherFeedback {
  id: string;
  content: string;
  /** Null once the account is gone. */
  teacher_id?: string | null;
  teacher_name?: string;
  /** Unix seconds; a value above 1e11 is in milliseconds. */
  created_at?: number;
}
export interface TeacherClassroom {
  id: string;
  name: string;
  student_count?: number;
}
export interface TeacherStudent {
  id: string;
  name?: string;
  email_masked?: string;
}
export interface StudentWrongbook {
  id: string;
  name: string;
  /**
   * May be absent, so a reader has to allow for a wrongbook without a list.
   */
  items?: WrongbookItem[];
}
/** All notes on the mistake as they are after the change. */
type FeedbackAnswer = { feedback?: TeacherFeedback[] };

export const listTeacherClassrooms = () =>
  corrections.get<{ classrooms?: TeacherClassroom[] }>(path`/corrections/teacher/classrooms`);

export const listTeacherClassroomStudents = (classroomId: string) =>
  corrections.get<{ students?: TeacherStudent[] }>(
    path`/corrections/teacher/classrooms/${classroomId}/students`,
  );

export const getStudentWrongbook = (studentId: string) =>
  corrections.get<{ wrongbooks?: StudentWrongbook[] }>(
    path`/corrections/teacher/students/${studentId}/wrongbook`,
  );

export const addWrongbookItemFeedback = (itemId: string, content: string) =>
  corrections.postOnce<FeedbackAnswer>(
    path`/corrections/teacher/wrongbook-items/${itemId}/feedback`,
    {
      content,
    },
  );

/**
 * The path names the note beneath its item, so both ids are needed. Only the text is sent, not the
 * author or the time.
 */
export const updateWrongbookItemFeedback = (itemId: string, feedbackId: string, content: string) =>
  corrections.put<FeedbackAnswer>(
    path`/corrections/teacher/wrongbook-items/${itemId}/feedback/${feedbackId}`,
    { content },
  );

export const deleteWrongbookItemFeedback = (itemId: string, feedbackId: string) =>
  corrections.remove<FeedbackAnswer>(
    path`/corrections/teacher/wrongbook-items/${itemId}/feedback/${feedbackId}`,
  );
