import { Zip, ZipPassThrough } from 'fflate';

/** A ZIP archive that is packed while it is read: only one file at a time is in memory. */
export function archiveOf(files: { name: string; read: () => Uint8Array }[]) {
  const names = namesWithin(files.map(({ name }) => name));
  let next = 0;
  let zip: Zip;
  return new ReadableStream<Uint8Array>({
    start(reader) {
      zip = new Zip((failure, chunk, isLast) => {
        if (failure) return reader.error(failure);
        reader.enqueue(chunk);
        if (isLast) reader.close();
      });
    },
    pull() {
      if (next === files.length) return zip.end();
      const entry = new ZipPassThrough(names[next]);
      zip.add(entry);
      entry.push(files[next].read(), true);
      next += 1;
    },
  });
}

/** Each name once, none that leads out of the folder where somebody unpacks them, and all as Windows takes them. */
export function namesWithin(names: string[]): string[] {
  const taken = new Set<string>();
  return names.map((given) => {
    const parts = given
      .split(/[/\\]/)
      // oxlint-disable-next-line no-control-regex
      .map((part) => part.replace(/[<>:"|?*\u0000-\u001f]/g, '-').trim())
      .filter((part) => !/^\.*$/.test(part));
    const [, stem, ending] = /^(.*?)(\.\w+)?$/s.exec(parts.join('/') || 'file')!;
    let name = stem + (ending ?? '');
    for (let copy = 2; taken.has(name.toLowerCase()); copy += 1)
      name = `${stem} (${copy})${ending ?? ''}`;
    taken.add(name.toLowerCase());
    return name;
  });
}
