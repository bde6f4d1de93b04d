/*
 * Fetches the metadata of an Android release and turns it into one checked record. Each value may
 * stand under several names; it is brought into one form, and a contradiction or a missing
 * essential makes the whole record invalid. Addresses are reduced to paths below the releases
 * folder on the origin of the metadata. Fetching reports every failure as an exception, and a
 * separate fallback record serves while no valid one is known.
 */
import { isRecord } from '#base/records.ts';

export const ANDROID_RELEASE_METADATA_PATH = '/android/releases/latest.json';
/**
 * The closing slash matters: without it the prefix test would also accept a folder such as
 * /android/releases-old/.
 */
export const ANDROID_RELEASES_PREFIX = '/android/releases/';
export const ANDROID_PACKAGE_ID = 'com.brevond.tarnis';
/**
 * Belongs to the version 2.0 and the code 201 in fallbackRelease; change them together.
 */
export const FALLBACK_APK_FILE_NAME = 'tarnis-2.0-201-release-signed.apk';

/** The Android package that the download page offers. */
export interface AndroidReleaseInfo {
  /** False for the record that stands in while no valid one is known. */
  available: boolean;
  version: string;
  /**
   * Empty if the metadata names none, as a release is not refused for that.
   */
  versionCode: string;
  packageId: string;
  /**
   * Text to show, such as '25.0 MB', not a number to reckon with.
   */
  size: string;
  fileName: string;
  /** Paths on the web origin, never full addresses. */
  url: string;
  checksumUrl: string;
  metadataUrl: string;
  /**
   * 64 hexadecimal digits in lower case, or empty in the fallback record.
   */
  sha256: string;
  /**
   * 32 pairs in upper case, parted by colons, or empty in the fallback record.
   */
  certificateSha256: string;
}

export const fallbackRelease = (version: string): AndroidReleaseInfo => ({
  available: false,
  version: version || '2.0',
  versionCode: '201',
  packageId: ANDROID_PACKAGE_ID,
  size: '',
  fileName: FALLBACK_APK_FILE_NAME,
  url: ANDROID_RELEASES_PREFIX + FALLBACK_APK_FILE_NAME,
  checksumUrl: `${ANDROID_RELEASES_PREFIX}${FALLBACK_APK_FILE_NAME}.sha256`,
  metadataUrl: ANDROID_RELEASE_METADATA_PATH,
  sha256: '',
  certificateSha256: '',
});

/**
 * Rejects on a network error, an error status, a body that is not JSON and a record that fails
 * validation, so a caller needs only one place to fall back.
 */
export async function fetchReleaseMetadata(
  url = ANDROID_RELEASE_METADATA_PATH,
): Promise<AndroidReleaseInfo> {
  if (typeof fetch !== 'function') throw new Error('Fetch is unavailable');
  // With no-store each call asks the server instead of the HTTP cache, so a new release is seen at
  // once; omit sends no cookies along.
  const response = await fetch(url, {
    cache: 'no-store',
    credentials: 'omit',
    headers: { Accept: 'application/json' },
  });
  if (!response.ok) throw new Error(`Android release metadata request failed (${response.status})`);
  const release = parseReleaseMetadata(await response.json(), url);
  if (!release) throw new Error('Android release metadata failed validation');
  return release;
}

