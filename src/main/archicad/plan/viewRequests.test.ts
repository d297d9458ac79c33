import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { PlanFiles } from '../../cad/files/PlanFiles';
import { createArchicadInstances } from '../instances';
import type { ArchicadJournal } from '../journal/ArchicadJournal';
import type { ArchicadJournals } from '../journal/journals';
import { answerAsArchicad, done, refused } from '../testing/answerAsArchicad';
import { testFacts } from '../testing/facts';
import { answerViewRequest } from './viewRequests';

const LINE = { type: 'Line', c1: { x: 0, y: 0 }, c2: { x: 2, y: 0 } };
const DRAWN = { elementId: { guid: 'L' }, elementType: 'Line', primitives: [LINE] };

let home: string;
let port: number | null;
let revision: string;
let hasPlugin: boolean;
/** The drawing that the simulated Archicad returns next. */
let view: { windowType: string; elements: object[] } | 'broken';
let rebuilds: unknown[];

beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'views-'));
  revision = 'session.1.aaaaaaaa';
  hasPlugin = true;
  view = { windowType: 'Section', elements: [DRAWN] };
  rebuilds = [];
  port = await answerAsArchicad((command, parameters) => {
    if (command === 'GetProjectInfo') return done({ projectPath: '/House.pln' });
    if (command === 'GetAddOnVersion') return done({ version: hasPlugin ? '1.7.4-dolva.8' : '1.7.4' });
    if (command !== 'GetDrawingPrimitivesOfDatabase') {
      return done({ detailsOfElements: [{ type: 'Line', id: 'L-1', details: { endCoordinate: LINE.c2 } }] });
    }
    rebuilds.push((parameters as { rebuild: unknown }).rebuild);
    return view === 'broken' ? refused(7, 'Out of memory') : done(view);
  });
});
afterEach(() => rm(home, { recursive: true, maxRetries: 10 }));

function ask({ rebuild = false, force = false } = {}) {
  const journal: Partial<ArchicadJournal> = {
    revision: () => ({ revision, counter: 1, session: null, serial: null }),
  };
  const journals: Partial<ArchicadJournals> = { runningJournal: () => journal as ArchicadJournal };
  const parts = {
    instances: createArchicadInstances(testFacts(), port === null ? [] : [port]),
    journals: journals as ArchicadJournals,
  };
  return answerViewRequest(
    { path: '/House.pln', databaseId: 'A1-../B', rebuild, force },
    new PlanFiles(home, 'archicad-', 'plan.v5.json'),
    parts,
  );
}

test('draws a view once for each revision of the project', async () => {
  expect(await ask()).toMatchObject({ ok: true, cached: false, view: { elements: [{ guid: 'L' }] } });
  expect(await ask()).toMatchObject({ ok: true, cached: true, view: { elements: [{ guid: 'L' }] } });
  expect(await ask({ force: true })).toMatchObject({ cached: false });
  revision = 'session.2.bbbbbbbb';
  expect(await ask()).toMatchObject({ cached: false });
  // This revision is the same after every start, so it doesn't prove that the project is unchanged.
  revision = 'offline.0.00000000';
  expect(await ask()).toMatchObject({ cached: false });
  expect(await ask()).toMatchObject({ cached: false });
});

test('returns the last drawing if Archicad can’t provide a new one', async () => {
  view = 'broken';
  expect(await ask()).toMatchObject({
    ok: false,
    code: 'failed',
    message: 'Archicad could not draw this view: GetDrawingPrimitivesOfDatabase: Out of memory',
  });
  view = { windowType: 'Section', elements: [DRAWN] };
  await ask();
  view = 'broken';
  expect(await ask({ rebuild: true })).toMatchObject({
    ok: true,
    cached: true,
    warning: expect.stringMatching(/^Showing this view as it was last read .* Out of memory$/),
  });
  hasPlugin = false;
  expect(await ask({ force: true })).toMatchObject({ ok: false, code: 'addon' });
  port = null;
  expect(await ask({ force: true })).toMatchObject({ ok: true, cached: true });
  await rm(join(home, 'Dolva'), { recursive: true });
  expect(await ask()).toMatchObject({ ok: false, code: 'offline' });
});

test('redraws an empty section, but not an empty worksheet', async () => {
  view = { windowType: 'Section', elements: [] };
  await ask();
  expect(rebuilds).toEqual([false, true]);
  view = { windowType: 'Worksheet', elements: [] };
  await ask({ force: true });
  expect(rebuilds).toEqual([false, true, false]);
});

test('the elements of a worksheet can be edited', async () => {
  view = { windowType: 'Worksheet', elements: [{ primitives: [LINE] }, DRAWN] };
  expect(await ask()).toMatchObject({
    view: {
      editable: true,
      elements: [
        { guid: 'prim-0', story: -1000 },
        { guid: 'L', id: 'L-1', story: -1000, drawIndex: 1, line: { end: { x: 2 } }, box: { xMax: 2 } },
      ],
    },
  });
});
