import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { promisify } from 'node:util';
import { brotliCompress, constants } from 'node:zlib';
import type { Plugin } from 'vite';
import { EXPORT_FONTS } from '../service/base/exportFonts.ts';

const FOLDER = resolve(import.meta.dirname, '../public/tarnis/typefaces');
const compress = promisify(brotliCompress);

/** Puts the fonts that PDF files embed where the client asks for them. They come from packages. */
export function exportFonts(): Plugin {
  return {
    name: 'tarnis-export-fonts',
    async buildStart() {
      for (const [name, file] of Object.entries(EXPORT_FONTS)) {
        const target = resolve(FOLDER, `TarnisSans-Export-${name}.ttf`);
        if (existsSync(target)) continue;
        const bytes = readFileSync(file);
        const params = { [constants.BROTLI_PARAM_QUALITY]: 5 };
        writeFileSync(`${target}.br`, await compress(bytes, { params }));
        // The last to be there: whoever sees it finds the other as well.
        writeFileSync(`${target}.${process.pid}`, bytes);
        renameSync(`${target}.${process.pid}`, target);
      }
    },
  };
}
