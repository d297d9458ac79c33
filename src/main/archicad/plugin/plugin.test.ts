import {
  constants,
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { cp, mkdtemp } from 'node:fs/promises';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { sha256Of } from '../../../node/sha256';
import { newArchicadNote } from '../../../shared/cad/archicad/plugin';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import type { RunProcessOptions } from '../../os/process';
import { ended } from '../../os/testing/recordPrograms';
import { testFacts } from '../testing/facts';
import { createArchicadPlugin } from './plugin';
import { macPrograms } from './testing/macPrograms';
import { type ReleaseAnswer, releaseFile, serveRelease } from './testing/releaseServer';

// The tests may run as root, who can write everywhere, so a folder that refuses copies is simulated.
vi.mock('node:fs/promises', { spy: true });

const REFUSED = Object.assign(new Error('EACCES: permission denied'), { code: 'EACCES' });
const refuseCopies = () => vi.mocked(cp).mockRejectedValue(REFUSED);

const instances = { archicadAddonsLoaded: async () => [] };
const winFile = (version: number) => `DolvaArchicad_AC${version}_Win.apx`;
const macFile = (version: number) => `DolvaArchicad_AC${version}_Mac.bundle`;
const DOMAIN = 'com.graphisoft.AC 28.0.0 INT R1';

let root: string;
let userData: string;
beforeEach(() => {
  root = temporaryFolder();
  userData = join(root, 'data');
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.mocked(cp).mockReset();
  vi.mocked(mkdtemp).mockReset();
  vi.useRealTimers();
});

const addOnsOf = (version: number) => join(root, `Graphisoft/Archicad ${version}/Add-Ons`);
const namesIn = (folder: string) => (existsSync(folder) ? readdirSync(folder).sort() : null);

/** Creates installations of Archicad with the given files in their Add-Ons folders. */
function installArchicads(archicads: Readonly<Record<number, readonly string[]>>) {
  for (const [version, names] of Object.entries(archicads)) {
    mkdirSync(addOnsOf(Number(version)), { recursive: true });
    for (const name of names) writeFileSync(join(addOnsOf(Number(version)), name), name);
  }
}

async function windows(answers: Record<string, ReleaseAnswer> = {}, runProcess = testFacts().runProcess) {
  const { asked, ...source } = await serveRelease([27, 28, 30].map(winFile), answers);
  const env = { ProgramFiles: root, DOLVA_PYTHON: 'python' };
  const facts = testFacts({ platform: 'win32', env, runProcess });
  return { asked, plugin: createArchicadPlugin(facts, instances, source) };
}

test('installs the add-on for each Archicad, downloads it once, and keeps it when it is switched off', async () => {
  installArchicads({ 26: [], 27: [], 28: ['Own.apx'] });
  const { asked, plugin } = await windows();
  const status = await plugin.enable({ userData, resolveConflicts: false });
  const copies = [27, 28].map((archicad) => ({
    archicad,
    libraryPath: join(userData, `plugins/archicad/dolva-1.7.4-dolva.8/AC${archicad}`, winFile(archicad)),
    addOnPath: join(addOnsOf(archicad), winFile(archicad)),
    listedIn: null,
    listWaiting: false,
  }));
  expect(status).toMatchObject({ enabled: true, installed: true, copies, conflicts: [], error: null });
  expect(status.shapely?.error).toMatch(/^Shapely was not installed/);
  expect([26, 27, 28].map((version) => namesIn(addOnsOf(version)))).toEqual([
    [],
    [winFile(27)],
    [winFile(28), 'Own.apx'],
  ]);
  expect(readFileSync(join(addOnsOf(28), winFile(28)))).toEqual(releaseFile(winFile(28)));

  writeFileSync(join(addOnsOf(27), winFile(27)), 'an older one');
  await plugin.enable({ userData, resolveConflicts: false });
  expect(readFileSync(join(addOnsOf(27), winFile(27)))).toEqual(releaseFile(winFile(27)));
  expect(asked).toHaveLength(2);
  writeFileSync(copies[0]?.libraryPath ?? '', 'damaged');
  await plugin.enable({ userData, resolveConflicts: false });
  expect(readFileSync(join(addOnsOf(27), winFile(27)))).toEqual(releaseFile(winFile(27)));

  expect(await plugin.disable({ userData })).toMatchObject({ enabled: false, installed: true, copies });
  expect(await plugin.status(userData, false)).toMatchObject({ enabled: false, installed: true, copies });
  expect(namesIn(addOnsOf(27))).toEqual([winFile(27)]);
});

test('keeps the newest add-on in the library if no Archicad is installed', async () => {
  const { plugin } = await windows();
  const { copies } = await plugin.enable({ userData, resolveConflicts: false });
  expect(copies).toMatchObject([{ archicad: 30, addOnPath: null, listedIn: null }]);
  expect(existsSync(copies[0]?.libraryPath ?? '')).toBe(true);
});

test('sets other add-ons aside on request, and restores all of them', async () => {
  const active = 'TapirAddOn_AC27_Win.apx';
  const off = `${active}.dolva-disabled`;
  const alone = 'TapirAddOn_AC28_Win.apx';
  installArchicads({ 27: [active, off], 28: [`${alone}.dolva-disabled`] });
  const { plugin } = await windows();
  const { conflicts } = await plugin.enable({ userData, resolveConflicts: false });
  expect(conflicts.map(({ archicad }) => archicad)).toEqual([27, 27, 28]);

  expect((await plugin.enable({ userData, resolveConflicts: true })).conflicts).toEqual([]);
  expect([27, 28].map((version) => namesIn(addOnsOf(version)))).toEqual([[winFile(27)], [winFile(28)]]);
  // Meanwhile the user has reinstalled the other add-on, so it has to be set aside again.
  writeFileSync(join(addOnsOf(28), alone), 'newer');
  await plugin.enable({ userData, resolveConflicts: true });

  await plugin.disable({ userData });
  expect([27, 28].map((version) => namesIn(addOnsOf(version)))).toEqual([[active, off], [alone]]);
  expect(readFileSync(join(addOnsOf(27), off), 'utf8')).toBe(off);
  expect(readFileSync(join(addOnsOf(28), alone), 'utf8')).toBe('newer');
  expect(namesIn(join(userData, 'plugins/archicad/set-aside/AC28'))).toEqual([alone]);
});

test('an upgrade replaces earlier installations, and can still restore the add-ons that they set aside', async () => {
  const old = 'TapirAddOn_AC27_Win.apx';
  installArchicads({ 27: [old] });
  const plugins = join(userData, 'plugins/archicad');
  const aside = { archicad: 27, from: join(addOnsOf(27), 'Own.apx'), to: join(plugins, 'set-aside/Own.apx') };
  const library = join(plugins, 'tapir-1.7.3');
  for (const folder of [library, join(plugins, 'set-aside')]) mkdirSync(folder, { recursive: true });
  writeFileSync(aside.to, 'own');
  const copy = { archicad: 27, libraryPath: library, addOnPath: join(addOnsOf(27), old) };
  const record = { version: '1.7.3', libraryPath: library, copies: [copy, 'odd'], disabled: [aside, {}] };
  writeFileSync(join(library, 'install.json'), JSON.stringify(record));

  const { asked, plugin } = await windows();
  await plugin.upgrade({ userData });
  expect(namesIn(addOnsOf(27))).toEqual([winFile(27)]);
  expect(namesIn(plugins)).toEqual(['dolva-1.7.4-dolva.8', 'set-aside']);
  await plugin.upgrade({ userData });
  expect(asked).toHaveLength(1);
  await plugin.disable({ userData });
  expect(namesIn(addOnsOf(27))).toEqual(['Own.apx']);
});

test('an Archicad that is installed later gets the add-on at the next start, unless another add-on conflicts', async () => {
  installArchicads({ 27: [] });
  const { plugin } = await windows();
  await plugin.enable({ userData, resolveConflicts: false });
  const other = 'TapirAddOn_AC30_Win.apx';
  installArchicads({ 28: [], 30: [other] });
  const isInstalled = async () => (await plugin.status(userData, true)).installed;
  expect(await isInstalled()).toBe(false);
  const present = () => [27, 28, 30].map((version) => namesIn(addOnsOf(version)));

  await plugin.upgrade({ userData });
  expect(present()).toEqual([[winFile(27)], [winFile(28)], [other]]);
  expect(await isInstalled()).toBe(false);
  rmSync(join(addOnsOf(30), other));
  await plugin.upgrade({ userData });
  expect(present()).toEqual([[winFile(27)], [winFile(28)], [winFile(30)]]);
  expect(await isInstalled()).toBe(true);
});

const FAILED = "Could not download Dolva's Archicad plugin 1.7.4-dolva.8";
const path = `/v1/${winFile(27)}`;
test.each<readonly [ReleaseAnswer, message: string]>([
  [{ status: 503, body: Buffer.from('') }, `${FAILED} (HTTP 503).`],
  [{ body: Buffer.from('short') }, 'The Archicad plugin download was empty.'],
  [{ body: releaseFile('something else entirely') }, `${FAILED}. The downloaded file isn’t the released one`],
  [{ status: 302, location: 'http://releases.test/x' }, `${FAILED}. http://releases.test is not a secure`],
  [{ status: 302, location: path }, `${FAILED}. The server redirected`],
])('%#: only the released file is installed', async (answer, message) => {
  const other = 'TapirAddOn_AC27_Win.apx';
  installArchicads({ 27: [winFile(27), other] });
  const { plugin } = await windows({ [path]: answer });
  await expect(plugin.enable({ userData, resolveConflicts: true })).rejects.toThrow(message);
  expect(namesIn(addOnsOf(27))).toEqual([winFile(27), other]);
  expect((await plugin.status(userData, false)).installed).toBe(false);
});

test('installs nothing on Linux, or if the build can’t check the add-on', async () => {
  const facts = testFacts({ platform: 'win32', env: {} });
  const release = { address: 'https://releases.test', digests: '' };
  const unchecked = createArchicadPlugin(facts, instances, { release });
  const options = { userData, resolveConflicts: false };
  await expect(unchecked.enable(options)).rejects.toThrow(
    'This build of Dolva can’t download its Archicad plugin',
  );
  const linux = createArchicadPlugin(testFacts({ platform: 'linux' }), instances);
  await expect(linux.enable(options)).rejects.toThrow('can be installed on macOS and Windows.');
});

test('an Archicad whose folder can’t be written to keeps its add-ons', async () => {
  const other = 'TapirAddOn_AC27_Win.apx';
  installArchicads({ 27: [winFile(27), other] });
  const { plugin } = await windows();
  refuseCopies();
  const message = `Could not copy Dolva's Archicad plugin into ${addOnsOf(27)}. This account may not write there.`;
  await expect(plugin.enable({ userData, resolveConflicts: true })).rejects.toThrow(message);
  expect(namesIn(addOnsOf(27))).toEqual([winFile(27), other]);
  expect(readFileSync(join(addOnsOf(27), winFile(27)), 'utf8')).toBe(winFile(27));
  expect((await plugin.status(userData, false)).installed).toBe(false);
});

/**
 * Simulates a Windows where only administrators may change programs, and a user who answers its consent
 * dialogs.
 */
function administrator() {
  const state = { questions: 0, consents: true };
  vi.mocked(mkdtemp).mockImplementation(async (prefix) => {
    if (String(prefix).includes('Add-Ons')) throw REFUSED;
    return mkdtempSync(String(prefix));
  });
  /** Returns all Base64 data in a script. */
  const hidden = (script: string) =>
    Array.from(script.matchAll(/FromBase64String\('([^']+)'\)/g), ([, text = '']) =>
      Buffer.from(text, 'base64'),
    );
  const data = (script: string) => hidden(script).map((bytes) => JSON.parse(bytes.toString()));
  const runProcess = async ({ stdin = '' }: RunProcessOptions) => {
    const asks = hidden(stdin)[0]?.toString('utf16le') ?? '';
    if (!asks.includes("'runas'")) return ended();
    state.questions += 1;
    if (!state.consents) return ended('', '', 70_000);
    const command = data(asks).find((text) => text.includes('-Command'));
    const script = readFileSync(data(command)[0], 'utf8');
    expect(command).toContain(sha256Of(Buffer.from(script)));
    const [{ remove, copies }] = data(script);
    for (const path of remove) rmSync(path);
    for (const { from, to } of copies) copyFileSync(from, to, constants.COPYFILE_EXCL);
    return ended();
  };
  return { state, runProcess };
}

test('Windows asks for an administrator only once for all changes', async () => {
  const others = ['TapirAddOn_AC27_Win.apx', 'TapirAddOn_AC28_Win.apx'] as const;
  installArchicads({ 27: [others[0], winFile(27)], 28: [others[1]] });
  const { state, runProcess } = administrator();
  const { plugin } = await windows({}, runProcess);
  const earlier = join(userData, 'plugins/archicad/dolva-1');
  mkdirSync(earlier, { recursive: true });
  writeFileSync(join(earlier, 'install.json'), JSON.stringify({ copies: [], disabled: [] }));
  await expect(plugin.upgrade({ userData })).rejects.toThrow('Switch the plugin on in the settings');
  expect(state.questions).toBe(0);

  const enable = () => plugin.enable({ userData, resolveConflicts: true });
  const present = () => [27, 28].map((version) => namesIn(addOnsOf(version)));

  state.consents = false;
  await expect(enable()).rejects.toThrow('consent');
  expect(present()).toEqual([[winFile(27), others[0]], [others[1]]]);
  expect((await plugin.status(userData, false)).installed).toBe(false);

  state.consents = true;
  expect(await enable()).toMatchObject({ installed: true, conflicts: [] });
  expect(present()).toEqual([[winFile(27)], [winFile(28)]]);
  expect(readFileSync(join(addOnsOf(27), winFile(27)))).toEqual(releaseFile(winFile(27)));
  await enable();
  installArchicads({ 30: [] });
  await plugin.upgrade({ userData });
  expect((await plugin.status(userData, true)).installed).toBe(false);
  expect(state.questions).toBe(2);

  await plugin.disable({ userData });
  expect(present()).toEqual([[others[0]], [others[1]]]);
  expect(readFileSync(join(addOnsOf(28), others[1]), 'utf8')).toBe(others[1]);
  expect(state.questions).toBe(3);
});

test('an Archicad that is newer than the add-on is reported', async () => {
  installArchicads({ 28: [], 31: [] });
  writeFileSync(join(addOnsOf(31), '../Archicad.exe'), '');
  const { plugin } = await windows();
  const status = await plugin.enable({ userData, resolveConflicts: false });
  expect(status.copies.map(({ archicad }) => archicad)).toEqual([28]);
  expect(newArchicadNote(status)).toMatch('no plugin for Archicad 31 yet');
});

test('finds an Add-Ons folder with another name by its content', async () => {
  const folder = join(root, 'Graphisoft/Archicad 28');
  mkdirSync(join(folder, 'Zusätze/Standard'), { recursive: true });
  writeFileSync(join(folder, 'Archicad.exe'), '');
  const { plugin } = await windows();
  const enable = () => plugin.enable({ userData, resolveConflicts: false });
  await expect(enable()).rejects.toThrow('Archicad 28 has no folder with add-ons');
  writeFileSync(join(folder, 'Zusätze/Standard/IFC.apx'), '');
  const addOnPath = join(folder, 'Zusätze', winFile(28));
  expect((await enable()).copies).toMatchObject([{ addOnPath }]);
});

async function mac() {
  installArchicads({ 28: [] });
  writeFileSync(join(addOnsOf(28), '../ProductVersion.xml'), '<prefspostfix>28.0.0 INT R1</prefspostfix>');
  const programs = macPrograms();
  const source = await serveRelease([`DolvaArchicad_AC28_Mac.zip`]);
  const facts = testFacts({ platform: 'darwin', home: root, runProcess: programs.runProcess });
  const targets = [{ version: 28, addOnsDir: addOnsOf(28) }];
  const findTargets = async () => targets;
  const open = () => createArchicadPlugin(facts, instances, { ...source, findTargets });
  const listed = () => programs.listOf(DOMAIN)?.Include?.['Include Number'] ?? 0;
  return { ...programs, targets, open, listed };
}

test('adds the add-on to the list in the preferences if the Add-Ons folder can’t be written to, once Archicad has quit', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  const { open, running, listed } = await mac();
  const plugin = open();
  const enable = () => plugin.enable({ userData, resolveConflicts: false });
  refuseCopies();
  running.add(28);
  expect((await enable()).copies).toMatchObject([{ addOnPath: null, listedIn: DOMAIN, listWaiting: true }]);
  await vi.advanceTimersByTimeAsync(3000);
  expect(listed()).toBe(0);
  running.clear();
  vi.advanceTimersByTime(3000);
  await vi.waitUntil(() => listed() === 1);
  expect((await plugin.status(userData, true)).copies).toMatchObject([{ listWaiting: false }]);
  expect(vi.getTimerCount()).toBe(0);

  // The account has been given write access to the folder.
  vi.mocked(cp).mockReset();
  expect((await enable()).copies).toMatchObject([{ addOnPath: expect.any(String), listedIn: null }]);
  expect(namesIn(addOnsOf(28))).toEqual([macFile(28)]);
  expect(listed()).toBe(0);
});

test('repeats a list change at the next start if the app ended before it was made', async () => {
  const { open, running, targets, listed } = await mac();
  refuseCopies();
  running.add(28);
  await open().enable({ userData, resolveConflicts: false });
  running.clear();
  // This build has no add-on for an Archicad that was installed since.
  targets.push({ version: 30, addOnsDir: addOnsOf(30) });
  await expect(open().upgrade({ userData })).rejects.toThrow(
    'This build of Dolva can’t download its Archicad plugin',
  );
  expect(listed()).toBe(1);
});

test('reports an earlier copy that this Mac account can’t replace, and accepts an identical one', async () => {
  const { open } = await mac();
  const enable = () => open().enable({ userData, resolveConflicts: false });
  const { copies } = await enable();
  refuseCopies();
  expect((await enable()).copies).toEqual(copies);
  writeFileSync(join(addOnsOf(28), macFile(28), 'Contents/Info.plist'), 'older');
  await expect(enable()).rejects.toThrow(`Remove ${macFile(28)} from that folder`);
});
