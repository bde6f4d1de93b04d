import postcss, { type AtRule, type Container, type Declaration, type Rule } from 'postcss';
import presetEnv from 'postcss-preset-env';
import { OLDEST } from './oldest.ts';
import { replaceCalls } from './selectors.ts';

/** The layers of `styles/app.css`. What stands in none of them comes last. */
const LAYERS = ['properties', 'theme', 'base', 'gaps', 'components', 'subjects', 'utilities'];

const isInKeyframes = ({ parent }: Rule) =>
  parent?.type === 'atrule' && (parent as AtRule).name.endsWith('keyframes');

/** An id that nothing has weighs more than all classes, so a rule with more of them wins. */
const weigh = (selector: string, place: number) =>
  selector.replace(/^(\s*(?:\*|[a-z][\w-]*)?)/i, `$1${':not(#\\#)'.repeat(place)}`);

/** Where a rule stands among the layers. */
function placeOf(rule: Rule) {
  for (let node = rule.parent as Container | undefined; node; node = node.parent as Container) {
    if (node.type !== 'atrule' || (node as AtRule).name !== 'layer') continue;
    const place = LAYERS.indexOf((node as AtRule).params.split('.')[0]);
    if (place < 0) throw new Error(`Unknown layer: ${(node as AtRule).params}`);
    return place;
  }
  return LAYERS.length;
}

const isFlexible = (size: string) => /\d(%|[dsl]?v[hw]|cqw|cqi)/.test(size);
const asSize = (sum: string) => (/ [-+*/] /.test(sum) ? `calc(${sum})` : sum);

