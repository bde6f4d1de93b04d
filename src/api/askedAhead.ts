declare global {
  interface Window {
    /** What `src/app/startup/questions.js` has asked, and as whom. */
    tarnisAsked?: {
      authorization?: string;
      answers: Record<string, Promise<Response> | undefined>;
    };
  }
}

/** After so many milliseconds the page has been there for a while, and asks for what is new. */
const LONGEST_START = 20_000;

/** The answer to a question that the start-up page has asked already. It serves once, and the same person. */
export function takeAnswer(address: string, authorization?: string): Promise<Response> | undefined {
  const asked = globalThis.window?.tarnisAsked;
  const answer = asked?.answers[address];
  if (!answer || asked.authorization !== authorization) return undefined;
  if (performance.now() > LONGEST_START) return undefined;
  asked.answers[address] = undefined;
  return answer;
}
