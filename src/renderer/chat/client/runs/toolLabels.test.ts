import { expect, test } from 'vitest';
import { toolStepDetail } from './toolLabels';

test.each([
  [{ model: '/m/House.ifc', shots: [{ view: 'plan' }] }, '/m/House.ifc'],
  ['{"root":"/m","pattern":"oak"}', 'oak'],
  [{ ids: ['W1'] }, '{"ids":["W1"]}'],
])('a call with the arguments %j shows %s', (args, detail) => {
  expect(toolStepDetail({ kind: 'function', payload: { arguments: args } })).toBe(detail);
});
