import { STORAGE_KEYS } from '#app/storageKeys.ts';
import { localStore } from '#base/browserStorage.ts';
import {
  currentDateText,
  currentDateTimeText,
  currentTimeText,
  localTimeZone,
  weekdayName,
} from '#base/dateText.ts';

/** What goes along with a question, so that the service can fill placeholders in texts that it holds. */
export function buildPromptVariableMap(userName?: string, location?: string | null) {
  return {
    '{{USER_NAME}}': userName,
    '{{USER_LOCATION}}': location || 'Unknown',
    '{{CURRENT_DATETIME}}': currentDateTimeText(),
    '{{CURRENT_DATE}}': currentDateText(),
    '{{CURRENT_TIME}}': currentTimeText(),
    '{{CURRENT_WEEKDAY}}': weekdayName(),
    '{{CURRENT_TIMEZONE}}': localTimeZone(),
    '{{USER_LANGUAGE}}': localStore.read(STORAGE_KEYS.locale) || 'en-US',
  };
}
