import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../main/agent/testing/temporaryFolder';
import { openMemory } from './memory';

test.each([
  ['of the last start', 52_100, 52_100],
  ['that browsers block', 6000, 47_610],
  ['that is invalid', 470_000, 47_610],
])('the stored port %s (%i) results in port %i', (_which, port, expected) => {
  const folder = temporaryFolder();
  writeFileSync(join(folder, 'shell.json'), JSON.stringify({ port }));
  expect(openMemory(folder).now.port).toBe(expected);
});
