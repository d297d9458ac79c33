import { existsSync, mkdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { isUnderWine } from '../../../shell/testing/systems';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { documentFolder } from '../documents';
import { moveDocumentData } from './moveDocumentData';

test('moves the data of documents in a renamed folder, and replaces older data', async () => {
  const home = temporaryFolder();
  const [old, now] = ['old', 'new'].map((name) => join(home, name)) as [string, string];
  const fileOf = (path: string, prefix: string) => join(documentFolder(path, home, prefix), 'plan.json');
  const documents = [
    ['House.rvt', ''],
    [join('site', 'Barn.PLN'), 'archicad-'],
  ] as const;
  mkdirSync(join(now, 'site'), { recursive: true });
  mkdirSync(documentFolder(join(now, 'House.rvt'), home, ''), { recursive: true });
  for (const [name, prefix] of documents) {
    writeFileSync(join(now, name), '');
    mkdirSync(documentFolder(join(old, name), home, prefix), { recursive: true });
    writeFileSync(fileOf(join(old, name), prefix), '{}');
  }
  // Links to a folder that contains them must not be followed. Wine can't create any.
  const links = isUnderWine ? [] : ['up', 'up too'];
  for (const name of links) symlinkSync('..', join(now, 'site', name), 'junction');
  await moveDocumentData(old, now, home);
  for (const [name, prefix] of documents) {
    expect([old, now].map((folder) => existsSync(fileOf(join(folder, name), prefix)))).toEqual([false, true]);
  }
});
