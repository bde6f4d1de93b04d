/*
 * Yields the figures for chats: opening a long one beside a short one, heap growth, work while
 * typing, and dropped frames. One page runs through them in turn, and its newcomer owns the stored
 * chats. Those are written straight into the platform behind the running service, and `visit` then
 * reaches them by a link inside the client. Because the page is not loaded anew between figures,
 * what one leaves in memory is there for the next. `askMuch` leaves the focus in the message
 * field, which the typing that follows relies on.
 */
import type { Browser, CDPSession, Page } from 'playwright-core';
import { createChat } from '../../service/answers/chats.ts';
import type { Platform } from '../../service/platform.ts';
import { longProse } from '../../src/gallery/contentSamples.ts';
import { startClient } from './client.ts';
import type { Figure } from './figure.ts';
import { droppedShare, workPerPicture } from './mainThread.ts';

/** A page of the client, and words by which one sees that it is there. */
interface Place {
  path: string;
  words: string;
}

const home: Place = { path: '/', words: '今天想攻克什么？' };

/** Stores a chat of so many messages. */
function storeChat(platform: Platform, owner: string, length: number): Place {
  // The count of stored chats makes these words differ from chat to chat. Otherwise `visit` could
  // find them in the chat still on the screen and stop too early.
  const words = `到这里一共 ${length} 条，编号 ${platform.chats.count()}。`;
  // One unbranched chain: the first message has no parent, the last no children. Even places ask
  // and odd ones answer, so 20 messages end with the answer at place 19, which carries the words.
  const messages = Array.from({ length }, (_, place) => ({
    id: `${place}`,
    parentId: place ? `${place - 1}` : null,
    childrenIds: place + 1 < length ? [`${place + 1}`] : [],
    timestamp: 1_790_000_000 + place,
    ...(place % 2
      ? { role: 'assistant', done: true, content: `${longProse(600)}\n\n${words}` }
      : { role: 'user', content: `第 ${place} 个问题` }),
  }));
  const history = {
    messages: Object.fromEntries(messages.map((message) => [message.id, message])),
    currentId: `${length - 1}`,
  };
  const chat = { title: words, models: ['Tarnis-Max-v1'], history, messages };
  return { path: `/dialogue/${createChat(platform, owner, chat).id}`, words };
}

/** Follows a link, and gives the milliseconds until the words can be read. */
const visit = (page: Page, { path, words }: Place) =>
  page.evaluate(
    async ([path, words]) => {
      const nextFrame = () => new Promise(requestAnimationFrame);
      // The client must handle this link itself, since a full load would destroy the context in
      // which this function runs. The click is dispatched at once, so the link can go right after
      // it.
      const link = document.createElement('a');
      link.href = path;
      document.body.append(link);
      const start = performance.now();
      link.click();
      link.remove();
      while (!document.querySelector('main')?.textContent.includes(words)) await nextFrame();
      // A frame's callbacks run before it is drawn, so the words found in one callback are on the
      // screen only by the next.
      await nextFrame();
      return performance.now() - start;
    },
    [path, words],
  );

/** The quickest of many visits is the one that other programs disturbed least. */
async function openingFigure(page: Page, store: (length: number) => Place): Promise<Figure> {
  const times = { 20: Infinity, 1000: Infinity };
  // The sizes take turns, so that a slow spell of the machine touches both. Each visit gets a
  // newly stored chat, so none is opened twice.
  for (let run = 0; run < 10; run++)
    for (const length of [20, 1000] as const) {
      times[length] = Math.min(times[length], await visit(page, store(length)));
      await page.waitForTimeout(200);
    }
  const name = 'opening a chat of 1,000 messages beside one of 20';
  // With 60 ms for the short chat, the long one may take 90 ms: a ratio equal to the limit still
  // passes.
  return { name, ratio: times[1000] / times[20], limit: 1.5 };
}

/**
 * Both readings are taken on the same page, the start page, so their difference comes from what
 * was visited in between.
 */
async function heapAtHome(page: Page, session: CDPSession) {
  await visit(page, home);
  // What waits for an idle moment lets go of what it holds.
  await page.waitForTimeout(2000);
  // Without this, garbage not yet collected would count as memory in use.
  await session.send('HeapProfiler.collectGarbage');
  return (await session.send('Runtime.getHeapUsage')).usedSize;
}

async function heapFigure(page: Page, store: (length: number) => Place): Promise<Figure> {
  const session = await page.context().newCDPSession(page);
  const before = await heapAtHome(page, session);
  // Twenty different chats: if each left something behind, the sum would show. From 20 MB the heap
  // may grow to 22 MB.
  for (let chat = 0; chat < 20; chat++) await visit(page, store(100));
  const ratio = (await heapAtHome(page, session)) / before;
  return { name: 'the heap after 20 chats beside the one before', ratio, limit: 1.1 };
}

