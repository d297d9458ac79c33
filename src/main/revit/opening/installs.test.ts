import { chmodSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { posixTest } from '../../../shell/testing/systems';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { windowsRegistry } from '../../os/testing/windowsRegistry';
import { testFacts } from '../testing/facts';
import { listRevitInstalls, revitExeFor, revitYearOfFile, startRevit } from './installs';

const text = (content: string) => Buffer.from(content, 'utf16le');

function documentOf(...parts: readonly Buffer[]): string {
  const path = join(temporaryFolder(), 'House.rvt');
  writeFileSync(path, Buffer.concat(parts));
  return path;
}

test.each<[string, readonly Buffer[], number | null]>([
  ['the year of its Revit', [text('Worksharing: No\nFormat: 2023\nBuild: 1')], 2023],
  ['a year at an odd offset', [Buffer.from('x'), text('Format: 2024')], 2024],
  ['a year after other formats', [text('Format: IFC4 and Format: 2021')], 2021],
  ['no valid year', [text('Format: 20')], null],
  ['a year beyond the bytes that are read', [Buffer.alloc(4 * 1024 * 1024), text('Format: 2023')], null],
])('a document contains %s', async (_case, parts, year) => {
  expect(await revitYearOfFile(documentOf(...parts))).toBe(year);
});

/**
 * Simulates a Windows computer with these versions of Revit, which write their arguments to a file when they
 * are started.
 */
function windows(...years: readonly number[]) {
  const root = temporaryFolder();
  const log = join(root, 'started');
  const install = (folder: string) => {
    mkdirSync(folder, { recursive: true });
    const path = join(folder, 'Revit.exe');
    writeFileSync(path, `#!/bin/sh\necho "$0 $*" > '${log}.new' && mv '${log}.new' '${log}'\n`, {
      mode: 0o755,
    });
    return path;
  };
  const paths = years.map((year) => install(join(root, 'Autodesk', `Revit ${year}`)));
  mkdirSync(join(root, 'Autodesk', 'Revit 2026'), { recursive: true });
  mkdirSync(join(root, 'Autodesk', 'Revit Viewer'), { recursive: true });
  const registered = { InstallationLocation: join(root, 'Eigene Räume') };
  const runProcess = windowsRegistry({ 'HKLM\\SOFTWARE\\Autodesk\\Revit\\2022\\REVIT-05:0407': registered });
  const env = { ProgramFiles: root, ProgramW6432: root };
  const started = () => vi.waitFor(() => readFileSync(log, 'utf8').trim());
  return { facts: testFacts({ platform: 'win32', env, runProcess }), paths, root, install, started };
}

test('a document opens in the Revit that saved it, in any folder, or else in the newest', async () => {
  const { facts, paths, root, install } = windows(2023, 2025, 2024);
  expect((await listRevitInstalls(facts)).map(({ year }) => year)).toEqual([2025, 2024, 2023]);
  expect(await revitExeFor(facts, documentOf(text('Format: 2023')))).toEqual({ year: 2023, path: paths[0] });
  expect(await revitExeFor(facts, documentOf())).toMatchObject({ year: 2025 });
  const older = documentOf(text('Format: 2022'));
  expect(await revitExeFor(facts, older)).toMatchObject({ year: 2025 });
  const path = install(join(root, 'Eigene Räume'));
  expect(await revitExeFor(facts, older)).toEqual({ year: 2022, path });
});

posixTest('Revit is started with or without the document', async () => {
  const withDocument = windows(2024);
  const path = documentOf();
  expect(await startRevit(withDocument.facts, path)).toBeNull();
  expect(await withDocument.started()).toBe(`${withDocument.paths[0]} ${path}`);
  const withoutDocument = windows(2024);
  await startRevit(withoutDocument.facts, path, false);
  expect(await withoutDocument.started()).toBe(withoutDocument.paths[0]);
});

test('Revit is not started for an unreadable document, which a newer version would convert', async () => {
  const { facts } = windows(2024);
  const reason = await startRevit(facts, join(temporaryFolder(), 'Offline.rvt'));
  expect(reason).toMatch(/^The file can’t be read now, so its version is unknown\. ENOENT/);
});

posixTest('reports why Revit can’t be started', async () => {
  const { facts, paths } = windows(2024);
  const path = documentOf();
  expect(await startRevit({ ...facts, platform: 'darwin' }, path)).toBe('Revit runs on Windows only.');
  expect(await startRevit({ ...facts, env: {} }, path)).toMatch(/^Revit is not installed on this machine/);
  for (const program of paths) chmodSync(program, 0o644);
  expect(await startRevit(facts, path)).toContain('EACCES');
});
