import type { MomentCreation, MomentVisibility } from '#api/moments.ts';
import { PLATFORM_API_BASE } from '#api/origin.ts';
import { asRecord, parseJson } from '#base/records.ts';
import { storeOf } from '#app/personalStore.ts';

export const MOMENT_MAX_IMAGES = 9;
export const MOMENT_CONTENT_MAX_LENGTH = 1500;

/** The moment that somebody is writing. */
export interface MomentDraft {
  content: string;
  /** Addresses to show; they may hold only as long as the page is loaded. */
  images: string[];
  /** The uploaded files, one for each of `images`. */
  imageFileIds: string[];
  location?: string;
  visibility: MomentVisibility;
  /** The only readers of a "partial" moment. */
  visibleUsers: string[];
  /** Who doesn't see an "exclude" one. */
  excludedUsers: string[];
  /** Who is told of it. */
  mentions: string[];
}

const VISIBILITIES: MomentVisibility[] = ['public', 'private', 'partial', 'exclude'];

/** Makes a valid draft of anything. */
export function normalizeMomentDraft(value: unknown): MomentDraft {
  const { content, location, visibility, ...lists } = asRecord(value);
  const texts = (list: unknown): string[] =>
    Array.isArray(list) ? list.filter((item) => typeof item === 'string' && item) : [];
  return {
    content: typeof content === 'string' ? content : '',
    images: texts(lists.images),
    imageFileIds: texts(lists.imageFileIds),
    ...(typeof location === 'string' && location ? { location } : {}),
    visibility: VISIBILITIES.find((known) => known === visibility) ?? 'public',
    visibleUsers: texts(lists.visibleUsers),
    excludedUsers: texts(lists.excludedUsers),
    mentions: texts(lists.mentions),
  };
}

export const createEmptyMomentDraft = () => normalizeMomentDraft({});

/** What the service gets of a draft. */
export const creationOf = (draft: MomentDraft): Omit<MomentCreation, 'client_nonce'> => ({
  content: draft.content.trim(),
  file_ids: draft.imageFileIds,
  location: draft.location,
  visibility: draft.visibility,
  visible_user_ids: draft.visibleUsers,
  excluded_user_ids: draft.excludedUsers,
  mentioned_user_ids: draft.mentions,
});

/** Whether two drafts would be the same post. */
export const isSamePost = (one: MomentDraft, other: MomentDraft) =>
  JSON.stringify(creationOf(one)) === JSON.stringify(creationOf(other));

/** A draft and the name under which it was sent. It keeps that name until it is accepted or changed. */
export interface KeptDraft {
  draft: MomentDraft;
  nonce?: string;
}

export const MOMENT_DRAFT_KEY = 'tarnis-moments-state-v1';

export function saveMomentDraft(personId: string, { draft, nonce }: KeptDraft) {
  const store = storeOf(personId);
  const kept = { draft, nonce, updatedAt: new Date().toISOString() };
  // An old copy would bring back what has been taken out.
  if (!store.write(MOMENT_DRAFT_KEY, JSON.stringify(kept))) store.remove(MOMENT_DRAFT_KEY);
}

/** Gives nothing where nothing is kept. */
export function readStoredMomentDraft(personId: string): KeptDraft | undefined {
  const store = storeOf(personId);
  const text = store.read(MOMENT_DRAFT_KEY);
  if (text === null) return undefined;
  const kept = parseJson(text, undefined);
  if (kept === undefined) store.remove(MOMENT_DRAFT_KEY);
  const { draft, nonce } = asRecord(kept);
  const { images, imageFileIds, ...rest } = normalizeMomentDraft(draft);
  // Otherwise nobody knows any more which file is which picture.
  const files = images.length === imageFileIds.length ? imageFileIds : [];
  return {
    draft: {
      ...rest,
      imageFileIds: files,
      // After a reload a picture that was shown from memory comes from the service.
      images: files.map((file, index) =>
        images[index].startsWith('blob:')
          ? `${PLATFORM_API_BASE}/resources/${encodeURIComponent(file)}/content`
          : images[index],
      ),
    },
    nonce: typeof nonce === 'string' ? nonce : undefined,
  };
}
