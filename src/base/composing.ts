/**
 * Whether the key writes a word, as in Chinese, and means nothing else. Safari sends the Enter that
 * picks a word only after the word is complete: there the code alone tells.
 */
export const isComposing = (event: Pick<KeyboardEvent, 'isComposing' | 'keyCode'>) =>
  event.isComposing || event.keyCode === 229;
