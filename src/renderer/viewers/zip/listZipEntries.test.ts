import { expect, test } from 'vitest';
import { buildStoredZip } from '../../../main/files/blank/storedZip';
import { listZipEntries } from './listZipEntries';

/** An archive written by the program `zip` with the option that it sets itself for files larger than 4 GB. */
const ZIP64 =
  'UEsDBC0AAAAAALw4nl0gMDo2//////////8FADAAaC50eHRVVAkAA1StNGtUrTRrdXgLAAEEAAAAAAQAAAAAAQAQAAYAAAAAAAAA' +
  'BgAAAAAAAABoZWxsbwpQSwECHgMtAAAAAAC8OJ5dIDA6NgYAAAD/////BQAkAAAAAAABAAAApIEAAAAAaC50eHRVVAUAA1StNGt1' +
  'eAsAAQQAAAAABAAAAAABAAgABgAAAAAAAABQSwYGLAAAAAAAAAAeAy0AAAAAAAAAAAABAAAAAAAAAAEAAAAAAAAAVwAAAAAAAABZ' +
  'AAAAAAAAAFBLBgcAAAAAsAAAAAAAAAABAAAAUEsFBgAAAAABAAEAVwAAAP////8AAA==';

const plans = () =>
  buildStoredZip(
    ['plans/', 'plans/A-102.pdf', 'Readme.txt', 'plans/Übersicht.pdf'].map((name) => ({ name, data: name })),
  );
/** Offset of the end record from the end of the file. The archive has no comment. */
const END = -22;

test('lists the files of an archive by name, with folders only as parts of their paths', () => {
  expect(listZipEntries(plans())).toEqual([
    { name: 'plans/A-102.pdf', size: 15 },
    { name: 'plans/Übersicht.pdf', size: 20 },
    { name: 'Readme.txt', size: 10 },
  ]);
});

test.each([
  ['de', [0x84, 0xe1], 'Pläne/Straße.pdf'],
  ['tr', [0x8d, 0x9f], 'Plıne/Straşe.pdf'],
  ['pl-PL', [0xa5, 0x88], 'Pląne/Strałe.pdf'],
  ['ru', [0x84, 0xe1], 'PlДne/Straсe.pdf'],
  ['ja', [0xb1, 0xb2], 'Plｱne/Straｲe.pdf'],
])('reads names that Windows has written in the old code page of "%s"', (language, signs, expected) => {
  const archive = buildStoredZip([{ name: 'Pl?ne/Stra?e.pdf', data: '' }]);
  const name = archive.lastIndexOf('Pl?ne');
  archive.set(signs.slice(0, 1), name + 2);
  archive.set(signs.slice(1), name + 'Pl?ne/Stra'.length);
  expect(listZipEntries(archive, language)).toEqual([{ name: expected, size: 0 }]);
});

test('returns the size of a file that is larger than 4 GB', () => {
  const archive = Buffer.from(ZIP64, 'base64');
  expect(listZipEntries(archive)).toEqual([{ name: 'h.txt', size: 6 }]);
  const directory = archive.indexOf('PK\x01\x02');
  archive.writeBigUInt64LE(5n * 1024n ** 3n, archive.indexOf('PK\x06\x06') - 8);
  expect(listZipEntries(archive)).toEqual([{ name: 'h.txt', size: 5 * 1024 ** 3 }]);
  // Another block takes the place of the one with the size.
  archive.writeUInt16LE(0x7777, directory + 46 + 'h.txt'.length + 24);
  expect(listZipEntries(archive)).toEqual([{ name: 'h.txt', size: 0xffffffff }]);
});

test.each<[string, string, (archive: Buffer) => Buffer]>([
  ['a file that is cut off', 'This file is not a zip archive', (zip) => zip.subarray(0, -23)],
  ['an empty file', 'This file is not a zip archive', () => Buffer.alloc(0)],
  [
    'a missing Zip64 record',
    'This zip uses Zip64 and could not be listed',
    (zip) => zip.fill(0xff, zip.length + END + 10, zip.length + END + 12),
  ],
  [
    'a name that is longer than the file',
    'Could not read this zip archive',
    (zip) => zip.fill(0xff, zip.indexOf('PK\x01\x02') + 28, zip.indexOf('PK\x01\x02') + 30),
  ],
  [
    'an archive with something in front of it',
    'Could not read this zip archive',
    (zip) => Buffer.concat([Buffer.from('#!/bin/sh'), zip]),
  ],
])('refuses %s', (_name, message, damage) => {
  expect(() => listZipEntries(damage(plans()))).toThrow(message);
});
