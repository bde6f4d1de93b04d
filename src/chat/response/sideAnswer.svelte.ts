import { get } from 'svelte/store';
import { generateChatCompletion } from '#api/inference.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { createCloudTextStream } from '#api/streams.ts';
import { models, settings, socket } from '#app/stores.ts';
import { outgoingMessages, type AskedMessage } from '#chat/session/completionRequest.ts';

interface SideQuestion {
  chatId: string;
  modelId: string;
  /** The conversation that it belongs to. */
  branch: AskedMessage[];
  prompt: string;
  toolIds: string[];
}

/** An answer beside the conversation. It is kept only when the reader adds it. */
export class SideAnswer {
  prompt = $state('');
  /** null: nothing has been asked. */
  text = $state<string | null>(null);
  /** The answer is complete. */
  done = $state(false);
  #request: AbortController | undefined;

  /** Resolves when the answer has ended, or was given up. */
  async ask({ chatId, modelId, branch, prompt, toolIds }: SideQuestion) {
    this.close();
    Object.assign(this, { prompt, text: '' });
    const own = new AbortController();
    this.#request = own;
    const body = {
      model: modelId,
      model_item: get(models).find(({ id }) => id === modelId),
      session_id: get(socket)?.id,
      chat_id: chatId,
      messages: outgoingMessages([...branch, { role: 'user', content: prompt }]),
      tool_ids: toolIds.length ? toolIds : undefined,
      stream: true,
    };
    try {
      const [response, request] = await generateChatCompletion(readSessionToken(), body);
      own.signal.addEventListener('abort', () => request.abort());
      if (own.signal.aborted) return request.abort();
      if (!response.ok) throw await response.json().catch(() => null);
      const split = get(settings).splitLargeChunks !== false;
      for await (const { value, error } of createCloudTextStream(response.body, split)) {
        if (own.signal.aborted) return;
        if (error) throw error;
        this.text += value;
      }
      if (!this.text) throw new Error('Empty answer');
      this.done = true;
    } catch (failure) {
      if (own.signal.aborted) return;
      // What has arrived stays readable; without a word the question can be asked again.
      if (!this.text) this.text = null;
      throw failure;
    }
  }

  close() {
    this.#request?.abort();
    Object.assign(this, { prompt: '', text: null, done: false });
  }
}
