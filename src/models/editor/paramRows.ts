/*
 * Holds the table of model parameters that a person can set, and works out what a press on a row
 * does to its value and which word describes it. Null and undefined both mean the default.
 * `nextValue` and `wordFor` sort rows alike, those with `states` first, so a change to one usually
 * needs the other. `renamed` and `withOneMore` work on the map of extra parameters. Nothing here
 * writes to what it is given; the caller stores each result.
 */
import { textKey } from '#base/textKey.ts';
import type { ModelParams } from '#models/editor/modelRecord.ts';

/**
 * A row is of one of two kinds. With `states` and `words`, a press goes round the states; with
 * `first`, it switches between that and the default. `reasoning_tags` is of the second kind, with
 * two more steps.
 */
export interface ParamRow {
  key: string;
  /** Without one the key itself stands there, as providers know it. */
  label?: string;
  help: string;
  /** What it begins with when it is taken off its default. */
  first?: unknown;
  /** Where it has nothing but a few states: those, in their order, and a word for each. */
  states?: unknown[];
  /**
   * Runs parallel to `states`: `wordFor` uses the index of the value in one to read the other, so
   * both need the same length.
   */
  words?: string[];
  /** Least, greatest, step. */
  slider?: [min: number, max: number, step: number];
  /** Bounds of the number's field where they aren't the slider's. */
  box?: { min?: number; max?: number; step?: number };
  /** Stands in the empty field. */
  hint?: string;
}

/**
 * Every `states` list starts with null, the default: `nextValue` counts on it when it goes from an
 * unset value to `states[1]`, and `wordFor` when it falls back to index 0. A row without `states`
 * needs a `first`, or a press would leave it on its default.
 */
