/*
 * Plays answers aloud without a sound, so that the order of asking, hearing and stopping lies in
 * the tests' hands. The service gives back a silent recording, the player's `play` does nothing,
 * and a piece is over when `ended` is dispatched. Where the service is made to reject,
 * `speakResponse` turns to the phone and then to the browser's own voice.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { synthesizeSpeech } from '#api/speech.ts';
import { AUDIO_ELEMENT_ID } from '#app/anchors.ts';
import { nativeSpeakText } from '#app/native/bridge.ts';
import { settings } from '#app/stores.ts';
import {
  isSpeakingResponse,
  speakResponse,
  stopSpeakingResponse,
} from '#chat/response/readAloud.svelte.ts';
import { pickSpeechVoice, rateText } from '#chat/response/speechVoices.ts';
import type { ChatMessage } from '#chat/types.ts';
import { toast } from '#components/common/toast.ts';

vi.mock('#api/speech.ts', { spy: true });
vi.mock('#app/native/bridge.ts', { spy: true });
vi.mock('#components/common/toast.ts', { spy: true });

/**
 * Only the two fields that `speakResponse` reads of an answer.
 */
const answer = (id: string, content: string) => ({ id, content }) as ChatMessage;
/**
 * "One is a sentence…" has 57 characters and 12 words, above the 50 and 4 under which `mergeShort`
 * would join the next one to it.
 */
const sentence = (word: string) => `${word} is a sentence that is long enough to be spoken alone.`;
const asked = () => vi.mocked(synthesizeSpeech).mock.calls.map(([, text]) => text.split(' ')[0]);

/** A wave file without a sound. */
const silence = () => {
  const header =
    'RIFF$\0\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0\x40\x1f\0\0\x40\x1f\0\0\x01\0\x08\0data\x08\0\0\0';
  return new Blob([Uint8Array.from(`${header}        `, (sign) => sign.charCodeAt(0))]);
};

let player: HTMLAudioElement;
/** The piece that is heard comes to its end. */
const end = () => player.dispatchEvent(new Event('ended'));

beforeEach(() => {
  vi.clearAllMocks();
  vi.mocked(synthesizeSpeech).mockResolvedValue(silence());
  player = Object.assign(new Audio(), { id: AUDIO_ELEMENT_ID });
  player.play = vi.fn(async () => {});
  document.body.replaceChildren(player);
});

test('pieces are heard one after another, however late the next one comes', async () => {
  const reading = speakResponse(answer('a', `${sentence('One')} ${sentence('Two')}`));
  await vi.waitFor(() => expect(player.play).toHaveBeenCalledTimes(1));
  // "Two" was asked for while "One" had not ended: `speakByService` orders the next piece before
  // it plays the present one.
  expect(asked()).toEqual(['One', 'Two']);

  end();
  await vi.waitFor(() => expect(player.play).toHaveBeenCalledTimes(2));
  expect(isSpeakingResponse('a')).toBe(true);
  end();
  await reading;
  expect(isSpeakingResponse('a')).toBe(false);
});

test('a page without a player of its own is heard, too', async () => {
  document.body.replaceChildren();
  // The player is made inside the code under test and out of reach here, so the prototype is
  // watched.
  const play = vi.spyOn(HTMLMediaElement.prototype, 'play');
  play.mockImplementation(async function (this: HTMLMediaElement) {
    setTimeout(() => this.dispatchEvent(new Event('ended')));
  });
  await speakResponse(answer('a', `${sentence('One')} ${sentence('Two')}`));
  expect(play).toHaveBeenCalledTimes(2);
  // `clearAllMocks` doesn't put the prototype's own `play` back, so it is done here.
  play.mockRestore();
});

