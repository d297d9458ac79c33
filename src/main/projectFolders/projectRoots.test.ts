import { resolve } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { SettingsStore } from '../settings';
import { createProjectRoots } from './projectRoots';

test('a folder that was just opened counts even if the disk is full, in any letter case on macOS', () => {
  vi.spyOn(console, 'error').mockReturnValue();
  const setSetting = () => {
    throw new Error('ENOSPC');
  };
  const roots = createProjectRoots(
    { getSetting: () => null, setSetting } as unknown as SettingsStore,
    'darwin',
  );
  roots.choose('p', '/work/house');
  expect(roots.set('p', ['/Work/House', '/work'])).toEqual(['/Work/House']);
  expect(roots.get('p')).toEqual([resolve('/Work/House')]);
});
