import {
  accessSync,
  mkdirSync,
  mkdtempSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { findMissingPart, hasAllPackages, permissionProblem, problemWith } from './checkout.mjs';

vi.mock('node:fs', { spy: true });
vi.mock('node:os', { spy: true });

let folder;
beforeEach(() => {
  folder = realpathSync(mkdtempSync(join(tmpdir(), 'dolva-checkout-')));
  vi.mocked(homedir).mockReturnValue(folder);
});
afterEach(() => rmSync(folder, { recursive: true }));

test('reports a checkout in the folder of projects and chats, even if its name is spelled differently', () => {
  const checkout = join(folder, 'dolva');
  mkdirSync(checkout);
  expect(problemWith(checkout)).toBeNull();
  // This link simulates a file system that ignores the letter case, as on macOS.
  symlinkSync(checkout, join(folder, 'Dolva'), 'junction');
  expect(problemWith(checkout)).toContain('Move the source code');
});

test('reports a path that the bundler can’t handle', () => {
  expect(problemWith(join(folder, 'C#', 'dolva'))).toContain('contains “#”');
});

test('a package that was deleted is missed', () => {
  const installed = ['node_modules/three', 'node_modules/vite/node_modules/three'];
  for (const path of installed) {
    mkdirSync(join(folder, path), { recursive: true });
    writeFileSync(join(folder, path, 'package.json'), '{}');
  }
  expect(hasAllPackages(folder)).toBe(false);
  const packages = Object.fromEntries(installed.map((path) => [path, {}]));
  writeFileSync(join(folder, 'node_modules/.package-lock.json'), JSON.stringify({ packages }));
  expect(hasAllPackages(folder)).toBe(true);
  rmSync(join(folder, 'node_modules/vite/node_modules'), { recursive: true });
  expect(hasAllPackages(folder)).toBe(false);
});

test('a package with native code is missed only if it is for this system', () => {
  const { platform, arch } = process;
  const packages = {
    '': {},
    'node_modules/other-system': { os: ['plan9'], cpu: [arch] },
    'node_modules/other-processor': { os: [platform], cpu: ['pdp11'] },
    'node_modules/without-native-code': {},
    'node_modules/native': { os: platform, cpu: [arch, 'pdp11'] },
  };
  writeFileSync(join(folder, 'package-lock.json'), JSON.stringify({ packages }));
  expect(findMissingPart(folder)).toBe('node_modules/native');
  mkdirSync(join(folder, 'node_modules/native'), { recursive: true });
  writeFileSync(join(folder, 'node_modules/native/package.json'), '{}');
  expect(findMissingPart(folder)).toBeUndefined();
});

test.skipIf(process.platform === 'win32')(
  'files that belong to another user are reported with the command that helps',
  () => {
    const root = join(folder, 'Walter’s "$HOME"');
    const pages = join(root, 'dist/pages');
    mkdirSync(pages, { recursive: true });
    expect(permissionProblem(root, join(root, 'dist'))).toBeNull();
    // The tests may run as root, who can write everywhere.
    vi.mocked(accessSync).mockImplementation((path) => {
      if (path === pages) throw new Error('EACCES');
    });
    vi.spyOn(process, 'getuid').mockReturnValue(4711);
    vi.spyOn(process, 'getgid').mockReturnValue(20);
    const command = `\nsudo chown -R 4711:20 '${root}'`;
    expect(permissionProblem(root, join(root, 'dist'))).toContain(command);
    expect(permissionProblem(root, join(pages, 'missing/too'))).toContain(command);
    expect(permissionProblem(root, join(root, 'node_modules'))).toBeNull();
  },
);
