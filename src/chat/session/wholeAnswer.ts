import { asRecord } from '#base/records.ts';
import { serializeMarkdownReasoningDetails } from '#content/reasoningBlocks.ts';

const REASONING_FIELDS = ['reasoning_content', 'reasoning', 'thinking'];

/** The text of an answer that came in one piece. One that only holds reasoning gives that, as a block. */
export function wholeAnswerText(completion: unknown): string {
  const answer = asRecord(completion);
  const choice = asRecord(Array.isArray(answer.choices) ? answer.choices[0] : null);
  const message = asRecord(choice.message);
  const ownMessage = asRecord(answer.message);
  const texts = [message.content, choice.text, answer.content, ownMessage.content];
  const reasoning = [message, answer, ownMessage].flatMap((record) =>
    REASONING_FIELDS.map((field) => record[field]),
  );
  return firstText(texts) || serializeMarkdownReasoningDetails(firstText(reasoning));
}

const firstText = (values: unknown[]): string =>
  values.find((value): value is string => typeof value === 'string' && value !== '') ?? '';
