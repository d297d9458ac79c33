import { beforeEach, expect, test } from 'vitest';
import type { MepBlock, PlanConnector, PlanElement } from '../../../../../shared/cad/plan';
import { spyOnToasts } from '../../../../dev/spyOnToasts';
import { planElement } from '../../../../plans/testing/planOf';
import { revitToolSpecFor } from '../../commands/table';
import type { RevitToolSpec } from '../../editorTypes';
import type { PlacementValues } from '../placement/defaults';
import { ToolHand } from '../testing/ToolHand';
import { straightWall } from '../testing/walls';

let hand: ToolHand;
const state = () => hand.store.getState();
const values = () => state().placement?.values;
const labels = () => hand.created.map(({ label }) => label);
const sent = (at: number) => hand.created[at]?.ops ?? [];

const port = (x: number, y: number, more: Partial<PlanConnector> = {}): PlanConnector => {
  const section = { shape: 'rect', width: 0.5, height: 0.25 };
  return { index: 1, x, y, z: 2.2, domain: 'DomainHvac', connected: false, ...section, ...more };
};
const DUCT: MepBlock = { a: { x: 0, y: 5, z: 2.2 }, b: { x: 8, y: 5, z: 2.2 }, width: 0.4, height: 0.3 };
const ELEMENTS: readonly PlanElement[] = [
  // Runs along the duct.
  straightWall('6', { x: -1, y: 5 }, { x: 9, y: 5 }),
  planElement('Object', '7', {
    category: 'Mechanical Equipment',
    connectors: [
      port(0, 0),
      port(0, 1, { index: 2, connected: true }),
      port(0, 2, { index: 3, domain: 'DomainPiping', shape: 'round', radius: 0.016 }),
    ],
  }),
  planElement('Beam', '8', {
    category: 'Ducts',
    mep: DUCT,
    connectors: [port(0, 5, { index: 0, z: 2.2 }), port(8, 5, { z: 2.2 })],
  }),
  planElement('Beam', '9', {
    category: 'Conduits',
    connectors: [port(0, 3, { domain: 'DomainCableTrayConduit' })],
  }),
];

async function take(ribbonId: string, settings: PlacementValues = {}) {
  hand.take(revitToolSpecFor(ribbonId) as RevitToolSpec, settings);
  await Promise.resolve();
  await Promise.resolve();
}
const setElevation = (metres: number) =>
  state().updatePlacement((placement) => ({ values: { ...placement.values, RBS_OFFSET_PARAM: metres } }));

beforeEach(() => {
  hand = new ToolHand(ELEMENTS);
  hand.items = [
    { id: 801, name: 'Return Air' },
    { id: 802, name: 'Supply Air' },
  ];
});

test('segments are joined by elbows, also at ends that Revit has not created yet', async () => {
  await take('sys.duct', { ALL_MODEL_MARK: 'D1' });
  hand.click([0, 8], [3, 8], [3, 8.01], [3, 12]);
  hand.tools.command('place.autoConnect');
  hand.click([5, 12]);
  expect(labels()).toEqual(['Create Duct', 'Create Duct with an elbow', 'Create Duct']);
  const [first] = sent(0);
  expect(first).toMatchObject({
    kind: 'Duct',
    data: {
      from: [0, 8],
      to: [3, 8],
      offset: 2.75,
      width: 0.4,
      height: 0.3,
      system_type: { id: 802 },
      level: { id: 10 },
      parameters: { ALL_MODEL_MARK: 'D1' },
    },
    expected: { class: 'Duct', mep: { width_m: 0.4, height_m: 0.3 } },
  });
  const [second, elbow] = sent(1);
  expect(elbow).toMatchObject({
    kind: 'Fitting',
    data: {
      connectors: [
        { element_id: { $created: first?.key, index: 0 }, connector: 'end' },
        { ref: second?.key, index: 0, connector: 'start' },
      ],
    },
  });
  expect(hand.created[1]?.primary).toEqual([second?.key]);
});

