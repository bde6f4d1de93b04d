/**
 * What is still to come: until it exists, nothing shows the way there and no key answers for it.
 * Whoever builds one takes it out of this list.
 */
const COMING: string[] = [
  'adminPanel',
  'wrongbook',
  'openSettings',
  'deleteChat',
  'search',
  'attachFile',
  'addPrompt',
  'talkToModel',
];

export const isBuilt = (destination: string) => !COMING.includes(destination);
