type Load = <Module>(
  module: () => Promise<Module>,
  files: string[],
  importer: string,
) => Promise<Module>;

/**
 * Firefox never again asks for a file of code that once did not arrive: what needs it would stay away until
 * the page is loaded anew. So there the files are fetched first, and imported when all of them have come.
 * `tools/lateCode.ts` puts this around every `import()`.
 */
export function fetchFirst(load: Load): Load {
  if (!navigator.userAgent.includes('Firefox')) return load;
  const here = new Set<string>();

  async function bring(file: string) {
    if (here.has(file)) return;
    const answer = await fetch(file, { cache: 'force-cache' });
    // What a new release has taken away never comes: there the import itself fails, and says so.
    if (answer.status >= 500) throw new Error(`Unable to preload ${file}`);
    await answer.arrayBuffer();
    here.add(file);
  }

  return async (module, files, importer) => {
    // The bundler names files only where there are several.
    const [, own] = /import\(["'`]([^"'`$]+)/.exec(String(module)) ?? [];
    const needed = own ? [...files, own] : files;
    const addresses = new Set(needed.map((file) => new URL(file, importer).href));
    await Promise.all([...addresses].map(bring));
    return load(module, files, importer);
  };
}
