/** `npm run shell android` or `ios`: writes the phone's project with the built client in it. */
import { existsSync, readFileSync, utimesSync, writeFileSync } from 'node:fs';
import config from '../capacitor.config.ts';
import { run } from './run.ts';

const SCHEMES = ['tarnis', config.appId!];

/** Inserts a text before a mark that stands once in what the shell's own tool has written. */
function insert(file: string, before: string, text: string) {
  const content = readFileSync(file, 'utf8');
  // Splitting gives two pieces only when the mark stands exactly once: a missing mark gives one
  // piece, a doubled one three.
  if (content.split(before).length !== 2) throw new Error(`${file} has no place for: ${text}`);
  // A function puts the text in literally. In a plain string, `$&` would be replaced by the mark
  // itself.
  writeFileSync(
    file,
    content.replace(before, () => text + before),
  );
}

const ANDROID_RIGHTS = [
  'CAMERA',
  'RECORD_AUDIO',
  'ACCESS_COARSE_LOCATION',
  'ACCESS_FINE_LOCATION',
  'READ_MEDIA_IMAGES',
];

function completeAndroid() {
  const manifest = 'android/app/src/main/AndroidManifest.xml';
  const links = SCHEMES.map((scheme) => `<data android:scheme="${scheme}" />`).join('\n');
  // The mark closes the activity, so the filter lands inside it, where Android looks for the links
  // that an activity opens.
  insert(
    manifest,
    '</activity>',
    `<intent-filter>
      <action android:name="android.intent.action.VIEW" />
      <category android:name="android.intent.category.DEFAULT" />
      <category android:name="android.intent.category.BROWSABLE" />
      ${links}
    </intent-filter>\n`,
  );
  const rights = ANDROID_RIGHTS.map(
    (right) => `<uses-permission android:name="android.permission.${right}" />\n`,
  );
  // Permissions belong to the manifest itself, not to an activity, hence the other mark.
  insert(manifest, '</manifest>', rights.join(''));
}

/** iOS ends an app that asks for one of these without a reason. */
const IOS_REASONS = {
  NSCameraUsageDescription: '用来拍下错题，或给问题附上照片和视频。',
  NSMicrophoneUsageDescription: '用来录下视频里的声音。',
  NSPhotoLibraryUsageDescription: '用来从相册里选图片。',
  NSPhotoLibraryAddUsageDescription: '用来把图片存进相册。',
  NSLocationWhenInUseUsageDescription: '只在你的提示词里用到位置时使用。',
};

function completeIos() {
  const schemes = SCHEMES.map((scheme) => `<string>${scheme}</string>`).join('');
  const reasons = Object.entries(IOS_REASONS).map(
    ([key, reason]) => `<key>${key}</key>\n<string>${reason}</string>\n`,
  );
  // Only the outermost dictionary closes right before `</plist>`, so the keys land at the top
  // level and not in a nested one.
  insert(
    'ios/App/App/Info.plist',
    '</dict>\n</plist>',
    `${reasons.join('')}<key>CFBundleURLTypes</key>
<array><dict>
  <key>CFBundleURLName</key><string>${config.appId}</string>
  <key>CFBundleURLSchemes</key><array>${schemes}</array>
</dict></array>\n`,
  );
}

const COMPLETE = { android: completeAndroid, ios: completeIos };

async function command(name: string, ...args: string[]) {
  // `run` resolves with the exit code even when a command fails. Without this throw the next steps
  // would go on with what is left of a failed one.
  if (await run(name, args, { quiet: true })) throw new Error(`${name} ${args[0]} has failed.`);
}

const platform = process.argv[2] as keyof typeof COMPLETE;
if (!Object.hasOwn(COMPLETE, platform)) throw new Error('Name a platform: android or ios');
if (!process.env.VITE_SERVICE_ORIGIN)
  throw new Error('Name the service in VITE_SERVICE_ORIGIN: a phone has none of its own');

await command('vite', 'build', '--logLevel', 'warn');
// It speaks to the phone's service: the next start builds its own.
utimesSync('build/index.html', 0, 0);
await command('node', 'tools/former/build.ts');
// The insertions are for a fresh project alone: their marks are still there afterwards, so a
// second pass would add everything twice. A right or reason added later doesn't reach a folder
// that exists.
if (!existsSync(platform)) {
  await command('cap', 'add', platform);
  COMPLETE[platform]();
}
// This copies the web files into the project, so it comes after both builds.
await command('cap', 'sync', platform);
console.log(
  `The project stands in ${platform}/: \`npx cap open ${platform}\` where its tools are.`,
);
