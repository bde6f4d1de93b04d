import { mount, tick, unmount } from 'svelte';
import MessageList from '#chat/messages/MessageList.svelte';
import type { MessageTree } from '#chat/types.ts';
import { katexForceRender } from '#content/growing/renderSchedule.ts';
import { pictureToPdf } from '#documents/pdfPicture.ts';

/** Milliseconds without a change after which the page counts as complete, and the most to wait for it. */
const QUIET = 500;
const LONGEST = 10_000;

/** Resolves once nothing changes any more: formulas, diagrams and pictures are there. */
async function settled(element: HTMLElement) {
  const changes = new MutationObserver(() => (changed = performance.now()));
  const end = performance.now() + LONGEST;
  let changed = performance.now();
  changes.observe(element, { childList: true, subtree: true, attributes: true });
  const isLoading = () => {
    const pictures = [...element.querySelectorAll('img')];
    // Out of sight, they would never come.
    for (const picture of pictures) if (picture.loading === 'lazy') picture.loading = 'eager';
    return pictures.some(({ complete }) => !complete) || element.querySelector('[aria-busy=true]');
  };
  while (performance.now() < end && (isLoading() || performance.now() < changed + QUIET))
    await new Promise((resolve) => setTimeout(resolve, 50));
  changes.disconnect();
}

/** What a click opens, besides what a model thought and looked up. */
const FOLDED =
  '.tn-citation-disclosure[aria-expanded=false], details:not([open], [data-type]) > summary';

/** Paper doesn't unfold: sources, hints and solutions must be there, also those within others. */
async function unfold(element: HTMLElement) {
  for (let depth = 0; depth < 5; depth++) {
    for (const folded of element.querySelectorAll<HTMLElement>(FOLDED)) folded.click();
    await tick();
  }
}

let earlier: Promise<unknown> = Promise.resolve();

/** A chat as a PDF that looks like the page. One is drawn at a time. */
export function drawChatPdf(chat: { id: string; title: string; history: MessageTree }) {
  const drawn = earlier.then(() => draw(chat));
  earlier = drawn.catch(() => {});
  return drawn;
}

async function draw({ id, title, history }: { id: string; title: string; history: MessageTree }) {
  const target = document.createElement('div');
  target.id = 'full-messages-container';
  target.className = 'tn-paper';
  target.inert = true;
  document.body.append(target);
  const props = {
    chatId: `chat-preview-${id}`,
    history,
    messagesCount: null,
    readOnly: true,
    editCodeBlock: false,
  };
  const list = mount(MessageList, { target, props });
  katexForceRender.set(true);
  try {
    await tick();
    await unfold(target);
    await settled(target);
    const isDark = document.documentElement.classList.contains('dark');
    return await pictureToPdf(target, {
      title,
      background: isDark ? '#000000' : '#ffffff',
      parts: '.tn-message-row, .tn-markdown > *',
    });
  } finally {
    katexForceRender.set(false);
    await unmount(list);
    target.remove();
  }
}
