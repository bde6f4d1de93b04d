import { on } from 'svelte/events';

interface VoiceLoading {
  timeoutMs?: number;
  pollIntervalMs?: number;
  signal?: AbortSignal;
}

/** The voices of this device. Browsers name them late, and some never. */
export function loadSpeechVoices({
  timeoutMs = 3000,
  pollIntervalMs = 100,
  signal,
}: VoiceLoading = {}): Promise<SpeechSynthesisVoice[]> {
  if (!globalThis.speechSynthesis || signal?.aborted) return Promise.resolve([]);
  const voices = () => speechSynthesis.getVoices();
  if (voices().length) return Promise.resolve(voices());

  return new Promise((resolve) => {
    const releases: (() => void)[] = [];
    const settle = (found: SpeechSynthesisVoice[]) => {
      for (const release of releases) release();
      resolve(found);
    };
    const look = () => voices().length && settle(voices());
    const interval = setInterval(look, pollIntervalMs);
    const timeout = setTimeout(() => settle(voices()), timeoutMs);
    releases.push(
      on(speechSynthesis, 'voiceschanged', look),
      () => clearInterval(interval),
      () => clearTimeout(timeout),
    );
    if (signal) releases.push(on(signal, 'abort', () => settle([])));
  });
}

interface VoiceChoice {
  /** The voice of the model that answered. */
  model?: string;
  /** The service's own voice. */
  service?: string;
  /** What the person chose, and the service's voice at that time. */
  own?: { voice?: string; defaultVoice?: string };
}

/** The person's choice counts until the service gets another voice. */
export function pickSpeechVoice({ model, service = '', own = {} }: VoiceChoice): string {
  if (model) return model;
  return ((own.defaultVoice ?? '') === service && own.voice) || service;
}

/** A speed of 1.25 as the service reads it: "+25%". */
export function rateText(rate: number): string {
  const percent = Math.round((rate - 1) * 100);
  if (!percent) return '';
  return `${percent > 0 ? '+' : ''}${percent}%`;
}
