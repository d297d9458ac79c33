import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { PlanElement } from '../../../shared/cad/plan';
import type { LookShot } from '../../../shared/records/look';
import { archicadHouse } from '../../plans/testing/archicadHouse';
import { box, rectangle } from '../../plans/testing/house';
import { planElement, planOf, sceneOf } from '../../plans/testing/planOf';
import { revitHouse } from '../../plans/testing/revitHouse';
import { fakeRevit } from '../testing/fakeRevit';
import { chooseDrawing } from './chooseDrawing';
import { commentNotes } from './commentNotes';
import { drawingFrame, pictureFrame } from './drawingFrame';
import { placedPicture } from './drawPictureShot';
import { listArchicadDrawings } from './listDrawings';
import { type DrawingEntry, loadDrawingSet, prepareDrawings, releaseDrawingSets } from './loadDrawingSet';
import { matchDrawingElements } from './matchDrawingElements';
import { openDrawingSource } from './openDrawingSource';

beforeEach(releaseDrawingSets);
afterEach(() => void vi.useRealTimers());

const withoutSource = ({ source: _source, ...entry }: DrawingEntry) => entry;

test('lists the plans of a Revit project, and its other views and sheets while Revit responds', async () => {
  globalThis.dolva = fakeRevit().api;
  const { drawings } = await loadDrawingSet('/House.rvt', false, await prepareDrawings('/House.rvt', false));
  expect(drawings.map(withoutSource)).toEqual([
    {
      id: 'floor-plan:0',
      kind: 'floor_plan',
      name: 'Ground',
      level: 'Level 1',
      ref: 'A101',
      drawn: 'vector',
    },
    { id: 'floor-plan:1', kind: 'floor_plan', name: 'Level 2', level: 'Level 2', drawn: 'vector' },
    { id: 'view:2', kind: 'floor_plan', name: 'Furniture', level: 'Level 1', drawn: 'vector' },
    { id: 'view:3', kind: 'ceiling_plan', name: 'Lights', level: 'Level 2', drawn: 'vector' },
    { id: 'view:6', kind: 'section', name: 'Long', ref: 'A102', drawn: 'picture' },
    { id: 'view:7', kind: 'sheet', name: 'A101 Plans', ref: 'A101', drawn: 'picture' },
  ]);
});

test('says that drawings are missing while Revit doesn’t respond, and lists them later', async () => {
  const { api } = fakeRevit();
  const load = async () => loadDrawingSet('/House.rvt', false, await prepareDrawings('/House.rvt', false));
  globalThis.dolva = { ...api, revit: { ...api.revit, call: () => Promise.reject(new Error('busy')) } };
  const { drawings, warnings } = await load();
  expect(drawings.map(({ id }) => id)).toEqual(['floor-plan:0', 'floor-plan:1']);
  expect(warnings).toEqual(['Revit didn’t respond, so only the floor plans are listed.']);
  globalThis.dolva = api;
  expect(await load()).toMatchObject({ drawings: { length: 6 }, warnings: [] });
});

test('waits until Revit has exported a level, and reads the plan again if the level was empty', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] });
  let levelsDone: number[] = [];
  const elements = revitHouse.elements.filter(({ story }) => story === 0);
  const fake = fakeRevit({ plan: { ...revitHouse, elements }, progress: () => ({ levelsDone }) });
  globalThis.dolva = fake.api;
  const set = await loadDrawingSet('/House.rvt', false, await prepareDrawings('/House.rvt', false));
  const [, upper] = set.drawings;
  if (!upper) throw new Error('There is no upper floor.');
  const reads = (file: string) => fake.calls.filter(({ args }) => args[0] === file).length;

  const notes: string[] = [];
  const opening = openDrawingSource(set, upper, false, notes);
  await vi.advanceTimersByTimeAsync(3000);
  expect([reads('/cache/plan.meta.json'), reads('/cache/plan.json')]).toEqual([3, 2]);
  levelsDone = [312];
  await vi.advanceTimersByTimeAsync(1500);
  await opening;
  // The file is read once for its timestamp and twice for its contents.
  expect([reads('/cache/plan.json'), notes]).toEqual([3, []]);

  levelsDone = [];
  const openingAgain = openDrawingSource(set, upper, false, notes);
  await vi.advanceTimersByTimeAsync(123_000);
  await openingAgain;
  expect(notes).toEqual(['Revit has not finished reading this level yet: the plan may be missing elements']);
});

const entries = listArchicadDrawings({
  ...archicadHouse,
  databases: [
    { databaseId: 'DB-1', kind: 'Section', name: 'Section A of 1st floor', referenceId: 'S-01' },
    { databaseId: 'DB-2', kind: 'Elevation', name: 'S-01', referenceId: null },
    { databaseId: 'DB-3', kind: 'Schedule', name: 'Doors', referenceId: null },
  ],
});
const [ground, upper] = archicadHouse.stories.map(({ name }) => name);

test.each<[Pick<LookShot, 'drawing' | 'level'>, string]>([
  [{}, 'floor-plan:0'],
  [{ drawing: 's-01 ' }, 'DB-1'],
  [{ drawing: 'S-01 Section A of 1st floor' }, 'DB-1'],
  [{ drawing: 'db-2' }, 'DB-2'],
  [{ drawing: 'door' }, 'DB-3'],
  [{ drawing: 1 }, 'floor-plan:1'],
  [{ level: upper }, 'floor-plan:1'],
  [{ level: 0 }, 'floor-plan:0'],
])('%j selects the drawing %s', (shot, id) => {
  const notes: string[] = [];
  expect(chooseDrawing(entries, shot, notes)).toMatchObject({ id });
  expect(notes).toEqual([]);
});

