/**
 * Wraps a call so that only its newest run answers; overtaken runs give `undefined`, and so do all
 * that are on their way when `cancel` is called.
 */
export function latest<Args extends unknown[], Answer>(call: (...args: Args) => Promise<Answer>) {
  let runs = 0;
  const newest = async (...args: Args): Promise<Answer | undefined> => {
    const run = ++runs;
    try {
      const answer = await call(...args);
      if (run === runs) return answer;
    } catch (error) {
      if (run === runs) throw error;
    }
  };
  return Object.assign(newest, { cancel: () => void runs++ });
}
