import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { posixTest } from '../../shell/testing/systems';
import { startArchicadSimulator } from '../../simulators/archicad/startArchicadSimulator';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { createArchicadInstances } from './instances';
import { type ArchicadAnswer, answerAsArchicad, answered, done, refused } from './testing/answerAsArchicad';
import { testFacts } from './testing/facts';

afterEach(() => void vi.useRealTimers());

const DIALOG = refused(4001, 'Not now (modal dialog: “Save As”).');
const OPEN: Readonly<Record<string, object>> = {
  'API.GetProductInfo': answered({ version: 28 }),
  GetProjectInfo: done({ projectPath: '/plans/House.pln', projectName: 'House' }),
  GetAddOnVersion: done({ version: '1.7.4-dolva.8' }),
};
const UNKNOWN = { archicad: null, addon: null, projectPath: null, projectName: null };
const IDLE = { busy: false, wait: null, lastProject: null, empty: false };

/** Simulates an Archicad whose responses the test can change. */
async function running(answers: Readonly<Record<string, object>> = OPEN) {
  const state = { answers };
  const asked: string[] = [];
  const port = await answerAsArchicad((command) => {
    asked.push(command);
    return state.answers[command] ?? refused(4010);
  });
  return { port, asked, state, instances: createArchicadInstances(testFacts(), [port]) };
}

test.each<[string, Readonly<Record<string, object>>, object | undefined]>([
  [
    'with a project',
    OPEN,
    { ...IDLE, tapir: true, archicad: 28, projectPath: '/plans/House.pln', projectName: 'House' },
  ],
  [
    'with a shared project',
    { ...OPEN, GetProjectInfo: done({ projectPath: '', projectLocation: 'team://House' }) },
    { tapir: true, projectPath: 'team://House', projectName: null },
  ],
  [
    'without a project',
    { 'API.GetProductInfo': refused(4001, 'No open project') },
    { ...UNKNOWN, ...IDLE, tapir: true, empty: true },
  ],
  [
    'whose add-on says that there is no project',
    { ...OPEN, GetProjectInfo: refused(4001, 'No open project') },
    { ...UNKNOWN, ...IDLE, archicad: 28, tapir: true, empty: true },
  ],
  [
    'without the add-on',
    { 'API.GetProductInfo': answered({ version: 28 }) },
    { ...UNKNOWN, ...IDLE, archicad: 28, tapir: false },
  ],
  ['that is another program', { 'API.GetProductInfo': refused(1) }, undefined],
])('reports an Archicad %s', async (_case, answers, expected) => {
  const { instances, port } = await running(answers);
  const [instance, ...others] = await instances.archicadInstances();
  expect(others).toEqual([]);
  if (expected) expect(instance).toMatchObject({ port, ...expected });
  else expect(instance).toBeUndefined();
});

test('a busy Archicad is listed with its last project, but doesn’t count as having it open', async () => {
  const { instances, port, state } = await running();
  expect(await instances.projects.find('/plans/house.PLN')).toMatchObject({
    status: 'open',
    holder: { port },
  });
  state.answers = { 'API.GetProductInfo': DIALOG };
  expect(await instances.archicadInstances()).toMatchObject([
    {
      busy: true,
      tapir: true,
      empty: false,
      projectPath: null,
      wait: { reason: 'dialog', dialog: 'Save As' },
      lastProject: { path: '/plans/House.pln', name: 'House' },
      addon: { version: '1.7.4-dolva.8', ok: true },
    },
  ]);
  expect(await instances.projects.find('/plans/House.pln')).toMatchObject({ status: 'closed' });
  state.answers = { 'API.GetProductInfo': refused(4001, 'No open project') };
  await instances.archicadInstances();
  state.answers = { 'API.GetProductInfo': DIALOG };
  expect(await instances.archicadInstances()).toMatchObject([{ busy: true, lastProject: null }]);
});

test('an Archicad that stops responding counts as busy with a long task', async () => {
  const port = await answerAsArchicad((command) => {
    if (command === 'API.GetProductInfo') return answered({ version: 28 });
    vi.advanceTimersByTime(15_000);
    return undefined;
  });
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const instances = createArchicadInstances(testFacts(), [port]);
  expect(await instances.archicadInstances()).toMatchObject([
    { busy: true, tapir: false, wait: { reason: 'task', dialog: null } },
  ]);
});

posixTest('finds a project through a link, in the Archicad with the lowest port', async () => {
  const folder = temporaryFolder();
  mkdirSync(join(folder, 'real'));
  writeFileSync(join(folder, 'real/Häuschen.pln'), '');
  symlinkSync(join(folder, 'real'), join(folder, 'link'));
  const projectPath = join(folder, 'real/Häuschen.pln').normalize('NFD');
  const answer: ArchicadAnswer = (command) =>
    command === 'GetProjectInfo' ? done({ projectPath }) : OPEN[command];
  const ports = [await answerAsArchicad(() => refused(1)), await answerAsArchicad(answer)];
  ports.push(await answerAsArchicad(answer));
  const instances = createArchicadInstances(testFacts(), ports);
  const held = await instances.projects.find(join(folder, 'link/Häuschen.pln'));
  expect(held).toMatchObject({ status: 'open', holder: { port: ports[1] } });
  expect((await instances.archicadDocuments()).map(({ port }) => port)).toEqual(ports.slice(1));
});

test('reads the add-on’s version once a minute, and again after it was forgotten', async () => {
  vi.useFakeTimers({ toFake: ['Date'] });
  const { instances, port, asked, state } = await running();
  const timesAsked = () => asked.filter((command) => command === 'GetAddOnVersion').length;
  await instances.archicadInstances();
  expect(await instances.archicadAddonsLoaded()).toEqual([
    { archicad: 28, port, version: '1.7.4-dolva.8', ok: true },
  ]);
  expect(timesAsked()).toBe(1);
  vi.setSystemTime(Date.now() + 60_001);
  state.answers = { ...OPEN, GetAddOnVersion: done({ version: '1.7.4' }) };
  expect(await instances.archicadAddonOf(port)).toEqual({ version: '1.7.4', kind: 'tapir', ok: false });
  vi.setSystemTime(Date.now() + 60_001);
  state.answers = { 'API.GetProductInfo': DIALOG };
  expect(await instances.archicadAddonOf(port)).toMatchObject({ version: '1.7.4' });
  instances.forgetAddon(port);
  expect(await instances.archicadAddonOf(port)).toBeNull();
});

test('reads the add-on’s version again after Archicad was restarted', async () => {
  const first = await startArchicadSimulator({ port: 0, addOnVersion: '1.7.4-dolva.7' });
  const { port } = first;
  const instances = createArchicadInstances(testFacts(), [port]);
  expect(await instances.archicadAddonOf(port)).toMatchObject({ ok: false });
  await first.stop();
  expect(await instances.projects.find('/plans/House.pln')).toMatchObject({ isProgramRunning: false });
  const second = await startArchicadSimulator({ port });
  onTestFinished(() => second.stop());
  expect(await instances.archicadAddonOf(port)).toMatchObject({ ok: true });
});
