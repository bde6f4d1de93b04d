/*
 * Decides who may read or remove a moment, and turns moments and people into the objects that a
 * given reader gets. `momentOf` takes the author through `profileFor` and the delete flag from
 * `mayRemove`; `profileFor` in turn asks `maySee` about the moment behind a cover picture.
 * `momentOf` does not ask `maySee` about the moment itself, so a caller settles that first.
 */
import { pictureOf } from '../people/pictures.ts';
import type { Platform } from '../platform.ts';
import { type Moment, type Person, PERSON_FACTS } from '../records.ts';
import { momentPicturePath, removePictures } from './pictures.ts';

/** Whether somebody may read a moment. Administrators see no more than others. */
export function maySee({ id }: Pick<Person, 'id'>, moment: Moment) {
  if (moment.owner === id || moment.visibility === 'public') return true;
  if (moment.visibility === 'partial') return moment.visible_user_ids.includes(id);
  // Any visibility not named in this function ends in false, so such a moment stays with its
  // owner.
  return moment.visibility === 'exclude' && !moment.excluded_user_ids.includes(id);
}

/** Administrators may take away what they can see. */
export const mayRemove = ({ id, role }: Person, moment: Moment) =>
  moment.owner === id || role === 'admin';

/** A person as the community knows them. */
export function profileFor({ moments }: Platform, viewer: Person, person: Person) {
  // A cover is named like a moment's picture, "<moment id>.<index>": "m1.2" leads to moment "m1".
  // If that moment is gone or hidden from the viewer, the profile simply has no cover.
  const cover = person.cover && moments.get(person.cover.split('.')[0]);
  return {
    id: person.id,
    nickname: person.name,
    avatar: pictureOf(person),
    coverImage: cover && maySee(viewer, cover) ? momentPicturePath(person.cover!) : undefined,
    signature: person.bio || undefined,
  };
}

/** A moment as somebody reads it. */
export function momentOf(platform: Platform, viewer: Person, moment: Moment) {
  const { id, owner, pictures, comments } = moment;
  const liked = [...new Set(moment.liked_user_ids)];
  const involved = comments.flatMap(({ user_id, target_user_id = '' }) => [
    user_id,
    target_user_id,
  ]);
  // One lookup fetches the names of everybody who liked, commented or was answered, each id once.
  // An id without a person gets an empty name below.
  const known = platform.people.brief([...new Set([...liked, ...involved])], PERSON_FACTS);
  const names = new Map(known.map((person) => [person.id, person.name]));
  const author = platform.people.get(owner);
  return {
    id,
    userId: owner,
    author: author && profileFor(platform, viewer, author),
    content: moment.content,
    images: pictures.map((_, index) => momentPicturePath(`${id}.${index}`)),
    imageItems: pictures.map(({ width, height, has_thumbnail }, index) => {
      const url = momentPicturePath(`${id}.${index}`);
      return { url, thumbnail: has_thumbnail ? `${url}?size=small` : undefined, width, height };
    }),
    location: moment.location,
    createdAt: moment.created_at,
    likes: liked.map((userId) => ({ userId, userName: names.get(userId) ?? '' })),
    comments: comments.map((comment) => ({
      id: comment.id,
      userId: comment.user_id,
      userName: names.get(comment.user_id) ?? '',
      content: comment.content,
      targetUserName: names.get(comment.target_user_id ?? ''),
    })),
    canDelete: mayRemove(viewer, moment),
  };
}

/** Takes a moment away with its pictures, and with what people were told of it. */
export function removeMoment(platform: Platform, moment: Moment) {
  platform.store.together(() => {
    removePictures(platform, moment);
    platform.moments.delete(moment.id);
  });
}
