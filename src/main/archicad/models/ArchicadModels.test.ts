import { existsSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import type { ArchicadExports } from '../archicad';
import { noArchicad } from '../testing/noArchicad';
import { ArchicadModels } from './ArchicadModels';

interface Recorded {
  readonly command: string;
  readonly parameters: {
    readonly addOnCommandId: { readonly commandName: string };
    readonly addOnCommandParameters: { readonly ifcFilePath?: string };
  };
}

const answer = (response: object) => ({ succeeded: true, result: { addOnCommandResponse: response } });

const NO_SURFACES = {
  surfaces: [],
  libraries: [],
  converter: null,
  used: null,
  objects: [],
  faces: [],
};

/** Creates models for an Archicad that has the project open. Its responses are keyed by command name. */
function open(answers: Readonly<Record<string, object>> = {}, link: Partial<ArchicadExports> = {}) {
  const home = temporaryFolder();
  const path = join(home, 'house.pln');
  writeFileSync(path, 'project');
  const saves: object[] = [];
  const services: ArchicadExports = {
    ...noArchicad(),
    ensureArchicadDocument: async () => ({ ok: true, instance: { port: 19723 } }),
    async archicadCall(_port, request) {
      const { command, parameters } = request as unknown as Recorded;
      if (command === 'API.IsAddOnCommandAvailable') {
        return answers.available ?? { succeeded: true, result: { available: true } };
      }
      const { commandName } = parameters.addOnCommandId;
      const { ifcFilePath } = parameters.addOnCommandParameters;
      if (ifcFilePath) saves.push(parameters.addOnCommandParameters);
      if (ifcFilePath && !answers[commandName]) writeFileSync(ifcFilePath, 'ISO-10303-21;');
      return answers[commandName] ?? answer({});
    },
    readSurfaceSource: async () => NO_SURFACES,
    writeSurfaces: vi.fn(async () => {}),
    ...link,
  };
  const models = new ArchicadModels(home, services);
  const prepare = (force = false, signal = new AbortController().signal) =>
    models.prepare({ path, force, signal, progress: () => {} });
  return { path, models, prepare, services, saves };
}

test('the agent gets a new export unless the last one is known to be current', async () => {
  let revision: string | null = null;
  const { path, models, saves } = open({}, { revisionToModel: async () => revision });
  const look = () =>
    models.prepare({
      path,
      force: false,
      ofAgent: true,
      signal: new AbortController().signal,
      progress: () => {},
    });
  await look();
  // No page follows the project, so it is unknown whether it has changed.
  await look();
  revision = 's.1.a';
  await look();
  expect(saves).toHaveLength(3);
  expect(await look()).toMatchObject({ source: 'cache' });
  revision = 's.2.b';
  expect(await look()).toMatchObject({ source: 'converted' });
});

test('an export with its surfaces is reused for two minutes', async () => {
  const translators = [{ name: 'Exact' }, { name: 'General Translator' }];
  const { prepare, services, saves } = open({
    GetIFCExportTranslators: answer({ translators }),
  });
  const exported = await prepare();
  expect(exported).toMatchObject({ status: 'ready', source: 'converted', app: 'archicad' });
  expect(existsSync(exported.path)).toBe(true);
  expect(services.writeSurfaces).toHaveBeenCalledWith(
    join(exported.path, '..'),
    NO_SURFACES,
    expect.anything(),
  );
  expect(await prepare()).toEqual({ ...exported, source: 'cache' });
  expect(await prepare(true)).toEqual(exported);
  const request = { method: 'save', ifcFilePath: exported.path, fileType: 'ifc' };
  const whole = { ...request, translatorName: 'General Translator', elementsToExport: 'EntireProject' };
  expect(saves).toEqual([whole, whole]);
});

test.each<[string, Readonly<Record<string, object>>, string, RegExp]>([
  ['without the plugin', { available: { succeeded: false } }, 'app_missing', /^The Archicad plugin is not/],
  [
    'without a licence',
    { IFCFileOperation: answer({ error: { code: -2130312312, message: 'No save' } }) },
    'failed',
    /refused to save it \(No save\)/,
  ],
  [
    'that writes nothing',
    { IFCFileOperation: answer({}) },
    'failed',
    /failed: Archicad did not write the IFC/,
  ],
  [
    'that fails',
    { IFCFileOperation: { succeeded: false, error: { message: 'Busy' } } },
    'failed',
    /^IFC export failed: Busy\./,
  ],
])('reports an Archicad %s', async (_case, answers, status, message) => {
  const { prepare } = open(answers);
  expect(await prepare()).toMatchObject({ status, message: expect.stringMatching(message) });
});

test('a failed export keeps the last one', async () => {
  const { path, prepare, services } = open();
  const { archicadCall } = services;
  const { path: file } = await prepare();
  const failAfter = (work: () => void) => {
    Object.assign(services, {
      archicadCall: async (port: number, request: Parameters<typeof archicadCall>[1], timeoutMs: number) => {
        if (!JSON.stringify(request).includes('ifcFilePath')) return archicadCall(port, request, timeoutMs);
        work();
        return answer({});
      },
    });
  };
  failAfter(() => {});
  expect(await prepare(true)).toMatchObject({ message: expect.stringMatching(/did not write the IFC/) });
  failAfter(() => {
    writeFileSync(file, 'ISO-1');
    throw new Error('Disk full');
  });
  expect(await prepare(true)).toMatchObject({ message: expect.stringMatching(/Disk full/) });
  expect(readFileSync(file, 'utf8')).toBe('ISO-10303-21;');

  // Files as they are left when the app ends during an export.
  renameSync(file, `${file}.last`);
  writeFileSync(file, 'ISO-1');
  services.ensureArchicadDocument = async () => ({
    ok: false,
    result: { status: 'failed', app: 'archicad', path },
  });
  expect(await prepare()).toMatchObject({ status: 'ready', source: 'cache' });
  expect(readFileSync(file, 'utf8')).toBe('ISO-10303-21;');
});

test('an export reports the revision at which it began, also from the cache', async () => {
  let revision = 's.1.a';
  const { prepare, services } = open({}, { revisionToModel: async () => revision });
  services.readSurfaceSource = async () => {
    revision = 's.2.b';
    return NO_SURFACES;
  };
  expect(await prepare()).toMatchObject({ source: 'converted', revision: 's.1.a' });
  expect(await prepare()).toMatchObject({ source: 'cache', revision: 's.1.a' });
  expect(await prepare(true)).toMatchObject({ revision: 's.2.b' });
});

test('the next request gets the result of a cancelled export', async () => {
  const { prepare, services, saves } = open();
  const cancel = new AbortController();
  services.readSurfaceSource = async () => {
    cancel.abort();
    return NO_SURFACES;
  };
  const cancelled = prepare(false, cancel.signal);
  expect(await prepare()).toMatchObject({ status: 'ready', source: 'cache' });
  await cancelled;
  expect(saves).toHaveLength(1);
  expect(services.writeSurfaces).toHaveBeenCalledOnce();
});

test('the last export is shown if Archicad is unavailable, but not while the agent works in it', async () => {
  const { path, prepare, services } = open();
  await prepare();
  services.isAgentBusy = async () => true;
  services.waitForArchicadRun = async () => false;
  expect(await prepare(true)).toMatchObject({ status: 'busy' });
  const result = { status: 'failed', app: 'archicad', message: 'Archicad is not installed.', path };
  services.ensureArchicadDocument = async () => ({ ok: false, result });
  const warning = 'Showing the last 3D export from Archicad. Archicad is not installed.';
  expect(await prepare(true)).toMatchObject({ status: 'ready', source: 'cache', warning });
  expect(await prepare(true, AbortSignal.abort())).toMatchObject({ message: 'Cancelled.' });
});
