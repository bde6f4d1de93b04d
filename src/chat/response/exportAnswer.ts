import { saveAs } from '#app/native/files.ts';
import { formatCompactTimestamp } from '#components/common/dates.ts';

/** Gives the person one answer as a text file. `timestamp`: when it was written, in Unix seconds. */
export async function exportAnswer(text: string, timestamp = 0) {
  const { safeExportText } = await import('#content/exportText.ts');
  const time = formatCompactTimestamp(timestamp ? timestamp * 1000 : new Date());
  const file = new Blob([safeExportText(text)], { type: 'text/plain;charset=utf-8' });
  await saveAs(file, `tarnis-response-${time}.txt`);
}
