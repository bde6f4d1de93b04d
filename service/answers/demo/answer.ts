/*
 * Yields a scripted answer bit by bit with pauses, as a live model would. Patterns tested on the
 * question choose extra steps before and after the text, and also slowness, silence or failure.
 * Between those steps, what pictures and files say is quoted, then the reply is built whole, cut
 * into pieces and sent; usage comes last. Aborting the signal makes a pause throw, which ends the
 * generator.
 */
import { setTimeout as pause } from 'node:timers/promises';
import type { NoText } from '../../base/fileText.ts';
import type { Platform } from '../../platform.ts';
import { type AnswerPiece, BrokenOff, NoAnswer } from '../pieces.ts';
import { type Reading, textsInPictures } from '../attachments.ts';
import type { Question } from '../question.ts';
import { replyTo } from './reply.ts';
import { after, before, manners } from './states.ts';
import { type Language, languageOf } from './topics.ts';
import { tokensIn } from '../usage.ts';

/**
 * The u flag counts whole code points, so no emoji is cut in half. Eleven characters come as 5, 5
 * and 1.
 */
const PIECE = /[\s\S]{1,5}/gu;

/** The answer of the model that needs no network. */
export async function* demoAnswer(
  platform: Platform,
  question: Question,
  readings: Reading[],
  signal: AbortSignal,
): AsyncGenerator<AnswerPiece> {
  const { text } = question;
  const language = languageOf(text);
  const wait = (factor = 1) => pause(platform.options.pace * factor, undefined, { signal });
  const pace = manners.slow.test(text) ? 40 : 1;

  await wait(12);
  // An hour whatever the pace is set to, so in practice the signal ends it.
  if (manners.silent.test(text)) await pause(3_600_000, undefined, { signal });

  for (const { words, play } of before) {
    if (words.test(text)) yield* play(language, question, platform, signal);
  }
  const found = await textsInPictures(platform, question, signal);
  // An empty string stays in here: it is a picture that was read but holds no text, which
  // aboutAttachments tells from the two counts.
  const pictures = found.filter((text) => typeof text === 'string');
  const unread = found.filter((text) => typeof text !== 'string');
  const about = aboutAttachments(pictures, unread, readings, language);
  if (about) yield about;

  // Text from pictures joins the question, so a photographed exercise is answered like a typed
  // one.
  const reply = replyTo({ ...question, text: [text, ...pictures].join('\n').trim() });
  const whole = manners.long.test(text) ? manyTimes(reply) : reply;
  const pieces = withoutBeginning(whole, question).match(PIECE) ?? [];
  for (const [index, piece] of pieces.entries()) {
    // Of ten pieces, 0 to 5 go out before this holds. An answer of one or two pieces never gets
    // that far.
    const halfway = index > pieces.length / 2;
    if (halfway && manners.breaksOff.test(text)) throw new BrokenOff();
    if (halfway && manners.fails.test(text)) {
      throw new NoAnswer(
        question.say(
          '模型没能完成这次回答，请重试。',
          'The model could not finish this answer. Try again.',
        ),
      );
    }
    // A long answer comes in larger steps, as from a fast model.
    if (whole === reply || index % 40 === 0) await wait(pace);
    yield piece;
  }

  for (const { words, play } of after) {
    if (words.test(text)) yield* play(language, question, platform, signal);
  }
  yield { type: 'chat:completion', data: { usage: usageOf(question, whole) } };
}

/** Shows that files and pictures were read, and says so when there is nothing to read. */
function aboutAttachments(
  pictures: string[],
  unread: NoText[],
  readings: Reading[],
  language: Language,
) {
  const zh = language === 'zh';
  const quotes = readings.map(
    ({ passages: [{ text }] }, index) => `> ${text.split('\n')[0].slice(0, 160)} [${index + 1}]`,
  );
  // Two spaces before a line break keep it as a break inside the Markdown quote.
  const written = pictures.filter(Boolean).map((text) => `> ${text.replaceAll('\n', '  \n> ')}`);
  return [
    quotes.length && (zh ? '文件里写着：' : 'Your files say:'),
    quotes.join('\n>\n'),
    written.length && (zh ? '图片里写着：' : 'Your picture says:'),
    written.join('\n>\n'),
    pictures.length > written.length &&
      (zh
        ? '图片里没有读到文字。演示模型只认得字，请把图上画的说给我听。'
        : 'There is no text to read in the picture. The demo model can only read, so please tell me what it shows.'),
    ...new Set(unread.map(({ chinese, english }) => (zh ? chinese : english))),
  ]
    .filter(Boolean)
    .map((part) => `${part}\n\n`)
    .join('');
}

/** An answer that is to go on begins where it stopped. */
function withoutBeginning(whole: string, { messages }: Question) {
  // The reply is built whole again and cut only if it starts with exactly what is there; otherwise
  // it is sent from its beginning.
  const last = messages.at(-1);
  const isBegun = last?.role === 'assistant' && whole.startsWith(last.content);
  return isBegun ? whole.slice(last.content.length) : whole;
}

const manyTimes = (reply: string) =>
  Array.from({ length: 60 }, (_, index) => `## ${index + 1}\n\n${reply}`).join('\n\n');

function usageOf({ messages }: Question, answer: string) {
  // Only the contents count, joined without roles or separators.
  const prompt_tokens = tokensIn(messages.map(({ content }) => content).join(''));
  const completion_tokens = tokensIn(answer);
  return { prompt_tokens, completion_tokens, total_tokens: prompt_tokens + completion_tokens };
}
