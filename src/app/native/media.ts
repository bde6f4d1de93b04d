/*
 * Takes photos and films with the phone's camera, shows pictures in the phone's own viewer and
 * saves them to its gallery, all through Capacitor plugins. Each exported function asks
 * isNativeShell first and imports its plugin only afterwards, so a browser doesn't load one. A
 * capture comes back as an address, which is fetched into a Blob and returned as a File; photos
 * are drawn anew on the way. The errors thrown here carry translated text, which is loaded only
 * when one is needed.
 */
import { get } from 'svelte/store';
import { recordNativeAuditEvent } from '#app/native/auditLog.ts';
import { nativeAlert, nativeHaptic } from '#app/native/bridge.ts';
import { getNativePlatform, isNativeShell, loadableFile } from '#app/native/platform.ts';

/** Pictures and films of the phone. In a browser all of these answer null or false. */

const texts = async () => get((await import('#locales/i18n.ts')).i18n);

const LONGEST_SIDE = 2048;

/** A photo taken now, drawn anew: it carries nothing but the picture. Null when there is none. */
export async function takeNativePhotoFile(): Promise<File | null> {
  if (!isNativeShell()) return null;
  const { Camera, CameraDirection, EncodingType } = await import('@capacitor/camera');
  const { webPath, uri } = await Camera.takePhoto({
    quality: 90,
    targetWidth: LONGEST_SIDE,
    correctOrientation: true,
    encodingType: EncodingType.JPEG,
    cameraDirection: CameraDirection.Rear,
    saveToGallery: false,
    includeMetadata: false,
    editable: 'no',
    presentationStyle: 'fullscreen',
  });
  // webPath comes first because it is the form that the page can fetch. A rejection of takePhoto
  // isn't caught here, so null means only that the answer held no address.
  const address = webPath || uri;
  if (!address) return null;
  const response = await fetch(address);
  const { status } = response;
  if (!response.ok)
    throw new Error((await texts()).t('Unable to read captured photo ({{status}})', { status }));
  const blob = await redraw(await response.blob());
  return new File([blob], `tarnis-camera-${Date.now()}.jpg`, { type: 'image/jpeg' });
}

/**
 * The pixels go onto a canvas and are encoded again, so whatever else the original file held, such
 * as EXIF data, stays behind.
 */
async function redraw(photo: Blob): Promise<Blob> {
  const image = new Image();
  image.src = URL.createObjectURL(photo);
  // The object URL has to last until the picture is decoded and drawn. It is revoked on failure
  // too, or the browser would go on holding the photo in memory.
  try {
    await image.decode().catch(async () => {
      throw new Error((await texts()).t('Unable to decode captured photo'));
    });
    const { naturalWidth, naturalHeight } = image;
    // A photo of 4096 × 3072 gets the scale 0.5 and becomes 2048 × 1536. The cap of 1 keeps
    // smaller pictures at their own size.
    const scale = Math.min(1, LONGEST_SIDE / Math.max(naturalWidth, naturalHeight));
    const canvas = document.createElement('canvas');
    // A very thin picture could round down to nothing: 10000 × 2 would be 0 high, and an empty
    // canvas yields no blob.
    canvas.width = Math.max(1, Math.round(naturalWidth * scale));
    canvas.height = Math.max(1, Math.round(naturalHeight * scale));
    const pen = canvas.getContext('2d');
    if (!pen) throw new Error((await texts()).t('Unable to prepare captured photo'));
    pen.drawImage(image, 0, 0, canvas.width, canvas.height);
    const drawn = await new Promise<Blob | null>((done) => canvas.toBlob(done, 'image/jpeg', 0.9));
    if (!drawn) throw new Error((await texts()).t('Unable to sanitize captured photo'));
    return drawn;
  } finally {
    URL.revokeObjectURL(image.src);
  }
}