test('another answer ends the first, and what was made for it is not heard', async () => {
  let arrive!: (audio: Blob) => void;
  // The first request stays open until `arrive` is called; later ones get the usual result.
  vi.mocked(synthesizeSpeech).mockReturnValueOnce(new Promise((resolve) => (arrive = resolve)));
  const first = speakResponse(answer('a', sentence('First')));
  void speakResponse(answer('b', sentence('Second')));
  await vi.waitFor(() => expect(player.play).toHaveBeenCalledTimes(1));
  arrive(silence());
  await first;

  expect(player.play).toHaveBeenCalledTimes(1);
  // The first reading ends after the second began. It clears `reading` only where that is still
  // its own, so "b" goes on.
  expect([isSpeakingResponse('a'), isSpeakingResponse('b')]).toEqual([false, true]);
  stopSpeakingResponse();
  expect(isSpeakingResponse('b')).toBe(false);
});

test('the device speaks when the service cannot, and nobody speaks of nothing', async () => {
  settings.set({ audio: { tts: { voice: 'Ting-Ting' } } });
  // The browser's setter refuses a plain object as a voice, so it is replaced.
  const voice = vi.spyOn(SpeechSynthesisUtterance.prototype, 'voice', 'set').mockReturnValue();
  const speak = vi.spyOn(speechSynthesis, 'speak').mockImplementation((utterance) => {
    setTimeout(() => utterance.dispatchEvent(new Event('end')));
  });
  vi.spyOn(speechSynthesis, 'getVoices').mockReturnValue([
    { voiceURI: 'x', name: 'Ting-Ting' } as never,
  ]);
  vi.mocked(synthesizeSpeech).mockRejectedValue('Not found');
  await speakResponse(answer('a', `<details type="reasoning">Hm</details>**${sentence('One')}**`));
  expect(speak.mock.calls.map(([{ text }]) => text)).toEqual([sentence('One')]);
  expect(voice).toHaveBeenCalledWith(expect.objectContaining({ name: 'Ting-Ting' }));
  // `CHINESE_SENTENCE` cuts behind the closing ” and not between ！ and ”. The last part has no end
  // mark and is spoken too.
  await speakResponse(answer('a', '他说：“浮起来了！”为什么？想一想'));
  expect(speak.mock.calls.slice(1).map(([{ text }]) => text)).toEqual([
    '他说：“浮起来了！”',
    '为什么？',
    '想一想',
  ]);

  await speakResponse(answer('a', '<details type="reasoning">Hm</details>'));
  expect(toast.info).toHaveBeenCalledWith('No content to speak');
});

// The second sentence never answers, so `reading` can end only through the abort, which wins the
// race in `speakByPhone`. The aborted signal then keeps the browser's voice from starting.
test('a phone speaks one sentence after another, and nothing goes on once it was stopped', async () => {
  vi.mocked(synthesizeSpeech).mockRejectedValue('Not found');
  vi.mocked(nativeSpeakText)
    .mockResolvedValueOnce(true)
    .mockReturnValueOnce(new Promise(() => {}));
  const reading = speakResponse(answer('a', `${sentence('One')} ${sentence('Two')}`));
  const spoken = () => vi.mocked(nativeSpeakText).mock.calls.map(([text]) => text);
  await vi.waitFor(() => expect(spoken()).toEqual([sentence('One'), sentence('Two')]));
  stopSpeakingResponse();
  await reading;
});

// The reader's own voice counts while `defaultVoice` still equals the service's voice: "mine"
// gives way where one is "old" and the other "new". A model's voice goes before both.
test.each([
  ['model', { model: 'model', service: 'new', own: { voice: 'mine', defaultVoice: 'new' } }],
  ['mine', { service: 'new', own: { voice: 'mine', defaultVoice: 'new' } }],
  ['new', { service: 'new', own: { voice: 'mine', defaultVoice: 'old' } }],
])('the voice is %s', (expected, choice) => {
  expect(pickSpeechVoice(choice)).toBe(expected);
});

test('speeds are told as changes', () => {
  expect([0.8, 1, 1.25].map(rateText)).toEqual(['-20%', '', '+25%']);
});
