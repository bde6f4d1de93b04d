import {
  cpSync,
  existsSync,
  globSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { constants, setPriority } from 'node:os';
import { dirname, resolve } from 'node:path';
import { brotliCompressSync, gzipSync } from 'node:zlib';
import compat from 'core-js-compat';
import { build, type Rolldown } from 'vite';
import { run } from '../run.ts';
import { translateStyles } from './styles.ts';
import { OLDEST } from './oldest.ts';

const BUILT = '.svelte-kit/former/pages';
const FOLDER = '_tarnis/former';
const READY = '.svelte-kit/former/ready';

const camelCase = (name: string) => name.replace(/-(\w)/g, (_, letter) => letter.toUpperCase());

/** Modules for the built-ins that such browsers lack and the client names somewhere. */
function builtIns(code: string) {
  const words = new Set(code.match(/[A-Za-z]\w+/g));
  const { list } = compat({ targets: OLDEST, modules: /^(es|web)\./ });
  return list.filter((module) => {
    const [, owner, member = owner] = module.split('.');
    return member === 'constructor' || words.has(camelCase(member));
  });
}

/** The file that a browser of former years runs first: see `page.ts`. */
async function firstFile(code: string) {
  const [, page] = readFileSync(`${BUILT}/index.html`, 'utf8').split(
    /<script data-tarnis-former>\s*<\/script>/,
  );
  if (!page) throw new Error('The start-up page has no place for the client of former years.');
  const modules: Record<string, string> = {
    'virtual:built-ins': builtIns(code)
      .map((name) => `import 'core-js/modules/${name}.js';`)
      .join('\n'),
    'virtual:page': `export default ${JSON.stringify(page)};`,
  };
  const result = await build({
    configFile: false,
    publicDir: false,
    logLevel: 'warn',
    oxc: false,
    plugins: [
      {
        name: 'tarnis-former-page',
        resolveId: (id) => (id in modules ? `\0${id}` : undefined),
        load: (id) => modules[id.slice(1)],
      },
    ],
    build: {
      write: false,
      target: 'es2015',
      rolldownOptions: {
        tsconfig: false,
        input: resolve(import.meta.dirname, 'page.ts'),
        output: { format: 'iife' },
      },
    },
  });
  return (result as Rolldown.RolldownOutput).output[0].code;
}

/** Writes a file, compressed like those of today's client. */
function write(file: string, content: string | Buffer) {
  const target = `${READY}/${file}`;
  mkdirSync(dirname(target), { recursive: true });
  writeFileSync(target, content);
  if (!/\.(js|css|json|svg)$/.test(file)) return;
  writeFileSync(`${target}.gz`, gzipSync(content));
  writeFileSync(`${target}.br`, brotliCompressSync(content));
}

/**
 * Builds the client once more, for browsers of former years, and lays it beside the files of today's. The
 * head of the start-up page sends such browsers here (`src/app/startup/former.js`).
 */
async function buildFormer() {
  // Until then it tells such browsers that their client is on the way.
  const first = resolve(import.meta.dirname, 'tooOld.js');
  if (!existsSync(`build/${FOLDER}`)) cpSync(first, `build/${FOLDER}/tooOld.js`);

  const env = { TARNIS_FORMER: '1' };
  // It has folders of its own, and today's may be built meanwhile.
  const args = ['build', '--logLevel', 'warn', '--bypass-lock'];
  if (await run('vite', args, { quiet: true, env }))
    throw new Error('The client for browsers of former years could not be built.');

  rmSync(READY, { recursive: true, force: true });
  const from = `${BUILT}/${FOLDER}`;
  const code: string[] = [];
  for (const file of globSync('**/*.*', { cwd: from })) {
    const content = readFileSync(`${from}/${file}`);
    if (file.endsWith('.js')) code.push(content.toString());
    write(file, file.endsWith('.css') ? await translateStyles(content.toString()) : content);
  }
  write('tooOld.js', readFileSync(first));
  write('page.js', await firstFile(code.join('\n')));
  // All at once: nobody gets a half.
  rmSync(`build/${FOLDER}`, { recursive: true, force: true });
  renameSync(READY, `build/${FOLDER}`);
}

if (process.argv.includes('--aside')) setPriority(constants.priority.PRIORITY_LOW);
await buildFormer();