export const PARAM_ROWS: ParamRow[] = [
  {
    key: 'stream_response',
    label: textKey('Stream Chat Response'),
    states: [null, true, false],
    words: [textKey('Default'), textKey('On'), textKey('Off')],
    help: textKey(
      'When enabled, the model will respond to each chat message in real-time, generating a response as soon as the user sends a message. This mode is useful for live chat applications, but may impact performance on slower hardware.',
    ),
  },
  {
    key: 'stream_delta_chunk_size',
    label: textKey('Stream Delta Chunk Size'),
    first: 1,
    slider: [1, 128, 1],
    box: { min: 1 },
    help: textKey(
      'The stream delta chunk size for the model. Increasing the chunk size will make the model respond with larger pieces of text at once.',
    ),
  },
  {
    key: 'function_calling',
    label: textKey('Function Calling'),
    states: [null, 'native'],
    words: [textKey('Default'), textKey('Native')],
    help: textKey(
      "Default mode works with a wider range of models by calling tools once before execution. Native mode leverages the model's built-in tool-calling capabilities, but requires the model to inherently support this feature.",
    ),
  },
  {
    key: 'reasoning_tags',
    label: textKey('Reasoning Tags'),
    first: ['', ''],
    help: textKey(
      'Enable, disable, or customize the reasoning tags used by the model. "Enabled" uses default tags, "Disabled" turns off reasoning tags, and "Custom" lets you specify your own start and end tags.',
    ),
  },
  {
    key: 'seed',
    label: textKey('Seed'),
    first: 0,
    box: { min: 0, step: 1 },
    hint: textKey('Enter Seed'),
    help: textKey(
      'Sets the random number seed to use for generation. Setting this to a specific number will make the model generate the same text for the same prompt.',
    ),
  },
  {
    key: 'stop',
    label: textKey('Stop Sequence'),
    first: '',
    hint: textKey('Enter stop sequence'),
    help: textKey(
      'Sets the stop sequences to use. When this pattern is encountered, the LLM will stop generating text and return. Multiple stop patterns may be set by specifying multiple separate stop parameters in a model file.',
    ),
  },
  {
    key: 'temperature',
    label: textKey('Temperature'),
    first: 0.8,
    slider: [0, 2, 0.05],
    help: textKey(
      'The temperature of the model. Increasing the temperature will make the model answer more creatively.',
    ),
  },
  {
    key: 'reasoning_effort',
    label: textKey('Reasoning Effort'),
    first: 'medium',
    hint: textKey('Enter reasoning effort'),
    help: textKey(
      'Constrains effort on reasoning for reasoning models. Only applicable to reasoning models from specific providers that support reasoning effort.',
    ),
  },
  {
    key: 'logit_bias',
    first: '',
    hint: textKey('Enter comma-separated "token:bias_value" pairs (example: 5432:100, 413:-100)'),
    help: textKey(
      'Boosting or penalizing specific tokens for constrained responses. Bias values will be clamped between -100 and 100 (inclusive). (Default: none)',
    ),
  },
  {
    key: 'max_tokens',
    first: 128,
    slider: [-2, 131072, 1],
    box: { min: -2, step: 1 },
    help: textKey(
      'This option sets the maximum number of tokens the model can generate in its response. Increasing this limit allows the model to provide longer answers, but it may also increase the likelihood of unhelpful or irrelevant content being generated.',
    ),
  },
  {
    key: 'top_k',
    first: 40,
    slider: [0, 1000, 0.5],
    box: { min: 0, max: 100 },
    help: textKey(
      'Reduces the probability of generating nonsense. A higher value (e.g. 100) will give more diverse answers, while a lower value (e.g. 10) will be more conservative.',
    ),
  },
  {
    key: 'top_p',
    first: 0.9,
    slider: [0, 1, 0.05],
    help: textKey(
      'Works together with top-k. A higher value (e.g., 0.95) will lead to more diverse text, while a lower value (e.g., 0.5) will generate more focused and conservative text.',
    ),
  },
  {
    key: 'min_p',
    first: 0,
    slider: [0, 1, 0.05],
    help: textKey(
      'Alternative to the top_p, and aims to ensure a balance of quality and variety. The parameter p represents the minimum probability for a token to be considered, relative to the probability of the most likely token. For example, with p=0.05 and the most likely token having a probability of 0.9, logits with a value less than 0.045 are filtered out.',
    ),
  },
  {
    key: 'frequency_penalty',
    first: 1.1,
    slider: [-2, 2, 0.05],
    help: textKey(
      'Sets a scaling bias against tokens to penalize repetitions, based on how many times they have appeared. A higher value (e.g., 1.5) will penalize repetitions more strongly, while a lower value (e.g., 0.9) will be more lenient. At 0, it is disabled.',
    ),
  },
  {
    key: 'presence_penalty',
    first: 0,
    slider: [-2, 2, 0.05],
    help: textKey(
      'Sets a flat bias against tokens that have appeared at least once. A higher value (e.g., 1.5) will penalize repetitions more strongly, while a lower value (e.g., 0.9) will be more lenient. At 0, it is disabled.',
    ),
  },
  {
    key: 'mirostat',
    first: 0,
    slider: [0, 2, 1],
    box: { min: 0, max: 2, step: 1 },
    help: textKey('Enable Mirostat sampling for controlling perplexity.'),
  },
  {
    key: 'mirostat_eta',
    first: 0.1,
    slider: [0, 1, 0.05],
    help: textKey(
      'Influences how quickly the algorithm responds to feedback from the generated text. A lower learning rate will result in slower adjustments, while a higher learning rate will make the algorithm more responsive.',
    ),
  },
  {
    key: 'mirostat_tau',
    first: 5,
    slider: [0, 10, 0.5],
    help: textKey(
      'Controls the balance between coherence and diversity of the output. A lower value will result in more focused and coherent text.',
    ),
  },
  {
    key: 'repeat_last_n',
    first: 64,
    slider: [-1, 128, 1],
    box: { min: -1, max: 128, step: 1 },
    help: textKey('Sets how far back for the model to look back to prevent repetition.'),
  },
  {
    key: 'tfs_z',
    first: 1,
    slider: [0, 2, 0.05],
    help: textKey(
      'Tail free sampling is used to reduce the impact of less probable tokens from the output. A higher value (e.g., 2.0) will reduce the impact more, while a value of 1.0 disables this setting.',
    ),
  },
  {
    key: 'repeat_penalty',
    first: 1.1,
    slider: [-2, 2, 0.05],
    help: textKey(
      'Control the repetition of token sequences in the generated text. A higher value (e.g., 1.5) will penalize repetitions more strongly, while a lower value (e.g., 1.1) will be more lenient. At 1, it is disabled.',
    ),
  },
  {
    key: 'use_mmap',
    first: true,
    help: textKey(
      'Enable Memory Mapping (mmap) to load model data. This option allows the system to use disk storage as an extension of RAM by treating disk files as if they were in RAM. This can improve model performance by allowing for faster data access. However, it may not work correctly with all systems and can consume a significant amount of disk space.',
    ),
  },
  {
    key: 'use_mlock',
    first: true,
    help: textKey(
      "Enable Memory Locking (mlock) to prevent model data from being swapped out of RAM. This option locks the model's working set of pages into RAM, ensuring that they will not be swapped out to disk. This can help maintain performance by avoiding page faults and ensuring fast data access.",
    ),
  },
];

