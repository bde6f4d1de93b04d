/*
 * Puts in two hand-written assistants and further ones from JSON, then a welcome banner and a few
 * mailbox notices. All times are counted back from the moment of seeding, so the content looks
 * equally recent whenever the service is first started.
 */
import { now } from '../base/http.ts';
import { OWN_WORDS } from '../base/ownWords.ts';
import type { Platform } from '../platform.ts';
import type { Notice, StoredModel } from '../records.ts';
import { world } from './world.ts';

/** Assistants that teachers built, a notice for everybody, and something in the mailboxes. */
export function seedHouse({ models, settings, notices }: Platform) {
  // Ninety days ago, in seconds like all times here.
  const at = now() - 90 * 86_400;
  const shared = { is_active: true, access_control: null, created_at: at, updated_at: at };
  // The id also stands in the default pinned models of the settings, so a new id has to be changed
  // there as well.
  models.put({
    ...shared,
    id: 'math-companion',
    owner: 'teacher',
    name: '数学陪练',
    base_model_id: 'Tarnis-Max-v1',
    meta: {
      description: '一步一步陪你解题，只在需要时给提示。',
      tags: [{ name: '数学' }],
      suggestion_prompts: [
        { title: ['解一个方程', '并检查答案'], content: '解方程 2(x - 3) = 10，并检查答案' },
        { title: ['出五道练习', '勾股定理'], content: '出五道勾股定理的练习' },
        { title: ['讲清一个概念', '一元二次方程'], content: '一元二次方程的判别式有什么用？' },
      ],
    },
    params: { system: '你是耐心的数学老师。先问学生的想法，再给一个小提示，不要直接给出答案。' },
  });
  models.put({
    ...shared,
    id: 'english-companion',
    owner: 'teacher',
    name: 'English Companion',
    base_model_id: 'Tarnis-Standard-v1',
    meta: {
      description: 'Corrects gently and always gives you one more sentence to try.',
      tags: [{ name: 'English' }],
      suggestion_prompts: [
        {
          title: ['Present perfect', 'or simple past?'],
          content: 'When do I use the present perfect?',
        },
        {
          title: ['Practise with me', 'five short questions'],
          content: 'Give me practice on the present perfect',
        },
      ],
    },
    params: { system: 'You are a friendly English teacher. Correct mistakes briefly and kindly.' },
  });

  // These records come without is_active and updated_at: each is switched on, and its creation
  // counts as its last update.
  for (const model of world<Omit<StoredModel, 'is_active' | 'updated_at'>[]>('assistants')) {
    models.put({ ...model, is_active: true, updated_at: model.created_at });
  }

  // This replaces the whole list of banners and goes past the checks that a form's values get, so
  // the entry must have every field of a banner.
  settings.write('banners', [
    {
      id: 'welcome',
      type: 'info',
      title: '',
      content: OWN_WORDS.welcome[0],
      dismissible: true,
      timestamp: now() - 2 * 86_400,
    },
  ]);

  // Two fields are only for seeding: hours is the age of the notice, and read tells whether it has
  // been opened. Neither is stored.
  const list: (Pick<Notice, 'owner' | 'source' | 'category' | 'title' | 'text' | 'link'> & {
    hours: number;
    read?: boolean;
  })[] = [
    {
      owner: 'student',
      source: 'learning',
      category: 'task',
      title: '新任务：浮力练习单',
      text: '陈雨桐老师布置了新任务，点开看要求和截止时间。',
      link: '/classroom',
      hours: 48,
    },
    {
      owner: 'student',
      source: 'engagement',
      category: 'weekly_summary',
      title: '上周你学习了 4 天',
      text: '比前一周多了 40 分钟。',
      link: '/learning-report',
      hours: 70,
      read: true,
    },
    {
      owner: 'teacher',
      source: 'learning',
      category: 'task',
      title: '八年级（3）班有 5 份作业待批改',
      text: '浮力练习单已经收齐大半。',
      link: '/classroom',
      hours: 3,
    },
    {
      owner: 'newcomer',
      source: 'engagement',
      category: 'system',
      title: 'Welcome to Tarnis',
      text: 'Ask a question, or keep your first mistake in the wrongbook.',
      link: '/',
      hours: 60,
    },
  ];
  // The position makes the id, so a row put in between shifts the ids after it. The second entry
  // becomes "notice-1", 70 hours or 252,000 seconds old, and read at the moment it was created.
  // Entries without read get null and stay unread.
  for (const [index, { hours, read, ...notice }] of list.entries()) {
    const created_at = now() - hours * 3600;
    notices.put({
      ...notice,
      id: `notice-${index}`,
      created_at,
      read_at: read ? created_at : null,
    });
  }
}
