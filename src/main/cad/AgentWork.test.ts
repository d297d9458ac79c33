import { mkdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../agent/testing/temporaryFolder';
import { AgentWork, parseStateTime } from './AgentWork';

const ago = (seconds: number) => Date.now() / 1000 - seconds;

test.each<[string, object | string, boolean]>([
  ['a run without a time', { busy: true, document_path: 'HOME/House.PLN' }, true],
  ['a run a minute ago', { busy: 1, project: 'HOME/house.pln/', time: ago(60) }, true],
  ['a run that crashed', { busy: true, document_path: 'HOME/house.pln', time: ago(91) }, false],
  ['a run that has ended', { busy: false, document_path: 'HOME/house.pln' }, false],
  ['a run in another project', { busy: true, document_path: 'HOME/barn.pln', project: '' }, false],
  ['an incomplete file', '{"busy": tr', false],
])('%s', async (_case, state, expected) => {
  const home = temporaryFolder();
  const folder = join(home, 'Dolva/chats/c1/intermediate');
  mkdirSync(folder, { recursive: true });
  mkdirSync(join(home, 'Dolva/chats/c0'));
  const text =
    typeof state === 'string'
      ? state
      : JSON.stringify(state).replace('HOME', () => JSON.stringify(home).slice(1, -1));
  writeFileSync(join(folder, 'archicad-state.json'), text);
  const work = new AgentWork(home, 'archicad-state.json');
  expect(await work.isBusy(join(home, 'house.pln'))).toBe(expected);

  const reported: boolean[] = [];
  const stop = work.follow(join(home, 'house.pln'), (isBusy) => reported.push(isBusy));
  await work.check();
  rmSync(folder, { recursive: true });
  await work.check();
  stop();
  expect(reported).toEqual(expected ? [true, false] : []);
});

test('the modification time counts for a run without a time', async () => {
  const home = temporaryFolder();
  const folder = join(home, 'Dolva/chats/c1/intermediate');
  mkdirSync(folder, { recursive: true });
  const file = join(folder, 'archicad-state.json');
  writeFileSync(file, JSON.stringify({ busy: true, project: join(home, 'house.pln') }));
  const work = new AgentWork(home, 'archicad-state.json');
  expect(await work.isBusy(join(home, 'house.pln'))).toBe(true);
  utimesSync(file, ago(91), ago(91));
  expect(await work.isBusy(join(home, 'house.pln'))).toBe(false);
});

test.each([
  [1_700_000_000, 1_700_000_000_000],
  [1_700_000_000_000, 1_700_000_000_000],
  ['1700000000.5', 1_700_000_000_500],
  ['2023-11-14T22:13:20Z', 1_700_000_000_000],
  ['soon', null],
  [undefined, null],
])('parses the time %s', (value, expected) => {
  expect(parseStateTime(value)).toBe(expected);
});