test('changing the elevation during a run creates a riser, unless it is changed back', async () => {
  await take('sys.duct');
  hand.click([0, 8], [3, 8]);
  setElevation(3);
  setElevation(3.1);
  expect(hand.hint).toContain('A riser goes from 2750 to 3100 here.');
  setElevation(2.75);
  hand.click([3, 9]);
  setElevation(3);
  hand.click([3, 12]);
  expect(labels().slice(1)).toEqual(['Create Duct with an elbow', 'Create Duct with a riser']);
  const [riser, lower, segment, upper] = sent(2);
  expect(riser?.data).toMatchObject({ from: [3, 9, 2.75], to: [3, 9, 3] });
  expect(lower?.data.connectors).toMatchObject([{ connector: 'end' }, { ref: riser?.key }]);
  expect(segment?.data).toMatchObject({ from: [3, 9], to: [3, 12], offset: 3 });
  expect(upper?.data.connectors).toMatchObject([
    { ref: riser?.key, connector: 'end' },
    { ref: segment?.key, connector: 'start' },
  ]);
});

test('a sloped pipe continues from the height where the last segment ended', async () => {
  await take('sys.pipe', { slopeMode: 'down', slopePct: 2 });
  hand.click([0, 8], [5, 8]);
  hand.key('3', 'm', 'Enter');
  expect(hand.hint).toContain('Slope down 2%.');
  expect(sent(0)[0]?.data).toMatchObject({ from: [0, 8], slope_deg: -1.1458 });
  expect(sent(1)[0]?.data).toMatchObject({ from: [5, 8, 2.65], to: [8, 8] });
});

test('a duct takes its size and elevation from equipment, and ends at another duct with a tee', async () => {
  hand.snaps = true;
  await take('sys.duct', { justH: 0 });
  hand.click([0.02, 0.01]);
  expect(values()).toMatchObject({
    RBS_CURVE_WIDTH_PARAM: 0.5,
    RBS_CURVE_HEIGHT_PARAM: 0.25,
    RBS_OFFSET_PARAM: 2.2,
  });
  hand.click([3, 0]);
  hand.move(3, 4.99);
  setElevation(2.5);
  expect(hand.hint).toContain('On a run at 2200: set the middle elevation to that for a tee.');
  setElevation(2.2);
  expect(hand.hint).toContain('On a run: a tee joins it.');
  hand.click([3, 4.99]);
  expect(labels()).toEqual(['Create Duct', 'Create Duct with a tee']);
  expect(sent(0)[0]?.data).toMatchObject({ from: { element_id: 7, connector: 1 }, to: [3, 0] });
  expect(sent(0)[0]?.data).not.toHaveProperty('justification');
  expect(sent(1).at(-1)?.data).toMatchObject({
    tap: { curve: 8, point: [3, 5] },
    connectors: [{ ref: sent(1)[0]?.key, connector: 'end' }],
  });
  expect(hand.created.map(({ dependsOn }) => dependsOn)).toEqual([['7'], ['8']]);
  expect(state().toolUi?.phase).toBe('start');

  // The next run starts on the duct that was joined, and finishes at its end.
  hand.click([5, 5.01], [5, 7]);
  setElevation(2.5);
  hand.move(8, 5.01);
  expect(hand.hint).toContain('On a connector at 2200: the run slopes to it');
  setElevation(2.2);
  expect(hand.hint).toContain('On a connector: the run connects to it.');
  hand.click([8, 5.01]);
  expect(sent(2)[0]?.data).toMatchObject({ from: { curve: 8, point: [5, 5], tap: 'tee' }, offset: 2.2 });
  expect(sent(3)[0]?.data).toMatchObject({ to: { element_id: 8, connector: 1 } });
  expect(state().toolUi?.phase).toBe('start');
});

test.each([
  ['the end of a duct', [8, 5], 803],
  ['the side of a duct', [5, 5.01], 803],
  ['equipment', [0, 0], 801],
  ['nothing', [3, 8], 802],
] as const)('a duct that starts at %s takes over its system', async (_, [x, y], system) => {
  hand = new ToolHand(
    ELEMENTS.map((element) => ({
      ...element,
      connectors: element.connectors?.map((each) => ({
        ...each,
        system: element.mep ? 'Exhaust Air 2' : 'ReturnAir',
      })),
      ...(element.mep && { mep: { ...element.mep, systemType: 'Exhaust Air 2' } }),
    })),
  );
  hand.snaps = true;
  hand.items = ['Return Air', 'Supply Air', 'Exhaust Air'].map((name, at) => ({ id: 801 + at, name }));
  hand.take(revitToolSpecFor('sys.duct') as RevitToolSpec);
  // Revit returns the systems after these clicks.
  hand.click([x, y], [x + 1, y + 2], [x + 2, y + 2]);
  // The first Escape ends the run, the second the tool.
  hand.tools.escape();
  hand.tools.escape();
  expect(state()).toMatchObject({ tool: null, optimistic: { added: { size: 2 } } });
  await expect
    .poll(() => hand.placed.map((data) => data.system_type))
    .toEqual([{ id: system }, { id: system }]);
  expect(hand.placed[1]).toMatchObject({ from: [x + 1, y + 2], to: [x + 2, y + 2] });
  expect(state()).toMatchObject({ optimistic: { added: { size: 0 } } });
});

