/** Ids and classes by which shortcuts, the product tour and other pages find, focus or click parts of the chat. */

// Page

export const CHAT_CONTAINER_ID = 'tn-chat-container';
/** The scroll area of the conversation, also on pages that only show one. */
export const MESSAGES_CONTAINER_ID = 'tn-messages-container';
export const AUDIO_ELEMENT_ID = 'audioElement';
export const NEW_CHAT_BUTTON_ID = 'new-chat-button';
export const TEMPORARY_CHAT_BUTTON_ID = 'temporary-chat-button';
export const SAVE_TEMPORARY_CHAT_BUTTON_ID = 'save-temporary-chat-button';
export const CHAT_MENU_BUTTON_ID = 'chat-context-menu-button';

// Composer

export const CHAT_INPUT_ID = 'tn-chat-input';
export const CHAT_INPUT_CONTAINER_ID = 'tn-chat-input-container';
export const MESSAGE_INPUT_CONTAINER_ID = 'message-input-container';
export const SEND_BUTTON_ID = 'tn-send-message-button';
export const MESSAGE_PAIR_BUTTON_ID = 'generate-message-pair-button';
export const INPUT_MENU_BUTTON_ID = 'tn-input-menu-button';
export const INTEGRATION_MENU_BUTTON_ID = 'integration-menu-button';
/** Stands in the page while a list of suggestions is open. */
export const SUGGESTIONS_CONTAINER_ID = 'suggestions-container';

// Messages

export const COPY_RESPONSE_CLASS = 'copy-response-button';
export const REGENERATE_RESPONSE_CLASS = 'regenerate-response-button';
export const EDIT_USER_MESSAGE_CLASS = 'edit-user-message-button';
export const CONTINUE_RESPONSE_BUTTON_ID = 'continue-response-button';
export const DELETE_RESPONSE_BUTTON_ID = 'delete-response-button';
export const MERGE_RESPONSE_BUTTON_ID = 'merge-response-button';

export const messageElementId = (messageId: string) => `message-${messageId}`;
export const speakButtonId = (messageId: string) => `speak-button-${messageId}`;
export const messageEditId = (messageId: string) => `message-edit-${messageId}`;
export const messageIndexInputId = (messageId: string) => `message-index-input-${messageId}`;

// Model pickers

export const modelSelectorButtonId = (index: number) => `model-selector-${index}-button`;
export const MODEL_SEARCH_INPUT_ID = 'model-search-input';

// Sidebar

export const DELETE_CHAT_BUTTON_ID = 'delete-chat-button';
