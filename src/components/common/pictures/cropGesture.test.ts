import { beforeEach, expect, test, vi } from 'vitest';
import type { CropEditor } from '#components/common/pictures/cropEditor.svelte.ts';
import type { CropRect } from '#components/common/pictures/cropGeometry.ts';
import { CropGesture } from '#components/common/pictures/cropGesture.svelte.ts';

const editor = {
  rect: { x: 0, y: 0, width: 0, height: 0 },
  ratio: null,
  size: { width: 1000, height: 1000 },
  record: vi.fn(),
  setRect: (rect: CropRect) => void (editor.rect = rect),
};
let gesture: CropGesture;

beforeEach(() => {
  editor.rect = { x: 200, y: 200, width: 400, height: 400 };
  editor.record.mockClear();
  // The picture is shown at half its size, 10 px from the corner.
  const layout = { left: 10, top: 10, scale: 0.5 };
  gesture = new CropGesture(editor as unknown as CropEditor, () => layout);
});

test('a drag moves the crop by the pixels of the picture', () => {
  // Well away from all four lines, so this press moves the crop and does not resize it.
  gesture.down(1, { x: 200, y: 200 });
  gesture.move(1, { x: 220, y: 210 });
  gesture.up(1);
  // After the release this only updates the cursor.
  gesture.move(1, { x: 400, y: 400 });
  expect(editor.rect).toEqual({ x: 240, y: 220, width: 400, height: 400 });
  expect(editor.record).toHaveBeenCalledOnce();
});

test('a second finger turns the drag into a pinch, a third changes nothing', () => {
  gesture.down(1, { x: 150, y: 200 });
  gesture.down(2, { x: 250, y: 200 });
  gesture.down(3, { x: 0, y: 0 });
  gesture.move(3, { x: 90, y: 90 });
  // The distance falls from 100 to 50, so the sides halve to 200 around the unchanged middle at
  // 400, 400.
  gesture.move(2, { x: 200, y: 200 });
  expect(editor.rect).toEqual({ x: 300, y: 300, width: 200, height: 200 });
  gesture.up(3);
  // One finger is left, the pinch is over, and the next movement must not touch the crop.
  gesture.up(2);
  gesture.move(1, { x: 0, y: 0 });
  expect(editor.rect.width).toBe(200);
});
