import { fileURLToPath } from 'node:url';

const packaged = (name: string) =>
  fileURLToPath(import.meta.resolve(`@expo-google-fonts/${name}.ttf`));

/** The fonts of PDF files: all of Chinese, and the signs that it lacks. */
export const EXPORT_FONTS = {
  Regular: packaged('noto-sans-sc/400Regular/NotoSansSC_400Regular'),
  Signs: packaged('noto-sans/400Regular/NotoSans_400Regular'),
};
