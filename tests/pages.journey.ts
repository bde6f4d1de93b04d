/*
 * Goes through a table of pages and runs the same audit on each, with one test for every entry. An
 * entry names an address and a text to be seen there and, where needed, the person, things to
 * open, and steps to take first. Those steps bring up states that the address alone doesn't reach,
 * such as a chosen class, a lost service or a freshly shared chat. The audit returns a list of
 * findings, and a page passes when that list is empty.
 */
import { expect, test, type Page } from '@playwright/test';
import { audit, type Visit } from './audit.ts';
import { chatOn } from './chat.ts';

/**
 * Accounts used by many visits. Some entries name a person by a short word such as principal
 * instead of an address.
 */
const student = 'student@tarnis.local';
const teacher = 'teacher@tarnis.local';
const admin = 'admin@tarnis.local';
/**
 * Finds the button by its Chinese name, so it serves only visits in that language.
 */
const openSidebar = (page: Page) => page.getByRole('button', { name: '展开侧边栏' }).click();

async function loseService(page: Page) {
  // As long as the service answers, the page leads away from itself.
  await expect(page).not.toHaveURL('/unavailable');
  // Answers every call to the service with 503. The page's own address doesn't match the pattern,
  // so the page itself still loads.
  await page.route('**/tarnis/**', (route) => route.fulfill({ status: 503 }));
  // Opened a second time, because the first visit led away while the service was still answering.
  await page.goto('/unavailable');
}

/**
 * Makes the link to share during the visit, since its id is known only once the service has
 * answered. The requests carry the cookies of the page, so the list is that of the signed-in
 * person.
 */
async function openShared(page: Page) {
  const chats = '/tarnis/platform/v2/conversations/';
  const list: { id: string; title: string }[] = await (await page.request.get(chats)).json();
  // Needs a chat with exactly this title among those of the person; if there is none, taking the
  // id from undefined throws and the visit fails.
  const { id } = list.find(({ title }) => title === '解方程 3x + 5 = 20')!;
  const shared = await (await page.request.post(`${chats}${id}/share`)).json();
  // Leaves the address in the table for the one just made. That address only gives the visit its
  // name and its starting point.
  await page.goto(`/share/dialogue/${shared.id}`);
}

/**
 * One question that asks for tables, code, formulas, diagrams, tools and a picture together, so
 * that a single answer brings them all onto the page for the audit.
 */
const everything =
  '查一下资料来源，用表格、代码、公式、流程图、统计图说明光合作用，调用工具，运行代码，配图，想清楚';

