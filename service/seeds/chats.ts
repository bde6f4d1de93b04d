/*
 * Fills the platform with folders and chats for a handful of people, with times counted back from
 * now. For each owner the folders come first, because a chat names its folder and needs the id.
 * The messages of a chat are chained by link, wrapped up by chatOf and stored through createChat.
 * linkMessages builds the same form from texts that a caller brings along.
 */
import { randomUUID } from 'node:crypto';
import { ownThoughts } from '../answers/afterthoughts.ts';
import { createChat, shareChat } from '../answers/chats.ts';
import { replyTo } from '../answers/demo/reply.ts';
import { type Json, now } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';

interface ChatSeed {
  title: string;
  /**
   * Age of the last change in days, parts of a day included: 0.1 is 8,640 seconds, or 2.4 hours.
   */
  days: number;
  asked: string[];
  /**
   * Name of a folder of the same owner. A name that isn't there leaves the chat outside of folders
   * without an error.
   */
  folder?: string;
  pinned?: boolean;
  archived?: boolean;
  shared?: boolean;
  tags?: string[];
}

interface FolderSeed {
  name: string;
  icon?: string;
  /** The folder in which it lies, which stands before it. */
  inside?: string;
}

const MODEL = { id: 'Tarnis-Max-v1', name: 'Tarnis Max' };
/**
 * In seconds, like the times of chats, folders and messages.
 */
const DAY = 86_400;

const folders: Record<string, FolderSeed[]> = {
  student: [
    { name: '期中复习', icon: 'books' },
    { name: '错因整理', inside: '期中复习' },
    { name: '物理竞赛', icon: 'rocket' },
  ],
  newcomer: [{ name: 'Science fair', icon: 'microscope' }],
  teacher: [{ name: '八年级备课', icon: 'apple' }],
};

const chats: Record<string, ChatSeed[]> = {
  student: [
    {
      title: '解方程 3x + 5 = 20',
      days: 0.1,
      asked: ['解方程 3x + 5 = 20', '再出几道一元二次方程的练习'],
      tags: ['数学'],
    },
    {
      title: '光合作用到底在合成什么',
      days: 0.3,
      asked: ['光合作用到底在合成什么？'],
      pinned: true,
      tags: ['生物'],
    },
    {
      title: '勾股定理的五道练习',
      days: 1.1,
      asked: ['出几道勾股定理的练习'],
      folder: '期中复习',
      tags: ['数学'],
    },
    {
      title: '浮力为什么和深度无关',
      days: 1.4,
      asked: ['浮力为什么和深度无关？', '用生活里的例子再讲一遍'],
      folder: '物理竞赛',
      tags: ['物理'],
    },
    {
      title: '楞次定律怎么判断方向',
      days: 1,
      asked: ['楞次定律怎么判断感应电流的方向？'],
      tags: ['物理'],
      shared: true,
    },
    {
      title: '分式方程为什么要验根',
      days: 2.2,
      asked: ['分式方程为什么要验根？'],
      folder: '错因整理',
      tags: ['数学'],
    },
    { title: '期中复习计划', days: 3, asked: ['帮我安排一周的期中复习计划'], folder: '期中复习' },
    { title: '这道题为什么做错了', days: 4, asked: ['帮我分析一道错题，并列一个简短的复习计划'] },
    {
      title: '现在完成时和一般过去时',
      days: 6,
      asked: ['现在完成时和一般过去时怎么区分？'],
      tags: ['英语'],
    },
    {
      title: '丝绸之路不是一条路',
      days: 12,
      asked: ['丝绸之路为什么不是一条路？'],
      tags: ['历史'],
    },
    {
      title: '牛顿第二定律受力分析',
      days: 19,
      asked: ['牛顿第二定律的受力分析从哪里开始？'],
      tags: ['物理'],
    },
    { title: '分数加减法总算错', days: 40, asked: ['分数加减法为什么要先通分？'], tags: ['数学'] },
    {
      title: '读书笔记：《骆驼祥子》',
      days: 75,
      asked: ['《骆驼祥子》的读书笔记可以写哪几个方面？'],
      tags: ['语文'],
    },
    {
      title: '暑假读书清单',
      days: 420,
      asked: ['推荐几本适合暑假读的书'],
      tags: ['语文'],
    },
    { title: '开学自我介绍', days: 160, asked: ['开学自我介绍怎么说得自然一点？'], archived: true },
  ],
  newcomer: [
    {
      title: 'What does photosynthesis make',
      days: 0.2,
      asked: ['What does photosynthesis make?', 'Give me practice questions on it'],
      tags: ['Biology'],
    },
    { title: 'Solve 2(x - 3) = 10', days: 1.2, asked: ['Solve 2(x - 3) = 10'], tags: ['Maths'] },
    {
      title: 'A plan for the science fair',
      days: 2,
      asked: ['Help me plan my science fair project on buoyancy'],
      folder: 'Science fair',
      pinned: true,
    },
  ],
  teacher: [
    {
      title: '浮力第一课时的导入',
      days: 0.4,
      asked: ['浮力第一课时怎么导入？'],
      folder: '八年级备课',
      tags: ['物理'],
    },
    {
      title: '出五道牛顿第二定律练习',
      days: 2,
      asked: ['出五道牛顿第二定律的练习'],
      folder: '八年级备课',
      tags: ['物理'],
    },
    { title: '家长会发言提纲', days: 8, asked: ['帮我写一份家长会发言提纲'] },
  ],
  admin: [
    { title: '平台使用周报怎么写', days: 1, asked: ['平台使用周报怎么写？'] },
    {
      title: 'Welcome text for new teachers',
      days: 5,
      asked: ['Write a short welcome text for new teachers'],
    },
  ],
  parent: [{ title: '怎么陪孩子复习', days: 3, asked: ['怎么陪孩子复习数学又不吵架？'] }],
};

