import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { temporaryFolder } from '../../agent/testing/temporaryFolder';
import { projectFileVersion } from './projectVersion';

const BEGIN = Buffer.from('ba0d826fd47cd743bec2f8c75b687d63', 'hex');
const WINDOW = 4 * 1024 * 1024;

/**
 * Encodes a save record like Archicad: zero bytes are omitted, and a byte with flags before each group of
 * eight shows which bytes are present.
 */
function save(version: number, stamp: number): Buffer {
  const record = Buffer.alloc(68);
  BEGIN.copy(record);
  record.writeUInt32LE(version, 48);
  record.writeUInt32LE(stamp, 64);
  const encoded: number[] = [];
  for (let at = 0; at < record.length; at += 8) {
    const group = [...record.subarray(at, at + 8)];
    encoded.push(group.reduce((flags, byte, bit) => (byte ? flags | (1 << bit) : flags), 0));
    encoded.push(...group.filter((byte) => byte !== 0));
  }
  return Buffer.from(encoded);
}

const project = (...parts: readonly (Buffer | number)[]) =>
  Buffer.concat([
    Buffer.from('ROF FDB '),
    ...parts.map((part) => (typeof part === 'number' ? Buffer.alloc(part, 0x5a) : part)),
  ]);

test.each<[string, Buffer, number | null]>([
  [
    'the newest save counts, wherever it is in the file',
    project(save(28_100, 100), 50, save(27_000, 90), 90),
    28,
  ],
  ['the later of two saves with the same stamp counts', project(save(28_000, 5), save(29_000, 5)), 29],
  ['a save across two blocks', project(save(27_000, 1), WINDOW - 60, save(28_000, 2), 500), 28],
  ['a save at the very end', project(20, save(28_000, 2)), 28],
  ['an incomplete save', project(save(27_000, 1), 9, save(28_000, 0x01020304).subarray(0, -2)), 27],
  ['invalid versions', project(save(8999, 2), save(100_000, 3)), null],
  ['another kind of file', Buffer.concat([Buffer.from('PK'), project(save(28_000, 1))]), null],
  ['an empty file', Buffer.alloc(0), null],
])('%s', async (_case, content, version) => {
  const path = join(temporaryFolder(), 'House.pln');
  writeFileSync(path, content);
  expect(await projectFileVersion(path)).toBe(version);
});

test('returns null for a folder and for a missing file', async () => {
  const folder = temporaryFolder();
  expect(await projectFileVersion(folder)).toBeNull();
  expect(await projectFileVersion(join(folder, 'House.pln'))).toBeNull();
});
