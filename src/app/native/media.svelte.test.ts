/*
 * Runs the camera, the video recorder, file export and the photo album against scripted plugins,
 * with real canvases, blobs and image decoding. A test scripts the plugin answers it needs, calls
 * the app's function, then checks the file it returns or the order and arguments of the recorded
 * calls. The shell is set back to the web after each test, so no scripted phone is left for the
 * next.
 */
import { afterEach, expect, test } from 'vitest';
import { saveAs } from '#app/native/files.ts';
import {
  recordNativeVideoFile,
  saveNativePhoto,
  showNativePhotoViewer,
  takeNativePhotoFile,
} from '#app/native/media.ts';
import { scriptShell } from '#app/native/scriptedShell.ts';

afterEach(() => void scriptShell({}, 'web'));

const namesOf = (calls: [string, unknown][]) => calls.map(([call]) => call);

function drawnPicture(width: number, height: number): string {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  canvas.getContext('2d')!.fillRect(0, 0, width, height);
  return canvas.toDataURL('image/png');
}

// The longer side is held to 2048: 3024 × 2048 / 4032 = 1536. Smaller photos keep their size. In
// the last row the short side would be 0.68 and must still be one pixel, as a picture can't have a
// height of 0.
test.each([
  [4032, 3024, 2048, 1536],
  [1000, 800, 1000, 800],
  [3000, 1, 2048, 1],
])('a photo of %i × %i comes as a JPEG of %i × %i', async (width, height, ...expected) => {
  const photo = { type: 0, saved: false, webPath: drawnPicture(width, height) };
  scriptShell({ Camera: { takePhoto: photo } });
  const file = await takeNativePhotoFile();
  expect(file).toMatchObject({
    name: expect.stringMatching(/^tarnis-camera-\d+\.jpg$/),
    type: 'image/jpeg',
  });
  const picture = await createImageBitmap(file!);
  expect([picture.width, picture.height]).toEqual(expected);
});

test('a film ends with the message, and the recorder is given back whatever happens', async () => {
  const film = URL.createObjectURL(new Blob(['film'], { type: 'video/quicktime' }));
  const VideoRecorder = {
    initialize: undefined,
    startRecording: undefined,
    stopRecording: { videoUrl: film },
    destroy: undefined,
  };
  const stop = { title: 'Record', message: 'Tap OK' };
  const shell = scriptShell({ VideoRecorder, Dialog: { alert: undefined } });
  const file = await recordNativeVideoFile(stop);
  expect(file!.name).toMatch(/^tarnis-video-\d+\.mov$/);
  expect(await file!.text()).toBe('film');
  expect(namesOf(shell.calls)).toEqual([
    'VideoRecorder.initialize',
    'VideoRecorder.startRecording',
    'Dialog.alert',
    'VideoRecorder.stopRecording',
    'VideoRecorder.destroy',
  ]);

  // No Dialog is scripted this time, so the alert fails and its name appears in the error.
  scriptShell({ VideoRecorder });
  await expect(recordNativeVideoFile(stop)).rejects.toThrow('Dialog.alert');
  expect(namesOf(shell.calls)).toContain('VideoRecorder.destroy');
});

test('a file reaches the phone whole, and its viewer when nobody wants to share it', async () => {
  const MIB = 1024 * 1024;
  const pieces: string[] = [];
  // Decodes each piece by itself, so a piece has to be complete base64 without the data URL's
  // prefix.
  const keep = ({ data }: { data: string | Blob }) => void pieces.push(atob(String(data)));
  const shell = scriptShell({
    Filesystem: {
      // A first export has no old file to delete, and that failure must not stop the writing.
      deleteFile: () => Promise.reject(new Error('No such file')),
      writeFile: (file) => (keep(file), { uri: '' }),
      appendFile: keep,
      getUri: ({ path }) => ({ uri: `file:///cache/${path}` }),
    },
    Share: { canShare: { value: true }, share: () => Promise.reject(new Error('Dismissed')) },
    FileViewer: { openDocumentFromLocalPath: undefined },
  });
  // Eight characters × 262,144 make 2 MiB, which is cut into pieces of 768, 768 and 512 KiB.
  const text = 'abcdefgh'.repeat(MIB / 4);
  await saveAs(text, 'notes.txt');
  expect(pieces).toHaveLength(3);
  // Compared as a boolean, so that a failure does not print two megabytes of text.
  expect(pieces.join('') === text).toBe(true);
  expect(shell.calls.at(-1)).toEqual([
    'FileViewer.openDocumentFromLocalPath',
    { path: 'file:///cache/exports/notes.txt' },
  ]);
});

test('Android keeps pictures in the album that it calls by an id, each under a name of its own', async () => {
  // The album has to be found in spite of the capitals and the spaces around its name.
  const albums = [{ identifier: 'a7', name: ' TARNIS ' }];
  const shell = scriptShell({ Media: { getAlbums: { albums }, savePhoto: {} } });
  expect(await saveNativePhoto('file:///p.png', 'photo.final.png')).toBe(true);
  // The ending goes, the inner dot stays, and a number keeps names apart.
  const fileName = expect.stringMatching(/^photo\.final-\d+$/);
  expect(shell.calls.at(-1)).toEqual([
    'Media.savePhoto',
    { path: 'file:///p.png', albumIdentifier: 'a7', fileName },
  ]);
  expect(await showNativePhotoViewer('blob:https://tarnis.example/1')).toBe(false);
});