test('lists the available drawings if the agent names an unknown one', () => {
  const choose = (shot: Partial<LookShot>, notes: string[] = []) => chooseDrawing(entries, shot, notes);
  expect(() => choose({ drawing: 5 })).toThrow(`drawing 5 is not in the list (0–${entries.length - 1})`);
  expect(() => choose({ drawing: 'Roof "B"' })).toThrow(
    `no drawing called "Roof \\"B\\""; drawings: ${ground}, ${upper}, S-01 Section A of 1st floor, S-01, Doors`,
  );
  const notes: string[] = [];
  expect(choose({ level: 'cellar' }, notes).id).toBe('floor-plan:0');
  expect(notes).toEqual(['level "cellar" not found; showing the first floor plan']);
});

test('elements are found by GUID, otherwise by id, otherwise by type', () => {
  const elements = [
    planElement('Wall', 'a'),
    planElement('Wall', 'b', { id: 'Door' }),
    planElement('Door', 'c'),
  ];
  const match = (...wanted: string[]) => {
    const { found, unmatched } = matchDrawingElements(elements, wanted);
    return [[...found].join(''), ...unmatched];
  };
  expect(match('A')).toEqual(['a']);
  expect(match('door')).toEqual(['b']);
  expect(match('OST_Doors', 'roof', 'wal')).toEqual(['c', 'roof', 'wal']);
});

const slab = (guid: string, x: number, y: number): PlanElement =>
  planElement('Slab', guid, {
    slab: { outline: rectangle(x, y, x + 1, y + 1), holes: [], level: 0, thickness: 0.2 },
    box: box([x, y, x + 1, y + 1], -0.2, 0),
  });
const near = Array.from({ length: 18 }, (_, at) => slab(`n${at}`, at % 6, Math.floor(at / 6)));

function frame(
  elements: readonly PlanElement[],
  shot: Partial<LookShot> = {},
  focus: readonly string[] = [],
) {
  const notes: string[] = [];
  const scene = sceneOf(planOf(elements));
  const byGuid = new Map(elements.map((element) => [element.guid, element]));
  const size = { width: 800, height: 600 };
  const { view, area } = drawingFrame(
    scene,
    byGuid,
    { view: 'drawing', ...shot },
    new Set(focus),
    size,
    notes,
  );
  return { view, area: Object.values(area).map((side) => Number(side.toFixed(2))), notes };
}

test('distant elements are left out of the frame of a drawing', () => {
  const far = [slab('f1', 1000, 0), slab('f2', 0, -1000)];
  const { area, notes } = frame([...near, ...far]);
  expect(area).toEqual([-0.12, -0.84, 6.12, 3.84]);
  expect(notes).toEqual([
    '2 elements lie far from the rest of this drawing and are left out of the frame: Slab f1 at (1001, 1); Slab f2 at (1, -999). Check whether they belong there; frame them with area or focus to look.',
  ]);
  expect(frame([...near, ...far], {}, ['f1']).area).toEqual([998.5, -1, 1002.5, 2]);
});

test('a drawing shows the requested area, centre and zoom', () => {
  expect(frame(near, { area: [8, 6, 0, 0] }).area).toEqual([0, 0, 8, 6]);
  expect(frame(near, { area: [0, 0, -1, 4, 3, 9] }).view).toEqual({ scale: 200, ox: 0, oy: 600 });
  expect(frame(near, { area: [0, 0, 8, 6], center: [1, 1], zoom: 2 }).area).toEqual([-1, -0.5, 3, 2.5]);
  expect(frame([])).toMatchObject({
    area: [-6.93, -5.2, 6.93, 5.2],
    notes: ['nothing is drawn in this drawing with these filters'],
  });
});

test.each<[Partial<LookShot>, readonly number[], number]>([
  [{}, [0, 0, 1, 1], 0],
  [{ area: [0, 0, 0.5, 0.5] }, [0, 0, 0.5, 0.5], 0],
  [{ area: [0, 0, 2, 1], zoom: 2 }, [0.5, 0.25, 1.5, 0.75], 1],
  [{ center: [0.25, 0.5], zoom: 4 }, [0.125, 0.375, 0.375, 0.625], 0],
])('%j shows the part %j of an image', (shot, area, warnings) => {
  const notes: string[] = [];
  expect(Object.values(pictureFrame({ view: 'drawing', ...shot }, notes))).toEqual(area);
  expect(notes).toHaveLength(warnings);
});

test('the frame of an image is the part that is visible, not the part that was asked for', () => {
  const wanted = { minX: 0.5, minY: 0.25, maxX: 1, maxY: 0.5 };
  const { scale, x, y, frame } = placedPicture({ width: 400, height: 800 }, wanted, {
    width: 800,
    height: 400,
  });
  expect(frame).toEqual({ minX: 0.25, minY: 0.25, maxX: 1.25, maxY: 0.5 });
  expect([scale, x, y]).toEqual([2, -200, -400]);
});

test('the agent gets the texts of comments, and learns what was cut', () => {
  const comment = { author: 'Ada', text: 'Too narrow', x: 0.0671, y: 0.14 };
  expect(commentNotes([comment])).toEqual(['comment by Ada at 0.067, 0.14: Too narrow']);
  const notes = commentNotes(Array(50).fill({ ...comment, text: 'x'.repeat(7000) }));
  expect(notes.at(-1)).toBe('10 more comments are not listed: zoom in to read them');
  expect(notes[0]).toContain('the first 150 of 7000 characters');
});