/** The record of a release file in which everything agrees; nothing for any other. */
export function parseReleaseMetadata(
  metadata: unknown,
  metadataUrl = ANDROID_RELEASE_METADATA_PATH,
): AndroidReleaseInfo | undefined {
  if (!isRecord(metadata)) return;
  // A missing signing counts as empty, because the certificate may also stand at the top level.
  const { signing = {} } = metadata;
  if (!isRecord(signing)) return;
  const pathOf = (value: string) => resolveReleaseUrl(value, metadataUrl);
  // Pairs each name with the object it is looked up in, since the certificate has two possible
  // homes.
  const inMetadata = (...keys: string[]) => keys.map((key): Field => [metadata, key]);

  const version = shortText(metadata.version);
  const url = resolveReleaseUrl(metadata.url, metadataUrl);
  const size = sizeOf(metadata);
  if (!version || !url || !size) return;

  const packageId = pickConsistentField(
    inMetadata('package', 'packageId', 'applicationId'),
    (id) => id,
  );
  const name = pickConsistentField(inMetadata('fileName', 'file_name'), (text) => text);
  const digest = pickConsistentField(inMetadata('sha256', 'sha', 'hash'), packageDigest);
  const certificate = pickConsistentField(
    [signing, metadata].flatMap((home): Field[] => [
      [home, 'certificateSha256'],
      [home, 'certificate_sha256'],
    ]),
    certificateFingerprint,
  );
  // Compared as paths, so a full address and a bare path to the same file agree.
  const checksumFile = pickConsistentField(inMetadata('checksumUrl', 'checksum_url'), pathOf);
  const fields = [packageId, name, digest, certificate, checksumFile];
  // A field that appears under no name is valid too. The next line therefore demands the package
  // id and the certificate; name, digest and checksum file may be absent.
  if (!fields.every(({ valid }) => valid)) return;
  if (packageId.value !== ANDROID_PACKAGE_ID || !certificate.present) return;

  // The path has neither query nor fragment, so what follows the last slash is the file name.
  const lastSegment = url.slice(url.lastIndexOf('/') + 1);
  const fileName = name.value || lastSegment;
  if (!isValidApkFileName(fileName) || fileName !== lastSegment) return;

  // Either the digest once more, or where the file with it lies.
  let sha256 = digest.value;
  let checksumUrl = checksumFile.value;
  // A checksum that is there but blank is refused, unlike one that is absent.
  if (Object.hasOwn(metadata, 'checksum')) {
    const checksum = typeof metadata.checksum === 'string' ? metadata.checksum.trim() : '';
    // Just one of the two gets filled: 64 hexadecimal digits are a digest, and anything else has
    // to be a release path.
    const asDigest = packageDigest(checksum);
    const asPath = asDigest ? '' : pathOf(checksum);
    if (!asDigest && !asPath) return;
    if (asDigest && sha256 && asDigest !== sha256) return;
    if (asPath && checksumUrl && asPath !== checksumUrl) return;
    // Fills only what the other names left open; contradictions have been turned away above.
    sha256 ||= asDigest;
    checksumUrl ||= asPath;
  }
  // The digest must be in the record itself, a checksum file alone is not enough. For x.apk that
  // file can only be x.apk.sha256 beside it.
  if (!sha256 || (checksumUrl && checksumUrl !== `${url}.sha256`)) return;

  return {
    available: true,
    version,
    versionCode: shortText(metadata.versionCode ?? metadata.version_code),
    packageId: ANDROID_PACKAGE_ID,
    size,
    fileName,
    url,
    checksumUrl: `${url}.sha256`,
    metadataUrl: ANDROID_RELEASE_METADATA_PATH,
    sha256,
    certificateSha256: certificate.value,
  };
}

type Field = [home: Record<string, unknown>, key: string];

/** One value under several names: each name that is there must hold it. */
export function pickConsistentField(fields: Field[], normalise: (text: string) => string) {
  // A name counts as there even if its value is undefined, a number or blank. Such a value becomes
  // empty, which makes the whole field invalid.
  const values = fields
    .filter(([home, key]) => Object.hasOwn(home, key))
    .map(([home, key]) => {
      const value = home[key];
      return typeof value === 'string' && value.trim() ? normalise(value.trim()) : '';
    });
  const [value = ''] = values;
  // With no names present this is true of an empty list, so absence is valid and shows only in
  // present. 'a' under one name and 'b' under another gives invalid and an empty value.
  const valid = values.every((other) => other && other === value);
  return { valid, present: values.length > 0, value: valid ? value : '' };
}

/**
 * Number.isFinite converts nothing, so null, booleans, NaN and Infinity all become empty.
 */
const shortText = (value: unknown) =>
  typeof value === 'string' || Number.isFinite(value) ? String(value).trim() : '';

/**
 * Lower case, so that two spellings of one digest compare as equal.
 */
const packageDigest = (text: string) =>
  /^[\da-f]{64}$/i.test(text.trim()) ? text.trim().toLowerCase() : '';

