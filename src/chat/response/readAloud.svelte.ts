import { get } from 'svelte/store';
import type { CatalogModel } from '#api/assistants.ts';
import { readSessionToken } from '#api/sessionToken.ts';
import { synthesizeSpeech } from '#api/speech.ts';
import { AUDIO_ELEMENT_ID } from '#app/anchors.ts';
import { debugLog } from '#app/consoleGate.ts';
import { nativeSpeakText, stopNativeTextToSpeech } from '#app/native/bridge.ts';
import { acquireNativeKeepAwake, releaseNativeKeepAwake } from '#app/native/keepAwake.ts';
import { config, settings } from '#app/stores.ts';
import { asRecord } from '#base/records.ts';
import { stripDetailsBlocks } from '#chat/record/textPreparation.ts';
import { splitSpeechText } from '#chat/response/speechText.ts';
import { loadSpeechVoices, pickSpeechVoice, rateText } from '#chat/response/speechVoices.ts';
import type { ChatMessage } from '#chat/types.ts';
import { toast } from '#components/common/toast.ts';
import { i18n } from '#locales/i18n.ts';

interface Speech {
  pieces: string[];
  voice: string;
  /** 1 is the usual speed. */
  rate: number;
  signal: AbortSignal;
}

/** One answer at a time: whoever begins another ends the first. */
let reading = $state.raw<{ answerId: string; stop: AbortController } | null>(null);

export const isSpeakingResponse = (answerId: string) => reading?.answerId === answerId;

export function stopSpeakingResponse() {
  reading?.stop.abort();
  reading = null;
}

/** Reads an answer aloud to its end: with the service's voice, else with the device's own. */
export async function speakResponse(answer: ChatMessage, model?: CatalogModel) {
  stopSpeakingResponse();
  const { voice: service, split_on: mode } = get(config)?.audio?.tts ?? {};
  const pieces = splitSpeechText(stripDetailsBlocks(answer.content), mode || 'punctuation');
  if (!pieces.some(Boolean)) return toast.info(get(i18n).t('No content to speak'));

  const own = { answerId: answer.id, stop: new AbortController() };
  reading = own;
  const chosen = asRecord(asRecord(get(settings).audio).tts);
  const speech = {
    pieces,
    voice: pickSpeechVoice({ model: model?.info?.meta?.tts?.voice, service, own: chosen }),
    rate: Number(chosen.playbackRate) || 1,
    signal: own.stop.signal,
  };
  void acquireNativeKeepAwake(own).catch(() => false);
  try {
    await speakByService(speech).catch(async (error) => {
      if (speech.signal.aborted) return;
      debugLog('Speech of the service unavailable, this device speaks:', error);
      await speakByDevice(speech);
    });
  } catch {
    if (!speech.signal.aborted) toast.error(get(i18n).t('This answer could not be read aloud.'));
  } finally {
    void releaseNativeKeepAwake(own).catch(() => false);
    if (reading === own) reading = null;
  }
}

/** While one piece is heard, the next is made. */
async function speakByService({ pieces, voice, rate, signal }: Speech) {
  const make = (piece: string) =>
    synthesizeSpeech(readSessionToken(), piece, voice, rateText(rate));
  let next = make(pieces[0]);
  for (let index = 1; !signal.aborted; index++) {
    const audio = await next;
    if (index < pieces.length) {
      next = make(pieces[index]);
      next.catch(() => {});
    }
    await play(audio, signal);
    if (index >= pieces.length) return;
  }
}

async function play(audio: Blob, signal: AbortSignal) {
  if (signal.aborted) return;
  // Only the chat page has one; a shared chat is read aloud as well.
  const onPage = document.getElementById(AUDIO_ELEMENT_ID) as HTMLAudioElement | null;
  const player = onPage ?? new Audio();
  const address = URL.createObjectURL(audio);
  player.src = address;
  try {
    await new Promise((resolve, reject) => {
      player.onended = resolve;
      player.onerror = reject;
      signal.onabort = resolve;
      player.play().catch(reject);
    });
  } finally {
    player.pause();
    URL.revokeObjectURL(address);
  }
}

const CHINESE_SENTENCE = /(?<=[。！？；][”’」』）]*)(?=[^。！？；”’」』）])/;

async function speakByDevice({ pieces, voice, rate, signal }: Speech) {
  // No device takes any length at once: Android refuses long texts, browsers begin late or fall silent in them.
  const sentences = pieces.flatMap((piece) => piece.split(CHINESE_SENTENCE));
  if ((await speakByPhone(sentences, rate, signal)) || signal.aborted) return;

  const voices = await loadSpeechVoices({ signal });
  for (const sentence of sentences) {
    if (signal.aborted) return;
    const utterance = new SpeechSynthesisUtterance(sentence);
    utterance.rate = rate;
    // The settings keep a voice by its name.
    utterance.voice = voices.find(({ voiceURI, name }) => [voiceURI, name].includes(voice)) ?? null;
    await new Promise<unknown>((resolve, reject) => {
      utterance.onend = resolve;
      utterance.onerror = reject;
      signal.onabort = () => resolve(speechSynthesis.cancel());
      speechSynthesis.speak(utterance);
    });
  }
}

/** False where the phone doesn't speak, or no longer does. */
async function speakByPhone(sentences: string[], rate: number, signal: AbortSignal) {
  const lang = get(i18n).language;
  // Android never answers for a sentence that was stopped.
  const stopped = new Promise<false>((resolve) => {
    signal.onabort = () => {
      void stopNativeTextToSpeech().catch(() => false);
      resolve(false);
    };
  });
  for (const sentence of sentences) {
    const spoken = nativeSpeakText(sentence, { lang, rate }).catch(() => false);
    if (!(await Promise.race([spoken, stopped]))) return false;
  }
  return true;
}