/** Chats as if people had been here for months. */
export function seedChats(platform: Platform) {
  for (const [owner, list] of Object.entries(chats)) {
    // Names are kept per owner, so two people may use the same one. Within one owner they must
    // differ, or the later folder takes the place of the earlier in this map.
    const folderIds = new Map<string, string>();
    // A folder without inside finds no id here, and undefined makes seedFolder fall back to null.
    // A parent listed after its child would be missed in the same way, and the child would land at
    // the top.
    for (const { name, icon, inside = '' } of folders[owner] ?? [])
      folderIds.set(name, seedFolder(platform, owner, name, folderIds.get(inside), icon));
    // Stores the last of the list first, so that the first is the newest record. toReversed works
    // on a copy and leaves the constant as it is. What remains in state, such as pinned, archived
    // and tags, goes to the chat unchanged.
    for (const { asked, days, title, folder = '', shared, ...state } of list.toReversed()) {
      // Fractions of a day can give fractions of a second, which are cut off.
      const updated_at = Math.floor(now() - days * DAY);
      // The owner must already be among the people, as the answers are written for that person.
      // The chat counts as begun ten minutes (600 seconds) before its last change.
      const chat = createChat(
        platform,
        owner,
        conversation(platform.people.get(owner)!, title, asked, updated_at),
        {
          ...state,
          folder_id: folderIds.get(folder) ?? null,
          created_at: updated_at - 600,
          updated_at,
        },
      );
      // Sharing needs the stored chat, so it comes after createChat.
      if (shared) shareChat(platform, chat);
    }
  }
  seedDamaged(platform);
}

/** A record of an older version, of which only a part can still be read. */
function seedDamaged(platform: Platform) {
  // Broken in three ways: message a is null, b names a parent that doesn't exist, and currentId
  // points to no message. Whoever reads chats has to cope with that and still show the one
  // sentence in b.
  const kept = { parentId: 'gone', role: 'user', content: '这段对话只留下了这一句。' };
  const content = { title: '旧笔记', history: { messages: { a: null, b: kept }, currentId: 'c' } };
  const updated_at = now() - 55 * DAY;
  createChat(platform, 'student', content, { created_at: updated_at, updated_at });
}

function seedFolder(
  platform: Platform,
  owner: string,
  name: string,
  parent_id: string | null = null,
  icon?: string,
) {
  const created_at = now() - 20 * DAY;
  const id = randomUUID();
  platform.folders.put({
    id,
    owner,
    name,
    parent_id,
    is_expanded: false,
    meta: icon ? { icon } : {},
    data: {},
    created_at,
    updated_at: created_at,
  });
  return id;
}

/** Questions with the answers that the demo model gives to them, as one branch. */
function conversation(person: Person, title: string, asked: string[], at: number): Json {
  const messages: Json[] = [];
  for (const content of asked) {
    // The answer to the question before, or undefined for the first question, which then becomes
    // the root.
    const previous = messages.at(-1);
    const question = link(previous, { role: 'user', content, models: [MODEL.id], timestamp: at });
    // Includes the new question, so the model sees the whole talk so far: for the second question
    // these are three messages, question, answer and question.
    const said = [...messages, question].map((message) => ({
      role: String(message.role),
      content: String(message.content),
      images: [],
    }));
    const answer = link(question, {
      role: 'assistant',
      content: replyTo({ text: content, messages: said, person }),
      model: MODEL.id,
      modelName: MODEL.name,
      modelIdx: 0,
      done: true,
      followUps: ownThoughts(said).followUps,
      timestamp: at,
    });
    // Both are added after the answer is made. The question already lists the answer among its
    // children, since link changed that same object.
    messages.push(question, answer);
  }
  return chatOf(title, messages, at);
}

/** The same from texts that are given. */
export function linkMessages(
  title: string,
  texts: { role: string; content: string }[],
  at: number,
) {
  const messages: Json[] = [];
  for (const text of texts) {
    // Any role other than user is treated as a finished answer of the model.
    const extra =
      text.role === 'user'
        ? { models: [MODEL.id] }
        : { model: MODEL.id, modelName: MODEL.name, modelIdx: 0, done: true };
    messages.push(link(messages.at(-1), { ...text, ...extra, timestamp: at }));
  }
  return chatOf(title, messages, at);
}

/**
 * The messages appear twice, by id in the history and as a list, and both hold the same objects.
 * The last message is the current one; without messages currentId is undefined. The chat's own
 * timestamp is in milliseconds, those of its messages in seconds.
 */
const chatOf = (title: string, messages: Json[], at: number): Json => ({
  title,
  models: [MODEL.id],
  params: {},
  files: [],
  history: {
    messages: Object.fromEntries(messages.map((message) => [message.id, message])),
    currentId: messages.at(-1)?.id,
  },
  messages,
  timestamp: at * 1000,
});

/**
 * Ties both directions at once: the new message names its parent, and the parent, which is changed
 * in place, lists the new id. The message is spread last, so it must not bring an id, parentId or
 * childrenIds of its own, or the two sides would no longer agree.
 */
function link(parent: Json | undefined, message: Json): Json {
  const id = randomUUID();
  if (parent) (parent.childrenIds as string[]).push(id);
  return { id, parentId: parent?.id ?? null, childrenIds: [], ...message };
}
