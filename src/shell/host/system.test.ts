import { chmodSync, existsSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { posixTest } from '../testing/systems';
import { makeSystem, runSystemProgram, type SystemProgram, type SystemProgramEnd } from './system';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dolva-system-'));
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, maxRetries: 10 });
});

posixTest('on Linux, the file manager selects the file, or opens its folder if it can’t', async () => {
  const file = join(folder, 'it’s #1.pdf');
  writeFileSync(file, '');
  const put = (name: string, code: number) => {
    const script = `#!/bin/sh\nprintf '%s\\n' "${name}" "$@" > '${folder}/'${name}.said\nexit ${code}\n`;
    writeFileSync(join(folder, name), script);
    chmodSync(join(folder, name), 0o755);
  };
  put('gdbus', 0);
  put('xdg-open', 0);
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  const { showInFolder } = makeSystem('linux', runSystemProgram);
  await showInFolder(file);
  expect(readFileSync(join(folder, 'gdbus.said'), 'utf8')).toContain(`["${pathToFileURL(file).href}"]`);
  expect(existsSync(join(folder, 'xdg-open.said'))).toBe(false);
  put('gdbus', 1);
  await showInFolder(file);
  expect(readFileSync(join(folder, 'xdg-open.said'), 'utf8')).toContain(folder);
});

posixTest('a file isn’t reported as deleted before it is in the trash', async () => {
  const gio = `#!/bin/sh\nuntil [ -e '${folder}/full' ]; do sleep 0.05; done\necho "disk is full" >&2\nexit 1\n`;
  writeFileSync(join(folder, 'gio'), gio);
  chmodSync(join(folder, 'gio'), 0o755);
  vi.stubEnv('PATH', `${folder}${delimiter}${process.env.PATH}`);
  vi.useFakeTimers();
  const { moveToTrash } = makeSystem('linux', runSystemProgram);
  const moved = moveToTrash([join(folder, 'scans')]);
  // Moving a large folder takes longer than the time limit for opening files.
  vi.advanceTimersByTime(60_000);
  writeFileSync(join(folder, 'full'), '');
  expect(await moved).toEqual(['The system refused.']);
});

/** Returns system functions whose programs are only recorded and return the given output. */
function recorded(platform: NodeJS.Platform, end: SystemProgramEnd) {
  const programs: SystemProgram[] = [];
  const run = async (program: SystemProgram) => {
    programs.push(program);
    return end;
  };
  return { programs, ...makeSystem(platform, run, { SystemRoot: 'C:\\Windows' }) };
}

const HELD = 'Another program has Büro.docx open. Close it there first.';
const REFUSED = '“Büro” couldn’t be moved to the trash because you don’t have permission to access it.';

test.each<[platform: NodeJS.Platform, end: SystemProgramEnd, reasons: readonly (string | null)[]]>([
  ['win32', { failure: null, stdout: `["","${HELD}"]\r\n` }, [null, HELD]],
  ['darwin', { failure: null, stdout: `["${REFUSED}",""]\n` }, [REFUSED, null]],
  ['darwin', { failure: 'spawn osascript ENOENT', stdout: '' }, Array(2).fill('spawn osascript ENOENT')],
  ['win32', { failure: null, stdout: '' }, Array(2).fill('The system did not confirm that it was moved.')],
])('on %s, a single program moves all files to the trash', async (platform, end, reasons) => {
  const { moveToTrash, programs } = recorded(platform, end);
  expect(await moveToTrash(['/project/Büro', "/project/'; exit"])).toEqual(reasons);
  expect(programs).toHaveLength(1);
  expect(programs[0]?.args.join()).not.toContain('exit');
});

test('returns the reason why a file can’t be opened', async () => {
  const failure = 'Dieser Datei ist keine Anwendung für diesen Vorgang zugeordnet.';
  expect(await recorded('win32', { failure, stdout: '' }).openPath(folder)).toBe(failure);
  const mac = recorded('darwin', { failure: 'No application knows how to open URL', stdout: '' });
  expect(await mac.openPath(folder)).toBe('No application knows how to open URL');
  expect(mac.programs).toEqual([{ file: 'open', args: [folder] }]);
});
