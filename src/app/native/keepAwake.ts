import { setNativeKeepAwake } from '#app/native/bridge.ts';

/** The screen stays on as long as anybody needs it. Owners are any values, told apart by identity. */
const owners = new Set<unknown>();
let applied = false;
let transition: Promise<unknown> = Promise.resolve();

/** One change after another, each to what is wanted by then. */
function sync(): Promise<boolean> {
  const link = transition.then(async () => {
    const wanted = owners.size > 0;
    if (wanted === applied) return true;
    const done = await setNativeKeepAwake(wanted);
    if (done) applied = wanted;
    return done;
  });
  transition = link.catch(() => {});
  return link;
}

export async function acquireNativeKeepAwake(owner: unknown): Promise<boolean> {
  owners.add(owner);
  let awake = false;
  try {
    awake = await sync();
    return awake && owners.has(owner);
  } finally {
    if (!awake) owners.delete(owner);
  }
}

export function releaseNativeKeepAwake(owner: unknown): Promise<boolean> {
  owners.delete(owner);
  return sync();
}
