/*
 * Brings token counts under differing names into one shape and words them as a single line for the
 * reader.
 */
import { asRecord } from '#base/records.ts';
import type { Language } from '#wrongbook/record/values.ts';

/** What a model has used, under the names of any provider. */
export function normaliseTokenUsage(usage: unknown) {
  const given = asRecord(usage);
  // A missing count or one that is no number becomes 0, so the sum below is never NaN.
  const prompt_tokens = Number(given.prompt_tokens ?? given.input_tokens) || 0;
  const completion_tokens = Number(given.completion_tokens ?? given.output_tokens) || 0;
  // A total that was reported wins over the sum; without one, 30 in and 12 out make 42.
  const total = given.total_tokens ?? given.total ?? prompt_tokens + completion_tokens;
  return {
    prompt_tokens,
    completion_tokens,
    total_tokens: Number(total) || 0,
    estimated: !!given.estimated,
  };
}

/** Empty where nothing is known. */
export function formatTokenUsage(usage: unknown, { t }: Language): string {
  const { prompt_tokens, completion_tokens, total_tokens, estimated } = normaliseTokenUsage(usage);
  if (!total_tokens) return '';
  return t('{{prefix}}Token usage {{total}} (input {{prompt}} / output {{completion}})', {
    prefix: estimated ? t('Approx. ') : '',
    total: total_tokens,
    prompt: prompt_tokens,
    completion: completion_tokens,
  });
}
