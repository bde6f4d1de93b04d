/** Puts one piece of code in order, in a thread of its own: strange code can keep a formatter busy for ever. */
import { parentPort, workerData } from 'node:worker_threads';

const { code, language } = workerData as { code: string; language: string };

async function format(): Promise<string | undefined> {
  if (['python', 'py'].includes(language)) return (await import('@wasm-fmt/ruff_fmt')).format(code);
  const prettier = await import('prettier');
  const { languages } = await prettier.getSupportInfo();
  const known = languages.find(
    ({ name, aliases, extensions }) =>
      name.toLowerCase() === language ||
      aliases?.includes(language) ||
      extensions?.includes(`.${language}`),
  );
  return known && prettier.format(code, { parser: known.parsers[0] });
}

parentPort!.postMessage(await format());
