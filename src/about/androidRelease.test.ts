/*
 * Checks which release records are accepted and in what form they come out. One valid record
 * serves as the base, and each refusal changes a single thing in it, so that this alone can be the
 * reason. Addresses and sizes are then tested on their own.
 */
import { expect, test } from 'vitest';
import {
  ANDROID_PACKAGE_ID,
  formatPackageSize,
  parseReleaseMetadata,
  resolveReleaseUrl,
} from '#about/androidRelease.ts';

/**
 * Digest and certificate are written in the opposite case to the one expected back, which shows
 * that both are converted.
 */
const sha256 = 'AB'.repeat(32);
const certificate = Array(32).fill('4a').join(':');
const url = '/android/releases/tarnis-2.1.apk';
/**
 * Names neither a file nor a checksum address; both have to be derived from url. The size is
 * exactly 25 times 1,048,576 bytes.
 */
const release = {
  version: 2.1,
  versionCode: 210,
  package: ANDROID_PACKAGE_ID,
  sizeBytes: 26_214_400,
  url,
  sha256,
  signing: { certificateSha256: certificate },
};

test('a release whose fields agree is offered, in one form', () => {
  expect(parseReleaseMetadata(release)).toMatchObject({
    available: true,
    version: '2.1',
    versionCode: '210',
    size: '25.0 MB',
    fileName: 'tarnis-2.1.apk',
    checksumUrl: `${url}.sha256`,
    sha256: sha256.toLowerCase(),
    certificateSha256: certificate.toUpperCase(),
  });
});

// An undefined sha256 is still a key of the record and counts as present but unusable. Cutting
// three characters off the certificate leaves 31 pairs instead of 32.
test.each([
  ['another package under a second name', { packageId: 'com.example.other' }],
  ['a package id that is no text', { package: 7 }],
  ['another digest under a second name', { hash: 'cd'.repeat(32) }],
  ['a checksum that differs', { checksum: 'cd'.repeat(32) }],
  ['an empty checksum', { checksum: '' }],
  ['no digest at all', { sha256: undefined }],
  ['the checksum file of another package', { checksumUrl: '/android/releases/x.apk.sha256' }],
  ['a file name that is not the address’s', { fileName: 'Tarnis-2.1.apk' }],
  ['a list for the signature', { signing: [] }],
  ['a short fingerprint', { signing: { certificateSha256: certificate.slice(3) } }],
  ['no size', { sizeBytes: 0 }],
  ['another host', { url: `https://example.org${url}` }],
])('a release with %s is refused', (_, change) => {
  expect(parseReleaseMetadata({ ...release, ...change })).toBeUndefined();
});

// %252e turns into %2e and then into a dot, so it is caught as a dot segment. %2525252e would need
// four rounds, one more than is allowed.
test.each([
  ['android/releases/x.apk', '/android/releases/x.apk'],
  ['x.apk', ''],
  ['//example.org/android/releases/x.apk', ''],
  ['/android/releases/x.apk?from=mail', ''],
  ['/android/releases/../x.apk', ''],
  ['/android/releases/%252e%252e/x.apk', ''],
  ['/android/releases/%2525252e.apk', ''],
  ['/android/releases\\x.apk', ''],
  ['https://tarnis.example/android/releases/x.apk', '/android/releases/x.apk'],
])('the address %s becomes “%s”', (value, path) => {
  // Only the last row has metadata with a full address; a full release address is accepted there
  // because both share one origin.
  const origin = value.startsWith('https:') ? 'https://tarnis.example' : '';
  expect(resolveReleaseUrl(value, `${origin}/android/releases/latest.json`)).toBe(path);
});

// One byte short of a mebibyte still shows in KB, and from 100 MB on the decimal is dropped.
test.each([
  [1_048_575, '1024 KB'],
  [104_857_600, '100 MB'],
  [NaN, ''],
])('%d bytes show as “%s”', (bytes, text) => expect(formatPackageSize(bytes)).toBe(text));
