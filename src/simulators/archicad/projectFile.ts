import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { isReplaceable } from '../frame/standIn';
import { REFUSED, Refusal } from './Archicad';

const SAVE_MARK = Buffer.from('ffba0d826fd47cd743ffbec2f8c75b687d63', 'hex');

/** Signature of a project file, followed by a note that it contains no model. */
const BEGINNING = Buffer.from('ROF FDB Simulated, without a model', 'latin1');

/**
 * Encodes a record without its zero bytes. Each group of eight bytes starts with a byte whose bits tell which
 * of them follow.
 */
function withoutZeros(record: Buffer): Buffer {
  const groups: Buffer[] = [];
  for (let start = 0; start < record.length; start += 8) {
    const bytes = [...record.subarray(start, start + 8)];
    const flags = bytes.reduce((bits, byte, index) => (byte === 0 ? bits : bits | (1 << index)), 0);
    groups.push(Buffer.from([flags, ...bytes.filter((byte) => byte !== 0)]));
  }
  return Buffer.concat(groups);
}

/**
 * Returns a stand-in for a project file. The only information that can be read from it is the version that
 * saved it.
 */
function projectFile(version: number, savedAt = Date.now()): Buffer {
  const record = Buffer.alloc(68);
  // The mark is the encoded start of the record: two groups without zero bytes, each after its flag byte.
  SAVE_MARK.copy(record, 0, 1, 9);
  SAVE_MARK.copy(record, 8, 10, 18);
  record.writeUInt32LE(version * 1000, 48);
  record.writeUInt32LE(Math.floor(savedAt / 1000), 64);
  return Buffer.concat([BEGINNING, Buffer.alloc(64), withoutZeros(record), Buffer.alloc(128)]);
}

export function saveProjectFile(path: string, version: number): void {
  if (!isReplaceable(path, BEGINNING))
    throw new Refusal(REFUSED, `${path} is a real project, so it isn’t overwritten`);
  mkdirSync(dirname(path), { recursive: true });
  writeFileSync(path, projectFile(version));
}
