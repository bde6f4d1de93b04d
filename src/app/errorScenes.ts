/*
 * Turns the status of a failure into the scene that an error page shows. The status is first
 * reduced to a whole number of at least 400, and that number then picks the place, the texts and
 * the buttons. Texts travel as keys, and the sheet label is translated by a function that the
 * caller hands in. The action objects are shared between scenes, so changing one in place would
 * change it wherever it is used.
 */
import { textKey, textKeys } from '#base/textKey.ts';

export type ErrorActionKind = 'signin' | 'home' | 'retry';

export interface ErrorAction {
  kind: ErrorActionKind;
  labelKey: string;
  primary: boolean;
}

/** One kind of failure, told as a place on the map. */
export interface ErrorScene {
  id: 'gate' | 'fog' | 'blank' | 'compass' | 'folded';
  /** The status shown on the stamp; the sheet that never unfolded has none. */
  code: string;
  seed: number;
  titleKey: string;
  bodyKey: string;
  actions: ErrorAction[];
}

const SIGN_IN: ErrorAction = {
  kind: 'signin',
  labelKey: textKey('Tarnis Error — Sign in'),
  primary: true,
};
const RETRY: ErrorAction = {
  kind: 'retry',
  labelKey: textKey('Tarnis Error — Retry'),
  primary: true,
};
const HOME: ErrorAction = {
  kind: 'home',
  labelKey: textKey('Tarnis Error — Go home'),
  primary: true,
};
/**
 * A copy, so that home can stand second beside a primary button while HOME stays primary where it
 * is alone.
 */
const OR_HOME: ErrorAction = { ...HOME, primary: false };

/** The service gave no configuration: there is no map to be lost on yet. */
export const PUBLIC_FALLBACK_SCENE: ErrorScene = {
  id: 'folded',
  code: '',
  seed: 7,
  titleKey: textKey('Tarnis Error — Public fallback title'),
  bodyKey: textKey('Tarnis Error — Public fallback body'),
  actions: [RETRY, OR_HOME],
};

export function errorSceneForStatus(status: unknown): ErrorScene {
  // A status in a string counts as unknown, just as NaN, infinity and numbers below 400 do.
  const known = typeof status === 'number' && Number.isFinite(status) && status >= 400;
  // Drops a fraction, so 404.9 gives the seed 404 and the code '404'.
  const seed = known ? Math.trunc(status) : 500;
  return { seed, code: String(seed), ...sceneFor(seed) };
}

function sceneFor(status: number): Omit<ErrorScene, 'seed' | 'code'> {
  if (status === 401)
    return {
      id: 'gate',
      ...textKeys({
        titleKey: 'Tarnis Error — Sign in heading',
        bodyKey: 'Tarnis Error — Sign in body',
      }),
      actions: [SIGN_IN, OR_HOME],
    };
  if (status === 403)
    return {
      id: 'fog',
      ...textKeys({
        titleKey: 'Tarnis Error — Permission heading',
        bodyKey: 'Tarnis Error — Permission body',
      }),
      actions: [HOME],
    };
  // Must come after 401 and 403, which it would take in. With nothing below 400 let through, 418
  // ends here and 503 goes on to the last scene.
  if (status < 500)
    return {
      id: 'blank',
      ...textKeys({
        titleKey: 'Tarnis Error — Not found heading',
        bodyKey: 'Tarnis Error — Not found body',
      }),
      actions: [HOME],
    };
  return {
    id: 'compass',
    titleKey: textKey('Tarnis Error — Heading'),
    bodyKey: textKey('Tarnis Error — Body'),
    actions: [RETRY, OR_HOME],
  };
}

export function sheetLabelFor(
  scene: ErrorScene,
  translate: (key: string, values?: Record<string, unknown>) => string,
): string {
  return scene.code
    ? translate('Tarnis Error — Sheet', { code: scene.code })
    : translate('Tarnis Error — Sheet pending');
}
