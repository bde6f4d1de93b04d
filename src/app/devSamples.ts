/*
 * Sample chats and single texts that strain a layout: very long, unbroken, tiny, right to left or
 * made of joined emoji. The rows become list items, and the pinned list is cut from those.
 */
import type { ChatListItem } from '#api/conversations.ts';

/** Texts that break layouts. */

const now = Math.floor(Date.now() / 1000);
/**
 * Timestamps are in whole seconds, counted back from the moment the module loads.
 */
const daysAgo = (days: number) => now - days * 86_400;

/**
 * The range is written by hand and is not worked out from the days.
 */
const ROWS: [title: string, range: string, days: number][] = [
  [
    '为什么在一个光滑的斜面上由静止释放的物块到达底端时的速度只和高度有关而和斜面的倾角以及物块本身的质量都没有关系呢请用动能定理和牛顿第二定律分别证明一遍并说明两种方法各自适用的条件',
    'Today',
    3,
  ],
  [
    'Donaudampfschifffahrtselektrizitätenhauptbetriebswerkbauunterbeamtengesellschaft-pneumonoultramicroscopicsilicovolcanoconiosis-antidisestablishmentarianism',
    'Today',
    3,
  ],
  ['x', 'Today', 3],
  ['👩‍👩‍👧‍👦👨‍🏫👩🏽‍🔬🧑‍🚀🏳️‍🌈👨‍👩‍👧👩‍💻🧑🏿‍🎓', 'Today', 3],
  ['第一行\n\nمرحبا، هذا سطر من اليمين إلى اليسار\n\n第三行', 'Yesterday', 3],
  ['二次函数的顶点', 'Yesterday', 3],
  ['氧化还原反应配平', 'Previous 7 days', 5],
  ['《赤壁赋》文言实词整理', 'Previous 30 days', 12],
];

export const WORST_CASE_CHATS: ChatListItem[] = ROWS.map(([title, time_range, days], place) => {
  const updated_at = daysAgo(days);
  return { id: `worst-case-${place + 1}`, title, time_range, updated_at, created_at: updated_at };
});

/**
 * Takes the first six rows. The suffix keeps ids apart when both lists are on one page.
 */
export const WORST_CASE_PINNED_CHATS: ChatListItem[] = WORST_CASE_CHATS.slice(0, 6).map((chat) => {
  return { ...chat, id: `${chat.id}-pinned`, updated_at: now, pinned: true };
});

export const LONG_EMAIL_SAMPLE =
  'maximiliana.alexandrina.von-und-zu-hohenstein@very-long-school-name.example';

/**
 * Full-width digits, brackets and plus sign, mixed with a plain hyphen.
 */
export const FULL_WIDTH_PHONE_SAMPLE = '（＋８６） １３８　００１３-８０００';

export const LONG_ERROR_SAMPLE =
  '登录没有成功：服务在处理这次请求时遇到了一个没有预料到的问题，已经自动重试了 17 次，每一次都在最后一步被对方拒绝。The upstream identity provider answered with an unexpectedlyextraordinarilylongunbreakablediagnosticidentifierthatnobodyeverwrappedintolines and closed the connection before the handshake was complete. 请稍等几分钟再试；如果问题一直存在，请把下面的编号告诉学校的管理员，并说明你当时正在做什么。Reference: TRN-2026-0000-FFFF-9C41-77AE-0B2D.';