/**
 * False, 0 and an empty string count as set here, so a `logit_bias` just opened with an empty text
 * isn't on its default. The check of the same name in `modelRecord.ts` takes an empty string as
 * unset, which keeps it out of the stored record.
 */
export const isSet = (value: unknown) => value !== null && value !== undefined;

/** What a press on the row's word makes of its value. */
export function nextValue({ key, first, states }: ParamRow, value: unknown): unknown {
  // For `stream_response` the round is null, true, false, null: after false, index 3 finds nothing
  // and becomes null. A value that isn't listed has index -1, so the press takes it to
  // `states[0]`, the default.
  if (states) return isSet(value) ? (states[states.indexOf(value) + 1] ?? null) : states[1];
  // The copy keeps the table's pair of empty tags from being shared with the caller, where an edit
  // in place would change it for later presses.
  if (!isSet(value)) return structuredClone(first);
  // Here a set value goes back to the default in one press, so `use_mmap` alternates between true
  // and null. For the tags, false is the last step before the default.
  if (key !== 'reasoning_tags' || value === false) return null;
  // Tags of one's own, the usual ones, none.
  return isPair(value);
}

/** How the row stands, in a word. */
export function wordFor({ key, states, words }: ParamRow, value: unknown): string {
  // Null takes the place of undefined, as `states` lists only null. A value that isn't listed
  // gives -1, raised to 0, so 'other' for `function_calling` reads as Default.
  if (states && words) return words[Math.max(0, states.indexOf(value ?? null))];
  if (!isSet(value)) return textKey('Default');
  // Only a boolean has a word of its own here; a list of tags, whatever its length, falls through
  // to Custom.
  if (key === 'reasoning_tags' && typeof value === 'boolean')
    return value ? textKey('Enabled') : textKey('Disabled');
  return textKey('Custom');
}

/**
 * Also decides a step in `nextValue`: a pair of tags gives true, while true itself or a list of
 * three gives false. Only the length is checked, not that both are strings.
 */
export const isPair = (value: unknown): value is [string, string] =>
  Array.isArray(value) && value.length === 2;

const FIRST_NAME = 'custom_param_name';

/** Parameters that only the provider knows. The renamed one goes to the end. */
export function renamed(all: Record<string, string>, from: string, to: string) {
  const name = to.trim();
  // Handing back the same object leaves the order alone; without this check, a name typed again
  // unchanged would move to the end.
  if (!name || name === from) return all;
  // With both names taken out, the new one replaces an entry that had its name: with a '1' and b
  // '2', renaming a to b leaves only b '1'. `from` must be in `all`, or the new name gets
  // undefined.
  const { [from]: value, [name]: _replaced, ...others } = all;
  return { ...others, [name]: value };
}

/**
 * Gives the new map alone, not the params around it. Spreading a missing `custom_params` adds
 * nothing, so the first entry needs no case of its own. Names are unique in an object, so a second
 * call before `renamed` adds no further entry.
 */
export const withOneMore = (params: ModelParams) => ({
  ...(params.custom_params as Record<string, string>),
  [FIRST_NAME]: 'custom_param_value',
});
