import { expect, test } from 'vitest';
import { matchCaptureSource } from './matchCaptureSource';

const thumbnail = { width: 0, height: 0, pixels: new Uint8Array() };

test.each<[names: string[], title: string, app: string, match: string | undefined]>([
  [['Plans', 'Roof plan – Plans', ' ROOF PLAN '], 'Roof plan', 'Plans', ' ROOF PLAN '],
  [['Plans', 'Roof plan – Plans', 'Roof'], 'Roof plan', 'Plans', 'Roof plan – Plans'],
  [['Notes', 'Roof'], 'Roof plan', 'Notes', 'Roof'],
  [['Notes', 'Plans'], 'Roof', 'Plans', 'Plans'],
  [['Plans 2', 'Plans'], '', 'Plans', 'Plans'],
  [['Notes', 'Plans 2'], '', 'Plans', 'Plans 2'],
  // A source without a name could be any window.
  [['', ' ', 'Notes'], 'Roof', '', undefined],
  [['', 'Notes'], '', '', undefined],
])('among %j, the window "%s" of "%s" matches %j', (names, title, app, match) => {
  const sources = names.map((name) => ({ id: name, name, thumbnail }));
  expect(matchCaptureSource(sources, { title, app })?.name).toBe(match);
});
