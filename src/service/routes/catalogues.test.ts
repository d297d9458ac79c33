import { createHash } from 'node:crypto';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TestService } from '../testing/TestService';

let service: TestService;
beforeEach(async () => {
  service = await TestService.start();
});
afterEach(() => service.end());

test('starter files are read from the service’s folder', async () => {
  const session = await service.signIn();
  const get = (path: string) => service.call('GET', `/api/v1/project-templates${path}`, undefined, session);
  expect((await get('')).body).toEqual({ items: [], versioned: [] });

  const folder = join(service.folder, 'project-templates');
  mkdirSync(folder);
  const files = { 'empty.RVT': '1', 'empty-28.pln': '28', 'notes.txt': 'none' };
  for (const [name, content] of Object.entries(files)) writeFileSync(join(folder, name), content);
  const about = (content: string) => ({
    size: content.length,
    sha256: createHash('sha256').update(content).digest('hex'),
  });
  expect((await get('')).body).toEqual({
    items: [{ ext: 'rvt', ...about('1') }],
    versioned: [{ ext: 'pln', version: 28, ...about('28') }],
  });
  expect((await get('/pln?version=28')).body).toBe(28);
  expect((await get('/pln')).status).toBe(404);
});
