import { toErrorMessage } from '#api/errorText.ts';
import { generateChatCompletion } from '#api/inference.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { createLineStreamReader } from '#api/streams.ts';
import { asRecord, parseJson } from '#base/records.ts';

/** One question to a model, outside any chat. */
export class PlaygroundRun {
  isRunning = $state(false);
  #abort = new AbortController();

  /**
   * Hands the answer over as it is written. Gives the text to show when it fails, and nothing when it ends
   * or is stopped.
   */
  async run(
    model: string,
    messages: { role: string; content: string }[],
    onText: (text: string) => void,
  ): Promise<string | undefined> {
    this.isRunning = true;
    const abort = new AbortController();
    this.#abort = abort;
    try {
      const body = { model, stream: true, messages };
      const [response] = await generateChatCompletion(readSessionToken(), body, undefined, abort);
      if (!response.ok) return toErrorMessage(await response.json().catch(() => null));
      const lines = createLineStreamReader(response.body);
      for (let line = await lines.read(); !line.done; line = await lines.read()) {
        const { error, choices } = asRecord(parseJson(line.value.replace(/^data: /, ''), null));
        // The service says in its own words what the model did not do.
        if (error) return String(asRecord(error).message ?? error);
        const { delta } = asRecord(Array.isArray(choices) ? choices[0] : null);
        const text = asRecord(delta).content;
        if (typeof text === 'string' && text) onText(text);
      }
    } catch (failure) {
      if (!abort.signal.aborted) return toErrorMessage(failure);
    } finally {
      if (this.#abort === abort) this.isRunning = false;
    }
  }

  cancel() {
    this.#abort.abort('User: Stop Response');
  }
}
