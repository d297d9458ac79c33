import { expect, test } from 'vitest';
import type { PlanElement } from '../../../shared/cad/plan';
import { dependentsOf, wallsTouching } from './related';

const element = (guid: string, rest: Partial<PlanElement> = {}): PlanElement => ({
  guid,
  type: 'Wall',
  id: '',
  story: 0,
  layer: 0,
  drawIndex: 0,
  ...rest,
});
type Ends = readonly [ax: number, ay: number, bx: number, by: number];
const wall = (guid: string, [ax, ay, bx, by]: Ends, rest: { story?: number; arc?: true } = {}) =>
  element(guid, {
    story: rest.story ?? 0,
    wall: {
      a: { x: ax, y: ay },
      b: { x: bx, y: by },
      z: 0,
      width: 0.3,
      left: 0,
      right: 0.3,
      flipped: false,
      ...(rest.arc && { arc: true }),
    },
  });

const CHANGED = wall('changed', [0, 0, 10, 0]);
const FAR = wall('far', [90, 0, 100, 0]);

test.each<[string, readonly PlanElement[], boolean]>([
  ['at its end', [wall('w', [10.0001, 0, 10, 5])], true],
  ['in its middle', [wall('w', [5, 5, 5, 0.0001])], true],
  ['with its middle', [wall('w', [0, -5, 0, 5])], true],
  ['nowhere', [wall('w', [5, 5, 5, 0.001])], false],
  ['on another story', [wall('w', [10, 0, 10, 5], { story: 1 })], false],
  ['in the middle, being curved', [wall('w', [0, -5, 0, 5], { arc: true })], false],
  ['by beginning far to the left', [wall('w', [-500, 0, 0, 0])], true],
])('finds a wall that meets the changed one %s', (_case, walls, touches) => {
  const found = wallsTouching([CHANGED, FAR, ...walls], [FAR, CHANGED]);
  expect(found).toEqual(touches ? ['w'] : []);
});

test('finds the dimensions and labels of an element', () => {
  const witnesses = [{ at: { x: 0, y: 0 }, onLine: { x: 0, y: 1 }, value: 0, base: 'W' }];
  const elements = [
    element('dimension', { dimension: { witnesses } as unknown as PlanElement['dimension'] }),
    element('label', { type: 'Label', parent: 'W' }),
    element('opening', { type: 'Opening', parent: 'W' }),
    element('W', { type: 'Label', parent: 'W' }),
  ];
  expect(dependentsOf(elements, new Set(['W']))).toEqual(['dimension', 'label']);
});
