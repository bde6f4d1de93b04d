/**
 * The linter's rule for who may import whom: only what stands above, in this order.
 * What is needed from below is loaded with `import()` when it is wanted.
 */
const ABOVE_SUBJECTS = [
  /^base\//,
  /^app\/native\//,
  /^api\//,
  /^app\/(?!layouts\/)/,
  /^locales\//,
  /^components\//,
];
const BELOW_SUBJECTS = [/^(app\/layouts|gallery)\//, /^routes\//];

/** Every other folder is a subject. Styles and single files at the top belong to none. */
const CLIENT = [
  ...ABOVE_SUBJECTS,
  /^(?!app\/layouts|gallery|routes|styles)\w+\//,
  ...BELOW_SUBJECTS,
];

/** Single files at the top hold together what all floors share. */
const SERVICE = [
  /^base\//,
  /^people\//,
  /^answers\//,
  /^school\//,
  /^learning\//,
  /^community\//,
  /^(leaving\.ts$|seeds\/)/,
  /^(areas|example)\//,
];

const floorIn = (floors, path) => floors.findIndex((floor) => floor.test(path));

const layers = {
  create(context) {
    const [, part, file] =
      /\/(src|service)\/(.+)$/.exec(context.filename.replaceAll('\\', '/')) ?? [];
    if (!file || file.endsWith('.test.ts')) return {};
    const floors = part === 'src' ? CLIENT : SERVICE;
    const own = floorIn(floors, file);
    const check = (node) => {
      const target = node.source?.value;
      if (typeof target !== 'string' || node.importKind === 'type') return;
      if (part === 'src' && target.startsWith('.') && !file.startsWith('routes/'))
        context.report({ node, message: 'Use the full name: #folder/file.ts' });
      if (own < 0 || !/^[#.]/.test(target)) return;
      const path = new URL(target.replace('#', '/'), `file:///${file}`).pathname.slice(1);
      if (floorIn(floors, path) > own)
        context.report({ node, message: `${target} stands below: load it with import()` });
    };
    return {
      ImportDeclaration: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    };
  },
};

export default { meta: { name: 'house' }, rules: { layers } };
