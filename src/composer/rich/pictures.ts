/*
 * Shows pictures whose source may name a file of the composer, and on request takes dropped or
 * pasted image files into the text. The node view looks its address up through `files()`, while
 * inserted files carry their whole content in the source as a data URL.
 */
import type { Editor } from '@tiptap/core';
import Image from '@tiptap/extension-image';
import { Plugin } from '@tiptap/pm/state';
import { IMAGE_UNAVAILABLE_PATH } from '#api/origin.ts';
import { isImageFile, readFileDataUrl } from '#base/files.ts';
import type { ComposerFile } from '#chat/types.ts';

const OWN_FILE = 'data://';

/** Where a picture is found. Sources such as "data://" and an id name one of the files beside the text. */
function addressOf(source: string, files: ComposerFile[]): string {
  if (!source.startsWith(OWN_FILE)) return source;
  const file = files.find(({ id }) => id === source.slice(OWN_FILE.length));
  return file ? String(file.url ?? '') : IMAGE_UNAVAILABLE_PATH;
}

async function insertPictures(editor: Editor, files: File[], position: number) {
  for (const file of files) {
    // A file that can't be read is skipped and the others still go in.
    const src = await readFileDataUrl(file).catch(() => null);
    if (!src || editor.isDestroyed) continue;
    // Reading takes time in which the text may have become shorter, so the position is held within
    // its present end.
    const at = Math.min(position, editor.state.doc.content.size);
    editor.chain().insertContentAt(at, { type: 'image', attrs: { src } }).focus().run();
  }
}

const picturesIn = (files?: FileList) => [...(files ?? [])].filter(isImageFile);

/** Pictures in the text. With `takesFiles` those that are dropped or pasted are put there. */
export const pictures = (files: () => ComposerFile[], takesFiles: boolean) =>
  Image.extend({
    addNodeView:
      () =>
      ({ node: { attrs } }) => {
        const dom = document.createElement('img');
        dom.id = `image:${String(attrs.src).replace(OWN_FILE, '')}`;
        dom.alt = attrs.alt ?? '';
        dom.title = attrs.title ?? '';
        // Calls `files()` at each run, so a later 'data' event on the element finds the address
        // that was missing at first.
        const show = () => (dom.src = addressOf(attrs.src ?? '', files()));
        show();
        // The file has its address by now.
        dom.addEventListener('data', show);
        return { dom };
      },
    addProseMirrorPlugins() {
      const { editor } = this;
      if (!takesFiles) return [];
      return [
        new Plugin({
          props: {
            handleDrop(view, event) {
              const dropped = picturesIn(event.dataTransfer?.files);
              if (!dropped.length) return false;
              const place = view.posAtCoords({ left: event.clientX, top: event.clientY });
              // A drop that matches no place in the text goes to its end.
              void insertPictures(editor, dropped, place?.pos ?? view.state.doc.content.size);
              return true;
            },
            handlePaste(view, { clipboardData }) {
              const pasted = picturesIn(clipboardData?.files);
              // A clipboard that also holds HTML is left to the usual paste, even when picture
              // files come with it.
              if (!pasted.length || clipboardData?.getData('text/html')) return false;
              void insertPictures(editor, pasted, view.state.selection.anchor);
              return true;
            },
          },
        }),
      ];
    },
  }).configure({ allowBase64: takesFiles });
