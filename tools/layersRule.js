/**
 * The linter's rule for who may import whom: only what stands below, in this order.
 * What is needed from above is loaded with `import()` when it is wanted.
 */
const BELOW_SUBJECTS = [
  /^base\//,
  /^app\/native\//,
  /^api\//,
  /^app\/(?!layouts\/)/,
  /^locales\//,
  /^components\//,
];
const ABOVE_SUBJECTS = [/^(app\/layouts|gallery)\//, /^routes\//];

/** Every other folder is a subject. Styles and single files at the top belong to none. */
const LAYERS = [
  ...BELOW_SUBJECTS,
  /^(?!app\/layouts|gallery|routes|styles)\w+\//,
  ...ABOVE_SUBJECTS,
];

const layerOf = (path) => LAYERS.findIndex((layer) => layer.test(path));

const layers = {
  create(context) {
    const file = context.filename.replaceAll('\\', '/').split('/src/')[1];
    if (!file || file.endsWith('.test.ts')) return {};
    const own = layerOf(file);
    const check = (node) => {
      const target = node.source?.value;
      if (typeof target !== 'string' || node.importKind === 'type') return;
      if (target.startsWith('.') && !file.startsWith('routes/'))
        context.report({ node, message: 'Use the full name: #folder/file.ts' });
      if (own >= 0 && target.startsWith('#') && layerOf(target.slice(1)) > own)
        context.report({ node, message: `${target} stands above: load it with import()` });
    };
    return {
      ImportDeclaration: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    };
  },
};

export default { meta: { name: 'house' }, rules: { layers } };
