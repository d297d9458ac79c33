import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import type { FolderView, ListedFiles } from '../../shared/pageWire';
import { isUnderWine } from '../testing/systems';
import { answerSurfaceCall } from './folderView';

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'dolva-listing-'));
});
afterEach(() => rmSync(folder, { recursive: true, maxRetries: 10 }));

// Skipped under Wine, which reads the whole folder for each new file.
test.skipIf(isUnderWine)(
  'a dialog for folders lists all folders, but only the first of many files',
  async () => {
    for (let count = 0; count < 600; count += 1) writeFileSync(join(folder, `scan ${1000 + count}.pdf`), '');
    for (const name of ['.hidden', 'zoning']) mkdirSync(join(folder, name));
    const folders = { home: folder, userData: '', resources: '', desktop: '', documents: '', downloads: '' };
    const list = async (files: ListedFiles) =>
      (await answerSurfaceCall({ call: 'list-folder', path: folder, files }, folders)) as FolderView;
    const some = await list('some');
    expect(some).toMatchObject({ unlisted: 100 });
    expect(some.items.filter(({ kind }) => kind === 'folder')).toHaveLength(2);
    expect(some.items.at(-1)).toMatchObject({ name: 'scan 1499.pdf', size: null });
    const names = await list('names');
    expect([names.unlisted, names.items.length]).toEqual([0, 602]);
  },
);
