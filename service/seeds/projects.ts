/*
 * Stores the demo projects with their chats and graded work, and separately the quizzes, homework
 * and practice questions. A project and its chats are held together by a folder that is made for
 * them here.
 */
import { createChat } from '../answers/chats.ts';
import { newFolder } from '../answers/folders.ts';
import type { Json } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { PracticeQuestion, Project, Quiz, Submission } from '../records.ts';
import { linkMessages } from './chats.ts';
import { world } from './world.ts';

interface SeededProject extends Omit<Project, 'folder_id'> {
  chats: { title: string; updated_at: number; messages: { role: string; content: string }[] }[];
  submissions?: { title: string; created_at: number; result: Json }[];
}

/** A project of each kind, each with the work that has been done in it. */
export function seedProjects(platform: Platform) {
  const { projects, submissions } = platform;
  for (const { chats, submissions: graded = [], ...project } of world<SeededProject[]>(
    'projects',
  )) {
    const { id, owner, name, type = '', created_at, updated_at } = project;
    // The folder comes first, because the project and each of its chats store its id.
    const folder = newFolder(platform, owner, name, { created_at, updated_at });
    projects.put({ ...project, folder_id: folder.id });
    // Goes through a reversed copy, so the chat listed first is created last.
    for (const chat of chats.toReversed()) {
      // The message list is turned into a chat by linkMessages. Its start is set ten minutes
      // before its last update.
      createChat(platform, owner, linkMessages(chat.title, chat.messages, chat.updated_at), {
        folder_id: folder.id,
        meta: { kind: 'project', project_id: id, project_type: type },
        created_at: chat.updated_at - 600,
        updated_at: chat.updated_at,
      });
    }
    // Graded work is numbered from 1 within its project, as in "p1-submission-1". It belongs to
    // the project's owner and names no user, file or text.
    for (const [index, submission] of graded.entries()) {
      submissions.put({
        ...submission,
        id: `${id}-submission-${index + 1}`,
        owner,
        user_id: null,
        project_id: id,
        model_id: 'Tarnis-Max-v1',
        file_ids: [],
        text: '',
      });
    }
  }
}

/** What the teacher has had made and graded, and what students practise with. */
export function seedStudy({ practiceQuestions, quizzes, submissions }: Platform) {
  // Quizzes come without an owner and all go to the demo teacher; homework and practice questions
  // are stored just as they come.
  for (const quiz of world<Omit<Quiz, 'owner'>[]>('quizzes')) {
    quizzes.put({ ...quiz, owner: 'teacher' });
  }
  for (const submission of world<Submission[]>('homework')) submissions.put(submission);
  for (const question of world<PracticeQuestion[]>('practice')) practiceQuestions.put(question);
}
