import { mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { expect, test } from 'vitest';
import type { PlanDocument } from '../../../shared/cad/plan';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { revitCacheDirFor, revitCacheFile } from '../cache';
import { RevitPlanFiles } from './RevitPlanFiles';

const FILE = '/home/ada/House.rvt';
const story = { index: 0, name: 'L1', level: 0, height: 3, revitId: 7 };
// The cast is safe, because the files need only these fields.
const planOf = (stories: readonly object[]) =>
  ({ version: 1, elements: [], stories }) as unknown as PlanDocument;

test('a plan is stored with its state', async () => {
  const home = temporaryFolder();
  const files = new RevitPlanFiles(home);
  expect(await files.readPlanCache(FILE)).toBeNull();
  await files.writePlanPackage(FILE, planOf([{ ...story, revitViewId: null }]), [7]);
  const again = new RevitPlanFiles(home);
  expect(await again.readPlanCache(FILE.toUpperCase())).toMatchObject({
    meta: { complete: true, levelsDone: [7], views: true },
  });
  expect(await again.readPlan(FILE)).toMatchObject({ stories: [{ revitId: 7 }] });
  await files.writePlanPackage(FILE, planOf([story]), [7]);
  expect(await again.readPlanCache(FILE)).toMatchObject({ meta: { views: false } });
  expect(readdirSync(revitCacheDirFor(FILE, home)).sort()).toEqual(['plan.json', 'plan.meta.json']);
});

test('a plan is complete only once all levels with changes have been read again', async () => {
  const files = new RevitPlanFiles(temporaryFolder());
  const plan = planOf([story, { ...story, revitId: 8 }, { ...story, revitId: 9 }]);
  await files.writePlanPackage(FILE, plan, [7, 8, 9]);
  const isComplete = async (change: Parameters<typeof files.rewritePlan>[2]) => {
    await files.rewritePlan(FILE, plan, change);
    return (await files.readPlanCache(FILE))?.meta?.complete;
  };
  expect(await isComplete({})).toBe(true);
  expect(await isComplete({ unread: [7, 8] })).toBe(false);
  // Level 7 could not be read.
  expect(await isComplete({ levelDone: 8 })).toBe(false);
  expect(await isComplete({})).toBe(false);
  expect(await isComplete({ levelDone: 7 })).toBe(true);
});

test('a plan with a damaged state file can still be read', async () => {
  const home = temporaryFolder();
  const meta = revitCacheFile(FILE, home, 'plan.meta.json');
  mkdirSync(dirname(meta), { recursive: true });
  writeFileSync(meta, '{"complete":tr');
  writeFileSync(revitCacheFile(FILE, home, 'plan.json'), '{}');
  expect(await new RevitPlanFiles(home).readPlanCache(FILE)).toMatchObject({ meta: null });
});
