import { path, readBlob, tokenClient } from '#api/request.ts';

const speech = tokenClient({ alwaysAuthorize: true });

export interface SpeechVoice {
  id: string;
  name: string;
}

/** The text read aloud. `rate` is a change of speed such as "+25%" or "-10%"; empty for none. */
export const synthesizeSpeech = (token: string, input: string, voice = '', rate = '') =>
  speech.post<Blob>(token, path`/speech/speech`, { input, voice, rate }, { read: readBlob });

export const getSpeechVoices = (token: string) =>
  speech.get<{ voices?: SpeechVoice[] } | null>(token, path`/speech/voices`, undefined, {
    headers: {},
  });
