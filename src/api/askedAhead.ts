declare global {
  interface Window {
    /** What `src/app/startup/questions.js` has asked, and as whom. */
    tarnisAsked?: {
      authorization?: string;
      answers: Record<string, Promise<Response> | undefined>;
      /** Asks what the page at this path shows before all else. */
      ask: (path: string) => void;
    };
  }
}

/** Until then answers serve. Later the page has been there for a while, and asks for what is new. */
let servesUntil = 20_000;

/** Asks what the next page shows first, while the last one gives way. */
export function askForPage(path: string) {
  const asked = globalThis.window?.tarnisAsked;
  if (!asked) return;
  if (performance.now() > servesUntil) asked.answers = {};
  servesUntil = Math.max(servesUntil, performance.now() + 3000);
  try {
    asked.ask(path);
  } catch {
    // The page asks for itself.
  }
}

/** The answer to a question that has been asked already. It serves once, and the same person. */
export function takeAnswer(address: string, authorization?: string): Promise<Response> | undefined {
  const asked = globalThis.window?.tarnisAsked;
  const answer = asked?.answers[address];
  if (!answer || asked.authorization !== authorization) return undefined;
  if (performance.now() > servesUntil) return undefined;
  asked.answers[address] = undefined;
  return answer;
}

/** Something has changed since the questions were asked. */
export function forgetAnswers() {
  const asked = globalThis.window?.tarnisAsked;
  if (asked) asked.answers = {};
}
