import { copyToClipboard } from '#components/common/clipboard.ts';

/** Several buttons copy parts of one text. A tick stands on the one that did so last, for a moment. */
export class CopyMark {
  key = $state('');
  #timer: ReturnType<typeof setTimeout> | undefined;

  async copy(key: string, text: string, formatted = false) {
    if (!(await copyToClipboard(text, null, formatted))) return;
    this.key = key;
    clearTimeout(this.#timer);
    this.#timer = setTimeout(() => (this.key = ''), 1500);
  }
}
