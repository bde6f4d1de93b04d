import { getNativeCurrentPosition } from '#app/native/bridge.ts';

export interface Coordinates {
  latitude: number;
  longitude: number;
}

export const NO_LOCATION = 'Location not available';

/** Asks the phone, then the browser, whose refusal rejects. Null when neither knows a position. */
async function readCoordinates(): Promise<Coordinates | null> {
  const native = await getNativeCurrentPosition().catch(() => null);
  if (native) return native.coords;
  if (!globalThis.navigator?.geolocation) return null;
  const position = await new Promise<GeolocationPosition>((resolve, reject) =>
    navigator.geolocation.getCurrentPosition(resolve, reject),
  );
  return position.coords;
}

/** Where the device is, as text or as numbers. Without a position both say so in words. */
export async function readDeviceLocation(): Promise<string>;
export async function readDeviceLocation(asCoordinates: true): Promise<Coordinates | string>;
export async function readDeviceLocation(asCoordinates = false): Promise<Coordinates | string> {
  const coordinates = await readCoordinates();
  if (!coordinates) return NO_LOCATION;
  const { latitude, longitude } = coordinates;
  if (asCoordinates) return { latitude, longitude };
  return `${latitude.toFixed(3)}, ${longitude.toFixed(3)} (lat, long)`;
}