test('among overlapping ducts and ends, those at the height of the run are used', async () => {
  const above = { a: { ...DUCT.a, z: 3 }, b: { ...DUCT.b, z: 3 } };
  const upper = planElement('Beam', '10', { category: 'Ducts', mep: { ...DUCT, ...above } });
  const riser = [port(3, 8, { index: 0, z: 0 }), port(3, 8, { z: 2.9 })];
  hand = new ToolHand([
    ...ELEMENTS,
    upper,
    planElement('Beam', '11', { category: 'Ducts', connectors: riser }),
  ]);
  hand.snaps = true;
  await take('sys.duct', { RBS_OFFSET_PARAM: 3 });
  hand.click([3, 8], [3, 5.01]);
  expect(sent(0)[0]?.data.from).toEqual({ element_id: 11, connector: 1 });
  expect(sent(0).at(-1)?.data).toMatchObject({ tap: { curve: 10 } });
});

test.each([
  ['sys.duct', [0, 0], true],
  ['sys.duct', [0, 1], false],
  ['sys.duct', [0, 2], false],
  ['sys.pipe', [0, 2], true],
  ['sys.conduit', [0, 3], true],
  ['sys.cableTray', [0, 3], false],
] as const)('%s at the connector at %j is connected: %j', async (ribbonId, [x, y], isJoined) => {
  hand.snaps = true;
  await take(ribbonId);
  hand.click([x, y], [x + 3, y]);
  expect(Array.isArray(sent(0)[0]?.data.from)).toBe(!isJoined);
});

test("a conduit can't continue a cable tray, in any language of Revit", async () => {
  const connectors = [port(0, 3, { domain: 'DomainCableTrayConduit' })];
  hand = new ToolHand([planElement('Beam', '9', { category: 'Kabeltrassen', connectors })]);
  hand.store.getState().setCatalog({ categories: [{ builtin: 'OST_CableTray', name: 'Kabeltrassen' }] });
  hand.snaps = true;
  for (const ribbonId of ['sys.conduit', 'sys.cableTray']) {
    await take(ribbonId);
    hand.click([0, 3], [3, 3]);
  }
  expect([0, 1].map((at) => sent(at)[0]?.data.from)).toEqual([[0, 3], { element_id: 9, connector: 1 }]);
});

test('a run ends if Revit refuses a segment', async () => {
  await take('sys.duct');
  hand.refuses = true;
  hand.click([0, 8], [3, 8]);
  await expect.poll(() => state().toolUi?.phase).toBe('start');
  hand.refuses = false;
  hand.time += 1000;
  hand.click([3, 8], [3, 10]);
  expect(labels()).toEqual(['Create Duct', 'Create Duct']);
});

test.each([
  [[], 'No duct system type was found in this document: start on a connector, or add one in Revit'],
  [null, 'Revit did not list its duct system types: start on a connector, or start the tool again'],
] as const)('with the systems %j, only segments with a connector can be drawn', async (items, told) => {
  const toasts = spyOnToasts();
  hand.snaps = true;
  hand.items = items;
  hand.take(revitToolSpecFor('sys.duct') as RevitToolSpec);
  hand.click([3, 8], [6, 8]);
  await expect.poll(() => toasts.texts).toEqual([told]);
  expect(state()).toMatchObject({ optimistic: { added: { size: 0 } } });
  hand.click([3, 8], [6, 8]);
  expect(state().toolUi?.warning).toBe(told);
  expect(toasts.texts).toEqual([told, told]);
  hand.tools.escape();
  hand.click([0, 0], [3, 0]);
  expect(hand.created).toHaveLength(1);
  expect(sent(0)[0]?.data).not.toHaveProperty('system_type');
});
