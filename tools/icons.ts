/** Draws the icon files of public/static/ from the mark: `node tools/icons.ts` after a change of it. */
import { readFileSync, writeFileSync } from 'node:fs';
import { resolve } from 'node:path';
import { chromium } from 'playwright-core';
import { findBrowser } from './browser.ts';

const FOLDER = resolve(import.meta.dirname, '../public/static');
const mark = readFileSync(resolve(FOLDER, 'tarnis-mark.svg'), 'utf8');

const browser = await chromium.launch({ executablePath: findBrowser() });
const page = await browser.newPage();

/** A square picture of the mark; `share` is the part of its width that the mark takes. */
async function draw(size: number, share: number, paper = 'transparent') {
  await page.setViewportSize({ width: size, height: size });
  await page.setContent(
    `<style>body { display: grid; place-items: center; height: 100vh; margin: 0; background: ${paper} }
    svg { width: ${share * 100}vw; height: auto }</style>${mark}`,
  );
  return page.screenshot({ omitBackground: true });
}

/** An .ico file is a table of contents in front of plain PNG pictures. */
function icon(pictures: { size: number; png: Buffer }[]) {
  const table = Buffer.alloc(6 + 16 * pictures.length);
  table.writeUInt16LE(1, 2);
  table.writeUInt16LE(pictures.length, 4);
  let offset = table.length;
  pictures.forEach(({ size, png }, index) => {
    const entry = 6 + 16 * index;
    table.writeUInt8(size, entry);
    table.writeUInt8(size, entry + 1);
    table.writeUInt16LE(1, entry + 4);
    table.writeUInt16LE(32, entry + 6);
    table.writeUInt32LE(png.length, entry + 8);
    table.writeUInt32LE(offset, entry + 12);
    offset += png.length;
  });
  return Buffer.concat([table, ...pictures.map(({ png }) => png)]);
}

const PAPER = '#fdfefd';
const files: Record<string, Buffer> = {
  'tarnis-mark.png': await draw(512, 0.9),
  'tarnis-mark-96.png': await draw(96, 0.94),
  // Phones cut these to their own shape, so the mark stands well inside.
  'tarnis-touch.png': await draw(180, 0.56, PAPER),
  'tarnis-icon-192.png': await draw(192, 0.56, PAPER),
  'tarnis-icon-512.png': await draw(512, 0.56, PAPER),
  'tarnis-mark.ico': icon([
    { size: 16, png: await draw(16, 1) },
    { size: 32, png: await draw(32, 1) },
    { size: 48, png: await draw(48, 0.96) },
  ]),
};
for (const [name, data] of Object.entries(files)) writeFileSync(resolve(FOLDER, name), data);
await browser.close();
