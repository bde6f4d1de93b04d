import { localStore } from '#base/browserStorage.ts';

const WEEK = 7 * 86_400;

/** Whether an account is at most a week old; `createdAt` in Unix seconds. */
export const isNewcomer = (createdAt: unknown, now = Date.now() / 1000) =>
  Number(createdAt) > 0 && now - Number(createdAt) < WEEK;

const DONE = 'tarnis.tour.done';

export const isTourDone = () => localStore.read(DONE) === '1';
export const endTour = () => localStore.write(DONE, '1');