const certificateFingerprint = (text: string) =>
  /^[\da-f]{2}(:[\da-f]{2}){31}$/i.test(text.trim()) ? text.trim().toUpperCase() : '';

/**
 * A written label is taken as it is. Otherwise sizeBytes counts, or else a numeric size, as bytes.
 * Booleans are set aside because Number(true) would pass as one byte.
 */
function sizeOf({ size, sizeLabel, sizeText, sizeBytes }: Record<string, unknown>) {
  const label = size ?? sizeLabel ?? sizeText;
  if (typeof label === 'string' && label.trim()) return label.trim();
  const bytes = sizeBytes ?? size;
  return formatPackageSize(typeof bytes === 'boolean' ? NaN : Number(bytes));
}

const KIB = 1024;
const MIB = KIB * KIB;

/**
 * Empty for zero, negative or non-finite sizes, which makes parseReleaseMetadata refuse the
 * release.
 */
export function formatPackageSize(bytes: number): string {
  if (!Number.isFinite(bytes) || bytes <= 0) return '';
  if (bytes < MIB) return `${Math.round(bytes / KIB)} KB`;
  return `${(bytes / MIB).toFixed(bytes < 100 * MIB ? 1 : 0)} MB`;
}

/**
 * Leaves no room for slashes, spaces or percent signs, so the name cannot carry a path.
 */
export const isValidApkFileName = (name: string) => /^[-\w.]+\.apk$/i.test(name);

/** Takes no real address, so that a path can be told from one. */
const NOWHERE = 'https://release.invalid';
/**
 * Matches a segment of nothing but one or two dots, as in /../x.apk, and not dots within a name
 * like v2..apk.
 */
const DOT_SEGMENT = /(^|\/)\.{1,2}(?=$|[/?#])/;
const isDevious = (text: string) => text.includes('\\') || DOT_SEGMENT.test(text);

/** The path of a release file on the origin of the metadata; empty for whatever leads elsewhere. */
export function resolveReleaseUrl(value: unknown, metadataUrl: string): string {
  const text = typeof value === 'string' ? value.trim() : '';
  const decoded = decodeFully(text);
  // Two leading slashes would be read as the name of another host.
  if (!text || text.startsWith('//') || decoded === undefined) return '';
  // Has to come before parsing: URL resolves dot segments and turns backslashes into slashes,
  // after which neither could be noticed.
  if (isDevious(text) || isDevious(decoded)) return '';

  const isAddress = URL.canParse(metadataUrl, NOWHERE);
  const base = new URL(isAddress ? metadataUrl : ANDROID_RELEASE_METADATA_PATH, NOWHERE);
  const isRooted = /^([a-z][a-z\d+.-]*:|\/)/i.test(text);
  // The added slash makes a bare path count from the root. android/releases/x.apk would otherwise
  // be looked up below the folder of the metadata.
  const path = isRooted ? text : `/${text}`;
  if (!URL.canParse(path, base)) return '';
  const target = new URL(path, base);
  // The origin of many schemes other than http and https is the text 'null', so two of them would
  // compare as equal; the protocol is therefore tested as well.
  if (target.origin !== base.origin || !/^https?:$/.test(target.protocol)) return '';
  // Looks at href because a bare question mark at the end leaves search empty but stays in the
  // address.
  if (/[?#]/.test(target.href) || !target.pathname.startsWith(ANDROID_RELEASES_PREFIX)) return '';

  // Decoded only for this last test; the path is returned with its escapes.
  const decodedPath = decodeFully(target.pathname);
  return decodedPath === undefined || isDevious(decodedPath) ? '' : target.pathname;
}

/** Without its percent escapes, however often they were escaped; nothing beyond three layers. */
export function decodeFully(text: string): string | undefined {
  let decoded = text;
  try {
    // Three rounds may change the text and the fourth must find it settled: %252e becomes %2e,
    // then a dot, then stays. Text that still changes in the fourth round gives undefined, as does
    // a malformed escape at any layer.
    for (let layer = 0; layer <= 3; layer++) {
      const next = decodeURIComponent(decoded);
      if (next === decoded) return decoded;
      decoded = next;
    }
  } catch {
    // A malformed escape.
  }
}
