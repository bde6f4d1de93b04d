/**
 * The linter's rule for who may import whom: only what stands below, in this order.
 * What is needed from above is loaded with `import()` when it is wanted.
 */
const SUBJECTS =
  'account|content|chat|composer|library|models|knowledge|wrongbook|assessment|school|classroom|community|settings|admin';

const LAYERS = [
  /^base\//,
  /^app\/native\//,
  /^api\//,
  /^app\/(?!layouts\/)/,
  /^locales\//,
  /^components\//,
  new RegExp(`^(${SUBJECTS})/`),
  /^(app\/layouts|gallery)\//,
  /^routes\//,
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
