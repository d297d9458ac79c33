import { execFileSync, spawnSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { makeBundle, signBundle } from './macBundle.mjs';

let work;
beforeEach(() => {
  work = mkdtempSync(join(tmpdir(), 'dolva-bundle-'));
});
afterEach(() => rmSync(work, { recursive: true }));

const picture = readFileSync(join(import.meta.dirname, '../../src/renderer/public/dock.png'));
const READ = 'import json, plistlib, sys; print(json.dumps(plistlib.load(open(sys.argv[1], "rb"))))';
const hasPython = spawnSync('python3', ['--version']).status === 0;
/** Reads a property list with Python's own parser. */
const readList = (path) => JSON.parse(execFileSync('python3', ['-c', READ, path], { encoding: 'utf8' }));

test.runIf(hasPython)(
  'the bundle contains the program, its icon and the texts for permission requests',
  () => {
    const program = join(work, 'Dolva');
    writeFileSync(program, 'program');
    const contents = join(makeBundle(program, { picture, version: '1.2.3', work }), 'Contents');
    const about = readList(join(contents, 'Info.plist'));
    expect(about).toMatchObject({ CFBundleVersion: '1.2.3', LSUIElement: true });
    for (const access of ['AppleEvents', 'LocalNetwork', 'Microphone']) {
      expect(about[`NS${access}UsageDescription`]).toMatch(/^Dolva .+\.$/);
    }
    expect(readFileSync(join(contents, 'MacOS', about.CFBundleExecutable), 'utf8')).toBe('program');
    const icon = readFileSync(join(contents, 'Resources', `${about.CFBundleIconFile}.icns`));
    // Each part starts with its type and its length.
    expect([icon.readUInt32BE(4), icon.readUInt32BE(12)]).toEqual([icon.length, icon.length - 8]);
    expect(icon.subarray(16)).toEqual(picture);
  },
);

test.runIf(hasPython)('the whole bundle is signed, with entitlements only if there is a certificate', () => {
  const sign = (env) => {
    const calls = [];
    signBundle('Dolva.app', { env, work, run: (...words) => calls.push(words.join(' ')) });
    return calls;
  };
  const check = 'codesign --verify --strict Dolva.app';
  expect(sign({})).toEqual(['codesign --force --sign - Dolva.app', check]);
  const rights = join(work, 'rights.plist');
  const archive = join(work, 'notary.zip');
  expect(sign({ DOLVA_SIGN_AS: 'Ada', DOLVA_NOTARY_PROFILE: 'ada' })).toEqual([
    `codesign --force --sign Ada --options runtime --timestamp --entitlements ${rights} Dolva.app`,
    check,
    `ditto -c -k --keepParent Dolva.app ${archive}`,
    `xcrun notarytool submit ${archive} --keychain-profile ada --wait`,
    'xcrun stapler staple Dolva.app',
  ]);
  expect(readList(rights)).toMatchObject({ 'com.apple.security.cs.allow-jit': true });
});
