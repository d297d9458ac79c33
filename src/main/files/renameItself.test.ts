import { linkSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { isSameIgnoringCase } from './renameItself';

test('an umlaut may be typed as one character and stored as two', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'dolva-names-'));
  try {
    const stored = join(folder, 'm\u00f6bel.pdf'.normalize('NFD'));
    const typed = join(folder, 'M\u00f6bel.pdf');
    const other = join(folder, 'm\u00f6bel 2.pdf');
    for (const path of [stored, other]) writeFileSync(path, '');
    // Most disks keep both names apart. A link gives them the same file, as on macOS.
    if (process.platform !== 'darwin') linkSync(stored, typed);
    expect(await isSameIgnoringCase(stored, typed)).toBe(true);
    expect(await isSameIgnoringCase(stored, other)).toBe(false);
  } finally {
    rmSync(folder, { recursive: true });
  }
});