/** On a phone the share of the screen is the smaller one of two sizes. */
function chooseSize(value: string) {
  let result = replaceCalls(value, /\bmin\(/, (sizes) =>
    asSize(sizes.find(isFlexible) ?? sizes[0]),
  );
  result = replaceCalls(result, /\bmax\(/, (sizes) =>
    asSize(sizes.find((size) => !isFlexible(size)) ?? sizes[0]),
  );
  return replaceCalls(result, /\bclamp\(/, ([smallest]) => asSize(smallest));
}

/** A wash over a surface goes; of two colours the stronger one stays. */
function chooseColour(value: string, property: string) {
  return replaceCalls(value, /\bcolor-mix\(/, ([, first, second]) => {
    const [, colour, share = '50%'] = /^(.+?)\s*([\d.]+%|(?<=.)var\(--[\w-]+\))?$/.exec(first)!;
    // The theme's own tints are washes, its inks are not.
    if (share.startsWith('var(') ? !share.includes('tint') : parseFloat(share) >= 50) return colour;
    if (!second.startsWith('transparent')) return second.replace(/ [\d.]+%$/, '');
    return /border|outline/.test(property) ? 'var(--tn-border)' : 'transparent';
  });
}

/** What a value needs of a browser, and what it becomes without: in the order in which browsers learned it. */
const VALUES: {
  needs: string;
  found: RegExp;
  replace: (value: string, property: string) => string;
}[] = [
  {
    needs: '(padding: env(safe-area-inset-top, 0px))',
    found: /\benv\(/,
    replace: (value) => replaceCalls(value, /\benv\(/, ([, instead = '0px']) => instead),
  },
  { needs: '(width: min(1px, 2px))', found: /(^|[^\w-])(min|max|clamp)\(/, replace: chooseSize },
  {
    needs: '(height: 100dvh)',
    found: /\d[dsl]v[hw]\b/,
    replace: (value) => value.replace(/(\d)[dsl](v[hw])\b/g, '$1$2'),
  },
  {
    needs: '(color: color-mix(in srgb, #000 50%, #fff))',
    found: /color-mix\(/,
    replace: chooseColour,
  },
];

/** Gives a rule values that the oldest browsers know, and better ones in rules of their own behind it. */
function translateValues(rule: Rule) {
  const better = VALUES.map(() => new Map<string, Declaration[]>());
  rule.each((node) => {
    if (node.type !== 'decl') return;
    const needed = VALUES.filter(({ found }) => found.test(node.value));
    /** The value for a browser that has learned so many of them. */
    const valueAt = (learned: number) =>
      needed.slice(learned).reduce((value, { replace }) => replace(value, node.prop), node.value);
    const values = [...needed.keys(), needed.length].map(valueAt);
    for (const [place, value] of values.entries()) {
      if (!place) continue;
      const params = needed
        .slice(0, place)
        .map(({ needs }) => needs)
        .join(' and ');
      const level = better[place - 1];
      level.set(params, [...(level.get(params) ?? []), node.clone({ value })]);
    }
    node.value = values[0];
  });
  for (const [params, declarations] of better.flatMap((level) => [...level]).toReversed()) {
    const again = rule.clone({ nodes: [] });
    again.append(declarations);
    rule.after(postcss.atRule({ name: 'supports', params, nodes: [again] }));
  }
}

/** `translate`, `scale` and `rotate` were no properties of their own. */
function joinTransforms(rule: Rule) {
  const steps: string[] = [];
  rule.each((node) => {
    if (node.type !== 'decl' || !/^(translate|scale|rotate)$/.test(node.prop)) return;
    const sizes = node.value.replace(/ (?![^(]*\))/, ', ');
    steps.push(node.value === 'none' ? 'none' : `${node.prop}(${sizes})`);
  });
  const hasOwn = rule.some((node) => node.type === 'decl' && node.prop === 'transform');
  if (!steps.length || hasOwn || isInKeyframes(rule)) return;
  const value = steps.filter((step) => step !== 'none').join(' ') || 'none';
  const again = rule.clone({ nodes: [] });
  again.append({ prop: 'transform', value });
  rule.after(postcss.atRule({ name: 'supports', params: 'not (translate: 0)', nodes: [again] }));
}

const valueOf = (rule: Rule, property: string) =>
  rule.nodes.findLast((node) => node.type === 'decl' && node.prop === property) as
    Declaration | undefined;

/** Gaps between the children of a flexible box are margins: weaker than any that a child has itself. */
function translateGap(rule: Rule, marks: Set<string>) {
  const display = valueOf(rule, 'display')?.value ?? '';
  const [, row, column = row] =
    /^(\S+?\)?)(?: (\S+))?$/.exec(valueOf(rule, 'gap')?.value ?? '') ?? [];
  const [above = row, beside = column] = ['row-gap', 'column-gap'].map(
    (property) => valueOf(rule, property)?.value,
  );
  if ((!above && !beside) || /grid|block/.test(display) || isInKeyframes(rule)) return;
  // A utility doesn't tell which box it is for.
  const boxes = /flex/.test(display) ? [''] : ['.flex', '.inline-flex'];
  const isUtility = !/flex/.test(display);
  if (isUtility && placeOf(rule) !== LAYERS.indexOf('utilities')) return;
  const isColumn = valueOf(rule, 'flex-direction')?.value.startsWith('column');
  const wraps = valueOf(rule, 'flex-wrap')?.value === 'wrap';

  const gaps: Rule[] = [];
  const add = (suffix: string, children: string, margins: Record<string, string | undefined>) => {
    const again = rule.clone({ nodes: [] });
    again.selectors = rule.selectors
      .filter((selector) => !/:(before|after)|::/.test(selector))
      .flatMap((selector) =>
        boxes.map((box) => `.tn-legacy-flex-gap ${selector}${box}${suffix} > ${children}`),
      );
    for (const [prop, value] of Object.entries(margins)) if (value) again.append({ prop, value });
    if (again.selectors.length && again.nodes.length) gaps.push(again);
  };
  const next = '* + *';
  if (wraps) {
    add('', '*', { 'margin-bottom': above });
    add('', '*:not(:last-child)', { 'margin-right': beside });
  } else if (isColumn) add('', next, { 'margin-top': above });
  else {
    add('', next, { 'margin-left': beside });
    // What follows it is plain text.
    add('', 'svg:only-child', { 'margin-right': beside });
    const marked = rule.selectors.filter((selector) => marks.has(selector));
    const selectors = marked.map((selector) => `.tn-legacy-flex-gap ${selector}:before`);
    const mark = postcss.rule({
      selectors,
      nodes: [postcss.decl({ prop: 'margin-right', value: beside })],
    });
    if (marked.length && beside) gaps.push(mark);
  }
  if (isUtility) {
    add('.flex-col', next, { 'margin-left': '0', 'margin-top': above });
    add('.flex-wrap', '*', { 'margin-left': '0', 'margin-right': beside, 'margin-bottom': above });
  }
  const layer = postcss.atRule({ name: 'layer', params: 'gaps', nodes: gaps });
  if (gaps.length) rule.after(layer);
}

/** A button could be no grid: it becomes a flexible box, a row where the grid has columns. */
function translateButton(rule: Rule) {
  if (!/grid/.test(valueOf(rule, 'display')?.value ?? '')) return;
  const selectors = rule.selectors.flatMap((selector) => {
    const [own] = /[^\s>+~]*$/.exec(selector)!;
    if (/^[a-z*]/i.test(own) ? !own.startsWith('button') : /:(before|after)|[()]/.test(own))
      return [];
    const before = selector.slice(0, selector.length - own.length);
    return [`.tn-legacy-flex-gap ${before}button${own.replace(/^button/, '')}`];
  });
  if (!selectors.length) return;
  const hasColumns = rule.some(
    (node) => node.type === 'decl' && /^grid(-template(-columns)?)?$/.test(node.prop),
  );
  const isCentred = /center/.test(
    (valueOf(rule, 'place-items') ?? valueOf(rule, 'justify-items'))?.value ?? '',
  );
  const gap = valueOf(rule, 'gap')
    ?.value.split(' ')
    .at(hasColumns ? -1 : 0);
  const box = rule.clone({ nodes: [], selectors });
  const display = valueOf(rule, 'display')!.value.replace('grid', 'flex');
  box.append({ prop: 'display', value: display });
  if (!hasColumns) {
    box.append({ prop: 'flex-direction', value: 'column' });
    box.append({ prop: 'justify-content', value: 'center' });
  }
  if (hasColumns || isCentred) box.append({ prop: 'align-items', value: 'center' });
  rule.after(box);
  if (!gap) return;
  const next = rule.clone({
    nodes: [],
    selectors: selectors.map((selector) => `${selector} > * + *`),
  });
  next.append({ prop: hasColumns ? 'margin-left' : 'margin-top', value: gap });
  rule.after(postcss.atRule({ name: 'layer', params: 'gaps', nodes: [next] }));
}

const translate = postcss([
  {
    postcssPlugin: 'tarnis-before',
    Once(root) {
      // What stands behind these conditions is translated itself: first values of registered properties, and mixed colours.
      root.walkAtRules('supports', (rule) => {
        if (/hyphens.*margin-trim|color-mix\(in lab, red, red\)/.test(rule.params))
          rule.replaceWith(rule.nodes ?? []);
      });
      root.walkRules((rule) => {
        rule.selector = rule.selector.replaceAll(':where(', ':is(');
      });
      // Boxes that begin with a mark drawn by the styles.
      const marks = new Set<string>();
      root.walkRules(/:before$/, (rule) => {
        if (valueOf(rule, 'content') && valueOf(rule, 'position')?.value !== 'absolute')
          for (const selector of rule.selectors) marks.add(selector.replace(/::?before$/, ''));
      });
      root.walkRules((rule) => {
        joinTransforms(rule);
        translateGap(rule, marks);
        translateButton(rule);
      });
      root.walkRules((rule) => {
        if (!(rule.parent?.type === 'atrule' && (rule.parent as AtRule).name === 'supports'))
          translateValues(rule);
      });
    },
  },
  presetEnv({
    browsers: [`chrome ${OLDEST.chrome}`, `ios_saf ${OLDEST.ios}`],
    stage: 2,
    features: {
      'cascade-layers': false,
      'custom-properties': false,
      'color-mix': false,
      'color-mix-variadic-function-arguments': false,
      'focus-visible-pseudo-class': { preserve: true },
      'has-pseudo-class': { preserve: true, specificityMatchingName: 'tn-none' },
      'is-pseudo-class': { preserve: false, specificityMatchingName: 'tn-none' },
      'gap-properties': false,
    },
  }),
  {
    postcssPlugin: 'tarnis-layers',
    OnceExit(root) {
      root.walkRules((rule) => {
        if (isInKeyframes(rule)) return;
        const place = placeOf(rule);
        rule.selectors = rule.selectors.map((selector) => weigh(selector, place));
      });
      const layers: AtRule[] = [];
      root.walkAtRules('layer', (layer) => void layers.push(layer));
      // The inner ones first.
      for (const layer of layers.toReversed()) layer.replaceWith(layer.nodes ?? []);
    },
  },
]);

/** Writes a stylesheet in the words of browsers from 2018 on. */
export async function translateStyles(css: string) {
  const { css: translated } = await translate.process(css, { from: undefined });
  return translated;
}
