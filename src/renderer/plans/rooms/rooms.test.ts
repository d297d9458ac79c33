import { expect, test } from 'vitest';
import type { PlanElement } from '../../../shared/cad/plan';
import { signedArea } from '../../../shared/geometry/rings';
import { archicadHouse } from '../testing/archicadHouse';
import { at } from '../testing/house';
import { nextElementName } from './nextElementName';
import { roomOutline } from './roomOutline';
import { buildRoomRaster, isRoomBoundary, roomArea, roomLabelAt } from './roomRaster';
import { checkOpeningPlacement, openingRangesOnWall, wallUnderPoint } from './wallHits';

const element = (type: string, parts: Partial<PlanElement> = {}): PlanElement => ({
  guid: `${type} ${JSON.stringify(parts)}`,
  type,
  id: type,
  story: 0,
  layer: 0,
  drawIndex: 0,
  ...parts,
});
const wall = (ax: number, ay: number, bx: number, by: number, width = 0.2) =>
  element('Wall', {
    wall: { a: at(ax, ay), b: at(bx, by), z: 0, width, left: width / 2, right: width / 2, flipped: false },
  });

const ROOM = [wall(0, 0, 6, 0), wall(6, 0, 6, 4), wall(6, 4, 0, 4)];

test('closed walls enclose a room whose outline matches its floor', () => {
  const raster = buildRoomRaster([...ROOM, wall(0, 4, 0, 0)]);
  const label = roomLabelAt(raster, at(3, 2));
  expect(raster.open.has(label)).toBe(false);
  // Cells that a wall touches count as boundary, so the room is slightly smaller.
  expect(roomArea(raster, label) / (5.8 * 3.8)).toBeCloseTo(0.95, 1);
  const outline = roomOutline(raster, label);
  expect(outline).toHaveLength(5);
  expect(outline.at(-1)).toEqual(outline[0]);
  expect(signedArea(outline)).toBeCloseTo(roomArea(raster, label), 0);
  expect(roomLabelAt(raster, at(3, 0))).toBe(0);
  expect(roomLabelAt(raster, at(30, 0))).toBe(-1);

  const withGap = buildRoomRaster([...ROOM, wall(0, 4, 0, 0.5)]);
  expect(withGap.open.has(roomLabelAt(withGap, at(3, 2)))).toBe(true);
  expect(roomLabelAt(buildRoomRaster([]), at(0, 0))).toBe(-1);
});

test('doors close the rooms of the house', () => {
  const elements = archicadHouse.elements.filter(({ story }) => story === 0);
  const raster = buildRoomRaster(elements);
  const bathroom = elements.find(({ zone }) => zone?.name === 'Bathroom')?.zone;
  const label = roomLabelAt(raster, bathroom?.stamp ?? at(0, 0));
  expect(raster.open.has(label)).toBe(false);
  expect(roomArea(raster, label) / Math.abs(signedArea(bathroom?.outline ?? []))).toBeCloseTo(0.95, 1);
});

test.each([
  ['a column bounds rooms', element('Column'), true],
  ["a structural column doesn't bound rooms", element('Column', { category: 'Structural Columns' }), false],
  ['a separation line bounds rooms', element('ModelLine', { category: '<Room Separation>' }), true],
  ["a slab doesn't bound rooms", element('Slab'), false],
])('%s', (_name, of, expected) => {
  expect(isRoomBoundary(of)).toBe(expected);
});

test('the wall with the nearest face is found, otherwise the one with the nearest axis', () => {
  const thick = wall(0, 0, 10, 0, 0.4);
  const thin = wall(0, 0.25, 10, 0.25, 0.1);
  expect(wallUnderPoint([thick, thin], at(4, 0.2), 0.1)?.el).toBe(thin);
  expect(wallUnderPoint([thick], at(4, -0.25), 0.1)).toMatchObject({
    along: 4,
    side: -1,
    distance: expect.closeTo(0.05),
  });
  expect(wallUnderPoint([thick], at(4, 0.5), 0.1)).toBeNull();
  expect(wallUnderPoint([thick], at(-0.05, 0), 0.1)).toBeNull();
});

test('an opening snaps to the middle of its wall, stays within it and reports overlaps', () => {
  const host = wall(0, 0, 10, 0);
  const box = { xMin: 1, xMax: 2, yMin: -0.1, yMax: 0.1, zMin: 0, zMax: 2 };
  const opening = { kind: 'door', owner: host.guid, width: 1, height: 2, sillHeight: 0 } as const;
  const rest = { centerOffset: 0, reflected: false, oSide: false, refSide: false };
  const door = element('Door', { opening: { ...opening, ...rest }, box });
  const place = (x: number, width: number) => {
    const hit = wallUnderPoint([host], at(x, 0), 0.1);
    if (!hit) throw new Error('There is no wall.');
    return checkOpeningPlacement(hit, width, 100, openingRangesOnWall([host, door], hit));
  };
  expect(place(5.09, 1)).toMatchObject({ along: 5, mid: true, problem: null });
  expect(place(5.11, 1)).toMatchObject({ along: expect.closeTo(5.11), mid: false });
  expect(place(0.1, 1)).toMatchObject({ along: 0.5, problem: null });
  expect(place(1.2, 1)).toMatchObject({ problem: 'overlap' });
  expect(place(3, 11)).toMatchObject({ along: 3, problem: 'too-wide' });
});

test.each([
  ['W-009', 'W-010'],
  ['D99', 'D100'],
  ['AZ', 'BA'],
  ['Z', 'AA'],
  ['zz', 'aaa'],
  ['Flat 2 ', 'Flat 2  1'],
  ['', '1'],
])('the name after %j is %j', (name, next) => {
  expect(nextElementName(name)).toBe(next);
});
