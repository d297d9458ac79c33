import { mkdirSync, renameSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';

/**
 * Texts that macOS shows when it asks the user for a permission. Without a text, macOS denies the permission
 * without asking.
 */
const REASONS = {
  NSAppleEventsUsageDescription: 'Dolva controls other apps when you ask its agent to.',
  NSLocalNetworkUsageDescription: 'Dolva reaches language models and servers in your network.',
  NSMicrophoneUsageDescription: 'Dolva listens while you dictate a message.',
};

/** Entitlements that a signed program needs to run Node, native modules, scripts and dictation. */
const RIGHTS = [
  'com.apple.security.automation.apple-events',
  'com.apple.security.cs.allow-jit',
  'com.apple.security.cs.allow-unsigned-executable-memory',
  'com.apple.security.cs.disable-library-validation',
  'com.apple.security.device.audio-input',
];

/** Returns an XML property list. Doesn't escape values, because none requires it. */
function propertyList(values) {
  const written = (value) => (value === true ? '<true/>' : `<string>${value}</string>`);
  const lines = Object.entries(values).map(([key, value]) => `<key>${key}</key>${written(value)}`);
  return [
    '<?xml version="1.0" encoding="UTF-8"?>',
    '<!DOCTYPE plist PUBLIC "-//Apple//DTD PLIST 1.0//EN" "http://www.apple.com/DTDs/PropertyList-1.0.dtd">',
    `<plist version="1.0"><dict>\n${lines.join('\n')}\n</dict></plist>\n`,
  ].join('\n');
}

/** Returns an icon file with a single image, a PNG of 512 × 512 pixels. macOS scales it down. */
function iconOf(picture) {
  const header = (type, size) => {
    const bytes = Buffer.from(`${type}\0\0\0\0`, 'latin1');
    bytes.writeUInt32BE(size, 4);
    return bytes;
  };
  return Buffer.concat([header('icns', picture.length + 16), header('ic09', picture.length + 8), picture]);
}

/**
 * Creates `Dolva.app` with the program, because macOS would open a terminal for a plain executable. Returns
 * its path.
 */
export function makeBundle(program, { picture, version, work }) {
  const bundle = join(work, 'Dolva.app');
  rmSync(bundle, { recursive: true, force: true });
  const contents = join(bundle, 'Contents');
  for (const name of ['MacOS', 'Resources']) mkdirSync(join(contents, name), { recursive: true });
  const about = {
    CFBundleExecutable: 'Dolva',
    CFBundleIconFile: 'Dolva',
    CFBundleIdentifier: 'ai.tarsk.dolva',
    CFBundleName: 'Dolva',
    CFBundlePackageType: 'APPL',
    CFBundleShortVersionString: version,
    CFBundleVersion: version,
    // Minimum version for the packed Node.
    LSMinimumSystemVersion: '13.5',
    // Hides the Dock icon. Node doesn't report to the Dock, so the icon would bounce until macOS says that
    // the app doesn't respond.
    LSUIElement: true,
    ...REASONS,
  };
  writeFileSync(join(contents, 'Info.plist'), propertyList(about));
  writeFileSync(join(contents, 'Resources', 'Dolva.icns'), iconOf(picture));
  renameSync(program, join(contents, 'MacOS', 'Dolva'));
  return bundle;
}

/**
 * Signs the whole bundle. If only the program were signed, macOS would call the app damaged. Without
 * `DOLVA_SIGN_AS`, the signature is only valid on this Mac. `DOLVA_NOTARY_PROFILE` names the stored
 * credentials for Apple's notary service.
 */
export function signBundle(bundle, { env, run, work }) {
  const { DOLVA_SIGN_AS: identity = '-', DOLVA_NOTARY_PROFILE: profile } = env;
  const rights = join(work, 'rights.plist');
  writeFileSync(rights, propertyList(Object.fromEntries(RIGHTS.map((name) => [name, true]))));
  const real = identity === '-' ? [] : ['--options', 'runtime', '--timestamp', '--entitlements', rights];
  run('codesign', '--force', '--sign', identity, ...real, bundle);
  run('codesign', '--verify', '--strict', bundle);
  if (!profile) return;
  const archive = join(work, 'notary.zip');
  zipBundle(bundle, archive, run);
  run('xcrun', 'notarytool', 'submit', archive, '--keychain-profile', profile, '--wait');
  run('xcrun', 'stapler', 'staple', bundle);
}

/** Uses `ditto`, because it preserves links, permissions and the signature. */
export const zipBundle = (bundle, archive, run) => run('ditto', '-c', '-k', '--keepParent', bundle, archive);
