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

const SIGN_IN: ErrorAction = { kind: 'signin', labelKey: 'Tarnis Error — Sign in', primary: true };
const RETRY: ErrorAction = { kind: 'retry', labelKey: 'Tarnis Error — Retry', primary: true };
const HOME: ErrorAction = { kind: 'home', labelKey: 'Tarnis Error — Go home', primary: true };
const OR_HOME: ErrorAction = { ...HOME, primary: false };

/** The service gave no configuration: there is no map to be lost on yet. */
export const PUBLIC_FALLBACK_SCENE: ErrorScene = {
  id: 'folded',
  code: '',
  seed: 7,
  titleKey: 'Tarnis Error — Public fallback title',
  bodyKey: 'Tarnis Error — Public fallback body',
  actions: [RETRY, OR_HOME],
};

export function errorSceneForStatus(status: unknown): ErrorScene {
  const known = typeof status === 'number' && Number.isFinite(status) && status >= 400;
  const seed = known ? Math.trunc(status) : 500;
  return { seed, code: String(seed), ...sceneFor(seed) };
}

function sceneFor(status: number): Omit<ErrorScene, 'seed' | 'code'> {
  if (status === 401) return { id: 'gate', ...texts('Sign in'), actions: [SIGN_IN, OR_HOME] };
  if (status === 403) return { id: 'fog', ...texts('Permission'), actions: [HOME] };
  if (status < 500) return { id: 'blank', ...texts('Not found'), actions: [HOME] };
  return {
    id: 'compass',
    titleKey: 'Tarnis Error — Heading',
    bodyKey: 'Tarnis Error — Body',
    actions: [RETRY, OR_HOME],
  };
}

const texts = (name: string) => ({
  titleKey: `Tarnis Error — ${name} heading`,
  bodyKey: `Tarnis Error — ${name} body`,
});

export function sheetLabelFor(
  scene: ErrorScene,
  translate: (key: string, values?: Record<string, unknown>) => string,
): string {
  return scene.code
    ? translate('Tarnis Error — Sheet', { code: scene.code })
    : translate('Tarnis Error — Sheet pending');
}
