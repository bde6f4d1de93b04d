import { readFileSync } from 'node:fs';
import { parentPort, workerData } from 'node:worker_threads';
import { writeChatPdf } from '#documents/chatPdf.ts';
import { EXPORT_FONTS } from './exportFonts.ts';

/** A conversation as a PDF, made beside the service: a long one takes seconds. */
const fonts = { text: readFileSync(EXPORT_FONTS.Regular), signs: readFileSync(EXPORT_FONTS.Signs) };
parentPort!.postMessage(await writeChatPdf(workerData, fonts));
