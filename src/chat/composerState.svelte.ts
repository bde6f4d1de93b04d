import type { CatalogModel } from '#api/assistants.ts';
import type { ChatSession } from '#chat/chatSession.svelte.ts';
import type { Clock } from '#chat/clock.ts';
import type { ComposerFile } from '#chat/types.ts';

/**
 * The unsent message of one chat. The composer binds the four fields and calls `keepDraft` after
 * every change; a reload or a return to the chat finds it again.
 */
export class ComposerState {
  prompt = $state('');
  files = $state.raw<ComposerFile[]>([]);
  selectedFilterIds = $state.raw<string[]>([]);
  /** Picked with "@" for the next question alone. */
  atSelectedModel = $state.raw<CatalogModel | undefined>();

  constructor(_session: ChatSession, _clock: Clock) {}

  /** Changes the entry with this `itemId`, also when its message has been sent meanwhile. */
  updateFile(_itemId: string, _change: Partial<ComposerFile>) {}
  /** Takes the entry out of the unsent message. */
  removeFile(_itemId: string) {}
  /** Remembers the unsent message for this tab. */
  keepDraft() {}
}
