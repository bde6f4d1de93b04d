/** The last choice in Settings → Audio. */
export interface SpeechSettings {
  /** 1 is the usual speed. */
  playbackRate?: number;
  /** The id of a service's voice, or the name of one of this device. Absent: the service's own. */
  voice?: string;
  /** The service's own voice when `voice` was chosen; once it has another, that one counts. */
  defaultVoice?: string;
  nonLocalVoices?: boolean;
}

/**
 * What a person has set, as the service keeps it. An absent key means its default, and whatever this
 * client doesn't know stays as it is.
 */
export interface UserSettings {
  // Chosen in the settings
  notificationEnabled?: boolean;
  chatBubble?: boolean;
  chatFadeStreamingText?: boolean;
  title?: { auto?: boolean; [more: string]: unknown };
  autoTags?: boolean;
  autoFollowUps?: boolean;
  responseAutoCopy?: boolean;
  largeTextAsFile?: boolean;
  responseAutoPlayback?: boolean;
  audio?: { tts?: SpeechSettings };

  // Chosen where the models are
  /** For new chats. */
  models?: string[];
  pinnedModels?: string[];

  // Followed wherever they are set
  highContrastMode?: boolean;
  widescreenMode?: boolean;
  chatDirection?: 'ltr' | 'rtl' | 'auto';
  showUsername?: boolean;
  tnShowAssistantName?: boolean;
  regenerateMenu?: boolean;
  keepFollowUpPrompts?: boolean;
  insertFollowUpPrompt?: boolean;
  insertSuggestionPrompt?: boolean;
  richTextInput?: boolean;
  showFormattingToolbar?: boolean;
  insertPromptAsRichText?: boolean;
  promptAutocomplete?: boolean;
  ctrlEnterToSend?: boolean;
  copyFormatted?: boolean;
  collapseCodeBlocks?: boolean;
  expandDetails?: boolean;
  scrollOnBranchChange?: boolean;
  showFloatingActionButtons?: boolean;
  floatingActionButtons?: unknown[];
  displayMultiModelResponsesInTabs?: boolean;
  iframeSandboxAllowForms?: boolean;
  iframeSandboxAllowSameOrigin?: boolean;
  imageCompression?: boolean;
  imageCompressionSize?: { width?: number | string; height?: number | string };
  imageCompressionInChannels?: boolean;
  landingPageMode?: string;
  showChatTitleInTab?: boolean;
  showUpdateToast?: boolean;
  temporaryChatByDefault?: boolean;
  textScale?: number | null;
  notificationSound?: boolean;
  notificationSoundAlways?: boolean;
  hapticFeedback?: boolean;
  backgroundImageUrl?: string;
  /** The system prompt of new chats. */
  system?: string;
  /** Sent with every question. */
  params?: Record<string, unknown>;
  userLocation?: boolean;
  stylizedPdfExport?: boolean;
  splitLargeChunks?: boolean;
  [setting: string]: unknown;
}

/** What counts while nothing was chosen; all other switches are off. */
export const SETTING_DEFAULTS = {
  chatBubble: true,
  chatFadeStreamingText: true,
  title: { auto: true },
  autoTags: true,
  autoFollowUps: true,
  regenerateMenu: true,
  richTextInput: true,
  scrollOnBranchChange: true,
  showFloatingActionButtons: true,
  showChatTitleInTab: true,
  showUpdateToast: true,
  notificationSound: true,
  stylizedPdfExport: true,
  splitLargeChunks: true,
} satisfies UserSettings;
