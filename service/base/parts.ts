/** Milliseconds of work, after which whoever waits comes first. */
const PART = 15;

/** Works through a list until it is time for others. */
export function workOn<T>(rest: Iterator<T>, work: (item: T) => void): boolean {
  const until = performance.now() + PART;
  for (let item = rest.next(); !item.done; item = rest.next()) {
    work(item.value);
    if (performance.now() > until) return true;
  }
  return false;
}

/** Lets others have their turn. */
export const breathe = () => new Promise<void>((resolve) => setImmediate(resolve));

/** A long list, without holding up anybody. */
export async function inParts<T, Result>(list: T[], work: (item: T) => Result): Promise<Result[]> {
  const made: Result[] = [];
  const rest = list.values();
  while (workOn(rest, (item) => made.push(work(item)))) await breathe();
  return made;
}

/** A long list as JSON, in pieces that are made as they are sent. */
export async function* jsonInParts<T>(list: T[], shown: (item: T) => unknown) {
  const rest = list.values();
  let before = '[';
  for (let goesOn = true; goesOn; await breathe()) {
    const part: string[] = [];
    goesOn = workOn(rest, (item) => part.push(JSON.stringify(shown(item))));
    if (!part.length) continue;
    yield before + part.join();
    before = ',';
  }
  yield before === '[' ? '[]' : ']';
}
