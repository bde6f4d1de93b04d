/** Whether a path leads to something that its folder hides, such as `.git/config`. */
export const isHiddenPath = (path: string) => path.split('/').some((part) => part.startsWith('.'));

/** The same file under its path within a folder. */
const named = (file: File, name: string) => new File([file], name, { type: file.type });

type DirectoryPicker = () => Promise<FileSystemDirectoryHandle>;

/** The files of a folder that the person chooses; null when they choose none. */
export async function pickDirectoryFiles(): Promise<File[] | null> {
  const pick = (window as { showDirectoryPicker?: DirectoryPicker }).showDirectoryPicker;
  if (!pick) return pickByInput();
  try {
    return await filesIn(await pick.call(window));
  } catch (failure) {
    if (failure instanceof DOMException && failure.name === 'AbortError') return null;
    throw failure;
  }
}

async function filesIn(folder: FileSystemDirectoryHandle, parent = ''): Promise<File[]> {
  const files: File[] = [];
  const entries = (folder as unknown as { values(): AsyncIterable<FileSystemHandle> }).values();
  for await (const entry of entries) {
    const path = parent + entry.name;
    if (isHiddenPath(path)) continue;
    if (entry.kind === 'directory')
      files.push(...(await filesIn(entry as FileSystemDirectoryHandle, `${path}/`)));
    else files.push(named(await (entry as FileSystemFileHandle).getFile(), path));
  }
  return files;
}

function pickByInput(): Promise<File[] | null> {
  const { promise, resolve } = Promise.withResolvers<File[] | null>();
  const input = document.createElement('input');
  Object.assign(input, { type: 'file', multiple: true, webkitdirectory: true, hidden: true });
  input.onchange = () => {
    const files = [...(input.files ?? [])];
    resolve(
      files
        .map((file) => named(file, file.webkitRelativePath || file.name))
        .filter(({ name }) => !isHiddenPath(name)),
    );
  };
  input.oncancel = () => resolve(null);
  document.body.append(input);
  input.click();
  return promise.finally(() => input.remove());
}

/** All files that were dropped, those in folders too. The drop holds its entries only for a moment. */
export async function droppedFiles({ items, files }: DataTransfer): Promise<File[]> {
  const dropped = [...items].map((item) => item.webkitGetAsEntry?.() ?? item.getAsFile());
  if (!dropped.length) return [...files];
  const found = await Promise.all(
    dropped.map((entry) => (entry instanceof File ? [entry] : collectEntryFiles(entry))),
  );
  return found.flat();
}

export async function collectEntryFiles(
  entry: FileSystemEntry | null,
  parent = '',
): Promise<File[]> {
  if (!entry) return [];
  const path = parent ? `${parent}/${entry.name}` : entry.name;
  if (isHiddenPath(path)) return [];
  if (entry.isFile) {
    const file = await new Promise<File>((resolve, reject) =>
      (entry as FileSystemFileEntry).file(resolve, reject),
    );
    return [named(file, path)];
  }
  if (!entry.isDirectory) return [];
  const reader = (entry as FileSystemDirectoryEntry).createReader();
  const files: File[] = [];
  // A folder tells its entries in parts, and is through when one is empty.
  for (;;) {
    const part = await new Promise<FileSystemEntry[]>((resolve, reject) =>
      reader.readEntries(resolve, reject),
    );
    if (!part.length) return files;
    for (const inner of part) files.push(...(await collectEntryFiles(inner, path)));
  }
}