/** A film that begins at once and ends when the person closes the phone's own message. */
export async function recordNativeVideoFile(stop: {
  title: string;
  message: string;
}): Promise<File | null> {
  if (!isNativeShell()) return null;
  const { VideoRecorder, VideoRecorderCamera, VideoRecorderQuality } =
    await import('@capacitor-community/video-recorder');
  // The camera is set up inside the try, so destroy also runs when initialize or startRecording
  // fails.
  try {
    await VideoRecorder.initialize({
      camera: VideoRecorderCamera.BACK,
      quality: VideoRecorderQuality.MAX_720P,
      autoShow: true,
      // By itself it would lie behind the page, which nobody sees through.
      previewFrames: [{ id: 'page', stackPosition: 'front', width: 'fill', height: 'fill' }],
    });
    await VideoRecorder.startRecording();
    // Recording goes on for as long as this promise is pending. If it rejects, stopRecording is
    // skipped and no film is returned.
    await nativeAlert({ ...stop, buttonTitle: 'OK' });
    const { videoUrl } = await VideoRecorder.stopRecording();
    return videoUrl ? await readVideo(videoUrl) : null;
  } finally {
    // A failure here is swallowed so that it can't replace the film or the error that came first.
    await VideoRecorder.destroy().catch(() => {});
  }
}

async function readVideo(url: string): Promise<File> {
  // If the fetch of the converted address rejects, the address is tried as the recorder gave it; a
  // second rejection reaches the caller.
  const response = await fetch(loadableFile(url)).catch(() => fetch(url));
  const film = await response.blob();
  const type = film.type || 'video/mp4';
  // The film matters more than its entry in the log, so a failing record is ignored.
  await recordNativeAuditEvent('video_recorded', { type }).catch(() => false);
  const ending = type.includes('quicktime') ? 'mov' : 'mp4';
  return new File([film], `tarnis-video-${Date.now()}.${ending}`, { type });
}

export interface ViewerImage {
  url: string;
  title?: string;
}

/**
 * Accepts web, file and base64 image addresses, and those of Capacitor's local file path.
 * "data:image/png;base64," passes, while "data:text/plain," doesn't.
 */
const isViewable = ({ url }: ViewerImage) =>
  /^\s*(https?:|file:|data:image\/[^;,]+;base64,)/i.test(url) || url.includes('/_capacitor_file_');

/** False where the phone has no viewer for the pictures: the caller then shows its own. */
export async function showNativePhotoViewer(
  images: string | ViewerImage[],
  startFrom = 0,
): Promise<boolean> {
  if (!isNativeShell()) return false;
  const list = (typeof images === 'string' ? [{ url: images }] : images).filter(({ url }) => url);
  // One picture that the viewer can't take sends the whole set back to the caller.
  if (list.length === 0 || !list.every(isViewable)) return false;
  const { PhotoViewer } = await import('@capacitor-community/photoviewer');
  const answer = await PhotoViewer.show({
    images: list,
    mode: list.length > 1 ? 'slider' : 'one',
    startFrom,
    options: { share: true, title: true, backgroundcolor: 'black' },
  });
  return Boolean(answer.result);
}

const ALBUM = 'Tarnis';

/** Android files pictures in albums, by their ids. */
async function findAlbum(): Promise<string> {
  const { Media } = await import('@capacitor-community/media');
  const find = async () =>
    (await Media.getAlbums()).albums.find(
      ({ name }) => name.trim().toLowerCase() === ALBUM.toLowerCase(),
    );
  // A new album is searched for again because its identifier is taken from the list. An error in
  // creating it is ignored, since the second search decides.
  let album = await find();
  if (!album) {
    await Media.createAlbum({ name: ALBUM }).catch(() => {});
    album = await find();
  }
  if (album) return album.identifier;
  const name = ALBUM;
  throw new Error((await texts()).t('Unable to create or find the {{name}} media album', { name }));
}

export async function saveNativePhoto(path: string, fileName: string): Promise<boolean> {
  if (!isNativeShell() || !path) return false;
  // Only Android needs an album here; elsewhere the identifier stays undefined.
  const albumIdentifier = getNativePlatform() === 'android' ? await findAlbum() : undefined;
  const { Media } = await import('@capacitor-community/media');
  // Android would put it in the place of an earlier picture of the same name.
  const name = `${fileName.replace(/\.[^.]*$/, '')}-${Date.now()}`;
  // Only the last ending is cut off before the time is added: "board.v2.png" is saved as
  // "board.v2-" and the milliseconds.
  await Media.savePhoto({ path, albumIdentifier, fileName: name });
  await nativeHaptic('success');
  return true;
}
