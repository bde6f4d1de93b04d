/*
 * Finds the model behind a question and streams its answer, from the local demo or from a
 * provider. Both ways name the files that were read before any text comes. Failures while asking
 * the provider become a NoAnswer in the asker's language, while an abort passes through unchanged.
 */
import { isRecord, type Json } from '../base/http.ts';
import type { Platform } from '../platform.ts';
import type { Person } from '../records.ts';
import { nameReadings, readingsOf } from './attachments.ts';
import { resolveModel } from './catalogue.ts';
import { demoAnswer } from './demo/answer.ts';
import { isHouseModel } from './houseModels.ts';
import { type AnswerPiece, inBlocks, messageOf, NoAnswer } from './pieces.ts';
import { systemPrompt } from './prompt.ts';
import { askProvider, findProvider } from './providers.ts';
import type { Question } from './question.ts';

/** The answer of whichever model the question names, as it is written. */
export async function* answerOf(
  platform: Platform,
  question: Question,
  signal: AbortSignal,
): AsyncGenerator<AnswerPiece> {
  const model = resolveModel(platform, question.person, question.model);
  const readings = model ? readingsOf(platform, question, model) : [];
  // The resolved base decides, not the id in the question, so a model built on a house model is
  // answered locally too.
  if (model && isHouseModel(model.base)) {
    yield* nameReadings(readings, question);
    yield* demoAnswer(platform, question, readings, signal);
    return;
  }

  const provider = model && (await findProvider(platform, model.base));
  const { say } = question;
  if (!provider) {
    throw new NoAnswer(
      say('这个模型已停用，请选择其他模型。', 'This model is switched off. Choose another one.'),
    );
  }
  yield* nameReadings(readings, question);
  // Set only by the provider's pieces, so naming the files doesn't count as a begun answer when
  // the error text is chosen.
  let begun = false;
  try {
    const params = { ...model.params, ...setParams(question.body.params) };
    const system = systemPrompt(platform, question, model.instructions, readings);
    const told = { system, params };
    const pieces = askProvider(platform, question, provider, told, signal);
    // Missing, zero or non-numeric settings give 1, which passes pieces on as they come. With 5,
    // inBlocks joins five text pieces into one.
    const size = Number(params.stream_delta_chunk_size) || 1;
    for await (const piece of size > 1 ? inBlocks(pieces, size) : pieces) {
      begun = true;
      yield piece;
    }
  } catch (error) {
    // Whoever stopped the answer needs no message, so the abort goes on as it is.
    if (signal.aborted) throw error;
    const what = begun
      ? say(
          '回答中途断开了，请重试或换一个模型。',
          'The answer broke off. Try again or choose another model.',
        )
      : say(
          '这个模型没有回应，请重试或换一个模型。',
          'This model did not respond. Try again or choose another one.',
        );
    const reason = reasonFor(question.person, error, provider.connection.key);
    throw new NoAnswer(what + reason, { cause: error });
  }
}

/** What the chat sets counts before what the model brings along. */
const setParams = (params: unknown): Json =>
  Object.fromEntries(
    Object.entries(isRecord(params) ? params : {}).filter(([, value]) => value != null),
  );

/** Administrators read what the provider says; nobody reads the key in it. */
function reasonFor({ role }: Person, error: unknown, key: string) {
  const reason = messageOf(error);
  // Without a key nothing is replaced, since replaceAll with an empty string would put the mark
  // between all characters.
  return role === 'admin' ? ` (${key ? reason.replaceAll(key, '…') : reason})` : '';
}
