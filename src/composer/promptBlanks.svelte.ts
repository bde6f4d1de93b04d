import {
  type InputVariables,
  parseInputVariableSpecs,
  type VariableValues,
} from '#composer/inputVariables.ts';

/** Asks for the blanks of the prompts that enter a composer, and remembers what was answered. */
export class PromptBlanks {
  /** The form is open. */
  asking = $state(false);
  variables = $state.raw<InputVariables>(new Map());
  #known: VariableValues = {};
  #answer = (_values: VariableValues) => {};

  /** Everything answered so far, once the form is saved. A form that is left never answers. */
  ask(text: string): Promise<VariableValues> {
    const variables = parseInputVariableSpecs(text);
    if (!variables.size) return Promise.resolve(this.#known);
    this.variables = variables;
    this.asking = true;
    return new Promise((answer) => (this.#answer = answer));
  }

  save = (values: VariableValues) => {
    this.#known = { ...this.#known, ...values };
    this.#answer(this.#known);
  };
}
