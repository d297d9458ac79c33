import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { PlanDocument, PlanElement } from '../../../shared/cad/plan';
import { PlanFiles } from './PlanFiles';

let home: string;
beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), 'plan-files-'));
});
afterEach(() => rm(home, { recursive: true, maxRetries: 10 }));

const element = (number: number, id = ''): PlanElement => ({
  guid: number.toString(16).toUpperCase().padStart(4, '0'),
  type: 'Wall',
  id,
  story: 0,
  layer: 0,
  drawIndex: 0,
});
// Only the fields that matter for the files.
const planOf = (elements: readonly PlanElement[]) =>
  ({ version: 1, source: 'Häuser', elements, warnings: [], revision: undefined }) as unknown as PlanDocument;

test('the file always matches the plan, whatever has changed since the last write', async () => {
  const files = new PlanFiles(home, '', 'plan.json');
  const many = Array.from({ length: 1200 }, (_, number) => element(number));
  const changed = many.filter((_, index) => index !== 600);
  for (const elements of [
    many,
    changed,
    changed.with(0, element(0, 'first')).with(-1, element(9999, 'last')),
    [...changed, element(5000, 'new')],
    changed.slice(500),
    [],
  ]) {
    const plan = planOf(elements);
    const writeAhead = files.writeAhead();
    for (const read of [300, 700]) writeAhead(elements.slice(0, read));
    expect(await readFile(await files.write('/a.pln', plan), 'utf8')).toBe(JSON.stringify(plan));
  }
});

test('reads a plan again only if its file has changed', async () => {
  const files = new PlanFiles(home, '', 'plan.json');
  const plan = planOf([element(1)]);
  const file = await files.write('/a.pln', plan);
  expect(await files.read('/a.pln')).toBe(plan);
  await writeFile(file, JSON.stringify(planOf([])));
  expect((await files.read('/a.pln'))?.elements).toEqual([]);
  await writeFile(file, '{"version":1,"elem');
  expect(await files.read('/a.pln')).toBeNull();
});
