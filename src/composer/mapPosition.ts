export type Position = [latitude: number, longitude: number];

/** "30.2741, 120.1551" as a place. Whatever else people or prompts write is none. */
export function readPosition(text: unknown): Position | null {
  const numbers = String(text)
    .split(/[,，]/)
    .map((part) => (part.trim() ? Number(part) : NaN));
  const [latitude, longitude] = numbers;
  const isPlace = numbers.length === 2 && Math.abs(latitude) <= 90 && Math.abs(longitude) <= 180;
  return isPlace ? [latitude, longitude] : null;
}

/** To the metre, which is closer than a finger points. */
export const writePosition = (position: Position) =>
  position.map((number) => Number(number.toFixed(5))).join(', ');