/** Every page that exists, with all that opens on it. A new page joins with a line. */
const pages: Visit[] = [
  { at: '/access', shows: '登录', refuses: /identity\/me/ },
  { at: '/download', shows: '推荐的安装方式', refuses: /identity\/me|latest\.json/ },
  { at: '/terms', shows: '协议概述', refuses: /identity\/me/ },
  { at: '/privacy', shows: '信息收集', refuses: /identity\/me/ },
  { at: '/no/such/page', as: student, shows: '这里还没有被画进地图' },
  { at: '/edu', as: student, shows: '教务工作台由校长和受委托的老师使用' },
  { at: '/edu?desk=accounts', as: 'principal', shows: '李子墨', opens: ['停用 李子墨'] },
  { at: '/family', as: 'parent', shows: '陈雨桐' },
  { at: '/classroom', as: student, shows: '加入课堂' },
  { at: '/classroom/yunshan-8-3', as: teacher, shows: '需要关注的学生', opens: ['管理'] },
  { at: '/classroom/yunshan-8-3?tab=tasks', as: student, shows: '我的课堂任务' },
  { at: '/classroom/yunshan-8-3?tab=students', as: teacher, shows: '学生档案' },
  { at: '/classroom/yunshan-8-3?tab=mastery', as: teacher, shows: '全班薄弱点' },
  { at: '/classroom/yunshan-8-3?tab=notifications', as: teacher, shows: '发过的通知' },
  { at: '/exam?exam=exam-pythagoras', as: student, shows: '满分 100 分' },
  {
    at: '/exam?id=exam-pythagoras',
    as: teacher,
    // The report has no address of its own in this visit, so it is opened by a click. The first
    // match is taken because the name may occur more than once.
    first: (page) => page.getByRole('button', { name: '全班报告' }).first().click(),
    shows: '老师复核',
    opens: ['重命名考试'],
  },
  { at: '/wrongbook', as: student, shows: '选择错题本', opens: ['创建错题本', '更多操作'] },
  {
    at: '/wrongbook/7?panel=items',
    as: student,
    // The click waits for this button and fails the visit if it never comes. The other panels of
    // this book begin the same way.
    first: (page) => page.getByRole('button', { name: '跳过' }).click(),
    shows: '有人说辛亥革命成功了',
    opens: ['删除'],
  },
  {
    at: '/wrongbook/7?panel=review',
    as: student,
    first: (page) => page.getByRole('button', { name: '跳过' }).click(),
    shows: '道错题待复习',
  },
  {
    at: '/wrongbook/7?panel=import',
    as: student,
    first: (page) => page.getByRole('button', { name: '跳过' }).click(),
    shows: '资料库',
  },
  {
    at: '/wrongbook/7?panel=extract',
    as: student,
    first: (page) => page.getByRole('button', { name: '跳过' }).click(),
    shows: 'AI 错题整理',
  },
  { at: '/mobile/wrongbook-capture', as: student, shows: '拍下作业或试卷' },
  {
    at: '/teaching/wrongbook',
    as: teacher,
    // The order matters: the class is chosen first, and the student's button is looked for only
    // after that.
    first: async (page) => {
      // Chosen by its id, the same one that the classroom addresses above contain.
      await page.getByLabel('课堂').selectOption('yunshan-8-3');
      await page.getByRole('button', { name: '李子墨' }).click();
    },
    shows: '老师点评',
  },
  { at: '/unavailable', first: loseService, shows: '整张地图还没展开', refuses: /./ },
  { at: '/?waiting', as: 'pending@tarnis.local', shows: '账号等待激活' },
  { at: '/?renewing', as: 'renew@tarnis.local', shows: '先换一个新密码' },
  { at: '/?shared', as: student, first: openShared, shows: '解方程 3x + 5 = 20' },
  { at: '/settings/account', as: student, shows: '账号', opens: ['修改 密码', '删除账号'] },
  { at: '/settings/audio', as: student, shows: '朗读' },
  { at: '/settings/about', as: student, shows: '关于' },
  { at: '/settings/general', as: admin, shows: '通用' },
  { at: '/settings/interface', as: admin, shows: '界面' },
  { at: '/settings/data_controls', as: admin, shows: '导出' },
  { at: '/notifications-center', as: student, shows: '课堂、作业和系统通知' },
  { at: '/notifications-center?tab=teaching', as: student, shows: '标为已读', opens: ['删除'] },
  { at: '/notifications-center?tab=engagement', as: student, shows: '提醒' },
  {
    at: '/notifications-center?tab=community',
    as: student,
    shows: '回复了你的评论',
    opens: ['Emma Zhao这条通知的操作'],
  },
  {
    at: '/community',
    as: student,
    shows: '科学展还没开始',
    opens: ['发布动态', '更多操作', '删除'],
  },
  { at: '/community/profile/student', as: student, shows: '会做的题要讲得出来', opens: ['删除'] },
  {
    at: '/community/publish',
    as: student,
    shows: '可以不选',
    opens: ['添加图片', '通知谁 可以不选'],
  },
  {
    at: '/community/publish/privacy',
    as: student,
    // The expression matches only the beginning of the name, so more text may follow in the label.
    // The text that the visit waits for belongs to this choice.
    first: (page) => page.getByRole('radio', { name: /^选中的人/ }).click(),
    shows: '全选',
  },
  { at: '/preview?user=student&avatar=1', as: student, shows: '保存' },
  {
    at: '/mobile/me',
    as: student,
    only: 'phone',
    shows: '拍照录错题',
    opens: ['主题 跟随系统', '退出登录'],
  },
  {
    at: '/mobile/me?language',
    as: student,
    only: 'phone',
    // Switches the language with two clicks. The expected text is English, so the visit also shows
    // that the change took effect without a reload by the test.
    first: async (page) => {
      await page.getByRole('button', { name: '语言' }).click();
      await page.getByRole('button', { name: 'English' }).click();
    },
    shows: 'Sign out',
  },
  {
    at: '/mobile/me/profile',
    as: student,
    only: 'phone',
    shows: '用户名',
    opens: ['姓名 李子墨', '地区 还没设置'],
  },
  { at: '/mobile/me/account/phone', as: student, only: 'phone', shows: '还没有绑定手机号' },
  { at: '/mobile/me/account/delete', as: student, only: 'phone', shows: '可能保留的内容' },
  {
    at: '/knowledge',
    as: teacher,
    shows: '八年级（3）班班务',
    opens: ['更多选项', '更多选项 > 删除'],
  },
  { at: '/knowledge/create', as: teacher, shows: '这个知识库关于什么？' },
  {
    at: '/knowledge/maths-8',
    as: teacher,
    shows: '一次函数.md',
    opens: ['访问权限', '更多', '添加内容', '添加内容 > 添加文字', '添加内容 > 同步文件夹'],
  },
  { at: '/control', as: admin, shows: '重点事项' },
  { at: '/control/analytics', as: admin, shows: '每日消息', opens: ['Tarnis Max'] },
  {
    at: '/control/settings/general',
    as: admin,
    // Brings as much of the form into view as possible before the audit looks at it.
    first: async (page) => {
      for (const name of ['SMTP', '启用批量注册模式（适合学校）', '限制 API 密钥能访问的接口'])
        await page.getByRole('switch', { name }).click();
      await page.getByText('高级设置').click();
      // -1 stands for a session that never ends, and the page answers with the warning that this
      // visit expects.
      await page.getByLabel('登录保持多久').fill('-1');
    },
    shows: '注意：永不过期可能带来安全风险。',
  },
  {
    at: '/control/settings/documents',
    as: admin,
    // The option is found by its value or its label. It is picked before the audit, so the page is
    // looked at with this engine chosen.
    first: (page) => page.getByLabel('嵌入模型引擎').selectOption('cloud'),
    shows: '危险操作',
    opens: ['删除'],
  },
  { at: '/control/settings/interface', as: admin, shows: '自动生成标题' },
  { at: '/control/settings/db', as: admin, shows: '导出用户名单' },
  {
    at: '/control/settings/models',
    as: admin,
    shows: 'Tarnis Standard',
    opens: ['更多选项', '添加连接', '设置模型'],
  },
  { at: '/control/tarnis', as: admin, shows: '创建学校', opens: ['删除东校区'] },
  {
    at: '/control/tarnis?tab=members',
    as: admin,
    // Without a chosen class there are no members to list. The option is picked by the id
    // yunshan-8-3, while the heading shows the class by its name.
    first: (page) => page.locator('#selected-class').selectOption('yunshan-8-3'),
    shows: '班级成员 · 八年级（3）班',
    opens: ['移除'],
  },
  { at: '/control/tarnis?tab=inspect', as: admin, shows: '模拟操作' },
  { at: '/control/tarnis?tab=resources', as: admin, shows: '考试与监考' },
  { at: '/control/tarnis?tab=templates', as: admin, shows: '模板不能修改' },
  {
    at: '/studio/models/create',
    as: admin,
    // Unfolds the part with the parameters, where the expected max_tokens stands.
    first: (page) => page.getByRole('button', { name: '显示' }).click(),
    shows: 'max_tokens',
    opens: ['访问权限'],
  },
  {
    at: '/control/users/overview',
    as: admin,
    shows: '最近活跃',
    opens: ['添加用户'],
  },
  { at: '/lab', as: admin, shows: '开始新对话' },
  { at: '/lab/completions', as: admin, shows: '续写' },
  {
    at: '/',
    as: student,
    first: openSidebar,
    shows: '解方程 3x + 5 = 20',
    opens: [
      '李子墨的账号',
      '李子墨的账号 > 更新状态',
      '李子墨的账号 > 键盘快捷键',
      '搜索',
      '创建文件夹',
      '对话菜单',
      '对话菜单 > 删除',
      '对话菜单 > 分享',
      '添加文件和工具',
      'Tarnis Max',
      '更多 打开全部导航',
      '对话历史',
    ],
  },
  {
    at: '/?lang=en-US',
    as: 'new@tarnis.local',
    // The address asks for English, so the button has its English name here and the shared helper
    // for the sidebar wouldn't find it.
    first: (page) => page.getByRole('button', { name: 'Open Sidebar' }).click(),
    shows: 'Solve',
  },
  {
    at: '/?models=Tarnis-Max-v1',
    as: 'parent@tarnis.local',
    // The expected text is part of the answer, so the visit goes on only once some of it has
    // arrived.
    first: (page) => chatOn(page).ask(everything),
    shows: '为什么大棚里',
    opens: ['重新生成', '对话菜单', 'average.py'],
  },
  { at: '/homework', as: admin, shows: '要批改的作业' },
  { at: '/homework?', as: student, shows: '作业批改由校长和管理员使用' },
  { at: '/quiz', as: admin, shows: '测验预览' },
  { at: '/learning-report', as: student, shows: '薄弱知识点' },
  { at: '/practice', as: student, shows: '已掌握' },
  {
    at: '/practice?',
    as: student,
    // Starts the exercise, so this visit looks at the questions, while the entry before it looks
    // at the page as it opens.
    first: (page) => page.getByRole('button', { name: '开始练习' }).click(),
    shows: '提交练习',
  },
  { at: '/projects', as: student, shows: '期中错题攻坚', opens: ['创建项目', '删除项目'] },
  {
    at: '/project/project-homework',
    as: student,
    shows: '整式乘法与因式分解',
    opens: ['删除项目', '更多'],
  },
];

// The address becomes the title of the test, and Playwright refuses two equal titles in a file.
// That is why a second visit to one page carries a bare question mark or an extra parameter:
// /homework and /homework? are the same page for two people.
for (const visit of pages)
  test(`${visit.at} is there for everybody`, async ({ page }) => {
    // Compared with an empty list instead of counted, so that a failing test prints what was
    // found. Each page is a test of its own, and a failure on one doesn't keep the others from
    // being looked at.
    expect(await audit(page, visit)).toEqual([]);
  });