/** Asks for a long answer, and waits until it fills the screen. */
async function askMuch(page: Page) {
  await visit(page, home);
  await page.getByRole('textbox').fill('写得很长，讲讲丝绸之路');
  await page.getByRole('button', { name: '发送消息' }).click();
  // This heading belongs to the answer, so it has grown that far while the rest still arrives.
  // `exact` keeps a heading such as "12" from matching.
  await page.getByRole('heading', { name: '2', exact: true }).waitFor();
  // `type` presses keys without naming a field, so they go wherever the focus is.
  await page.getByRole('textbox', { name: '发送消息' }).focus();
}

/**
 * The pause follows each key, so 30 keys at 40 ms take at least 1.2 seconds.
 */
async function type(page: Page, keys: number, pause: number) {
  for (let key = 0; key < keys; key++) {
    await page.keyboard.press('a');
    await page.waitForTimeout(pause);
  }
}

async function scroll(page: Page) {
  // The wheel acts on what lies under the mouse, here near the middle of the window.
  await page.mouse.move(640, 400);
  // Six steps up and six down, 720 pixels each way, so that it ends about where it began.
  for (const step of [-1, -1, -1, -1, -1, -1, 1, 1, 1, 1, 1, 1]) {
    await page.mouse.wheel(0, step * 120);
    await page.waitForTimeout(60);
  }
}

/** On a computer a third as fast. Of several runs the least disturbed one counts. */
async function* droppedFigures(browser: Browser, page: Page): AsyncGenerator<Figure> {
  const session = await page.context().newCDPSession(page);
  const acts = { types: () => type(page, 15, 100), scrolls: () => scroll(page) };
  for (const [name, act] of Object.entries(acts)) {
    let least = Infinity;
    for (let run = 0; run < 7; run++) {
      await askMuch(page);
      // Slowed only once the answer is growing, and set back after the act, so that `askMuch` runs
      // at full speed in each round.
      await session.send('Emulation.setCPUThrottlingRate', { rate: 3 });
      least = Math.min(least, await droppedShare(browser, page, act));
      await session.send('Emulation.setCPUThrottlingRate', { rate: 1 });
    }
    yield {
      name: `frames dropped on a slow computer while one ${name} beside a growing answer, of a third`,
      ratio: least * 3,
      limit: 1,
    };
  }
}

/** Of the work for each picture while someone types, what nine of ten stay below, beside a frame. */
async function typingRatio(browser: Browser, page: Page) {
  const runs: number[] = [];
  // The caller must have put the focus in a field. The runs are not separated by clearing, so each
  // types on behind the letters of the last.
  for (let run = 0; run < 5; run++) {
    const pictures = await workPerPicture(browser, page, () => type(page, 30, 40));
    // Of 50 pictures this takes index 45 of the sorted ones, so a few outliers do not decide the
    // run.
    runs.push(pictures.toSorted((a, b) => a - b)[Math.floor(pictures.length * 0.9)]);
  }
  // A frame lasts about 16.7 ms, so 8.3 ms of work gives 0.5.
  return Math.min(...runs) / (1000 / 60);
}

async function typingFigure(browser: Browser, page: Page): Promise<Figure> {
  await askMuch(page);
  const name = 'work for a picture while one types into a growing answer, beside a frame';
  return { name, ratio: await typingRatio(browser, page), limit: 1 };
}

async function longMessageFigure(browser: Browser, page: Page): Promise<Figure> {
  await visit(page, home);
  await page.getByRole('textbox').fill(longProse(20_000));
  // `press` also focuses the field, and the caret goes to the end, where the letters of
  // `typingRatio` are then added.
  await page.locator('#tn-chat-input[contenteditable]').press('ControlOrMeta+End');
  const name =
    'work for a picture while one writes on a message of 20,000 characters, beside a frame';
  return { name, ratio: await typingRatio(browser, page), limit: 1 };
}

export async function* chatFigures(browser: Browser): AsyncGenerator<Figure> {
  // A fast model: 800 characters a second.
  const { address, platform, close } = await startClient({ control: true, pace: 240 });
  const page = await browser.newPage({
    baseURL: address,
    locale: 'zh-CN',
    viewport: { width: 1280, height: 900 },
  });
  // Nobody is shown around here.
  await page.addInitScript(() => localStorage.setItem('tarnis.tour.done', '1'));
  try {
    // Requests made through the page share its cookies, so whatever this answer sets there holds
    // for the visits too.
    const newcomer = await page.request.post('/tarnis/control/newcomer');
    const { account } = await newcomer.json();
    const store = (length: number) => storeChat(platform, account.id, length);
    await page.goto('/');
    // The client must be running before the first `visit`, which relies on it to follow links.
    await page.getByRole('textbox').waitFor();
    yield await openingFigure(page, store);
    yield await heapFigure(page, store);
    yield await typingFigure(browser, page);
    yield await longMessageFigure(browser, page);
    yield* droppedFigures(browser, page);
  } finally {
    await page.close();
    await close();
  }
}
