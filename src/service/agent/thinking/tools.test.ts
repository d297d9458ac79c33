import { join } from 'node:path';
import { expect, test } from 'vitest';
import { holdsSecrets } from '../../../shared/holdsSecrets';
import { folderLines } from './folderLines';
import { isFormula } from './isFormula';
import { seenOutcome } from './seen';
import { textNumberColumns } from './textNumberColumns';

test.each([
  ['=SUM(B2:B3)', true],
  ['= -(B2+B3)', true],
  ["='Upper floor'!$B$2", true],
  ['=2*3.5', true],
  ['= see above', false],
  ['=== Total ===', false],
  ['=2x door', false],
  ['B2', false],
  [12, false],
])('%j is a formula: %s', (cell, expected) => expect(isFormula(cell)).toBe(expected));

test('names the columns of a table whose numbers are texts', () => {
  const rows = [
    ['Room', 'Area', 'Width', 'Code', 'Note'],
    ['Kitchen', '12.5', 2.1, '01234', '3'],
    ['Hall', '1,204.75', 3, '99999', 'see plan'],
    ['Total', 1217.25],
  ];
  expect(textNumberColumns(rows)).toEqual(['Area']);
});

test('knows the names of files that hold passwords or keys', () => {
  const secret =
    '.env.local prod.env Passwords.txt Passwort.docx id_rsa office.pfx credentials.json .netrc .npmrc .git/config C:\\House\\.git-credentials';
  const harmless = 'environment.csv key.dwg netrc.txt config midrise.ifc';
  expect(secret.split(' ').filter((path) => !holdsSecrets(path))).toEqual([]);
  expect(harmless.split(' ').filter(holdsSecrets)).toEqual([]);
});

test('lists the newest files first, and a full folder doesn’t hide the others', () => {
  const root = join('/', 'project');
  const file = (...names: string[]) => ({ path: join(root, ...names), kind: 'file', size: 1, ext: '' });
  const photos = Array.from({ length: 400 }, (_, number) => file('Archive', 'old', `${number}.jpg`));
  const archive = { path: join(root, 'Archive'), kind: 'folder', size: 0, ext: '' };
  const old = { ...archive, path: join(root, 'Archive', 'old') };
  const plans = ['2026-12-01', '2026-12-31'].map((day) => {
    return { ...file(`${day}.pdf`), size: 2000, modified: new Date(`${day}T14:05`).toISOString() };
  });
  const entries = [archive, old, ...photos, ...plans];
  const { content, ...rest } = folderLines({ truncated: false, entries }) as { readonly content: string };
  const lines = content.split('\n');
  expect(rest).toEqual({ truncated: false });
  expect(lines.slice(0, 2)).toEqual([
    `${root}: Archive/ | 2026-12-31.pdf (2 KB, 2026-12-31 14:05) | 2026-12-01.pdf (2 KB, 2026-12-01 14:05)`,
    `${join(root, 'Archive')}: old/`,
  ]);
  expect(lines[2]).toMatch(/: 0\.jpg \| 1\.jpg .* \| 39\.jpg \| … and 360 more$/);
});

test('the pages of a PDF are counted instead of listed, except for their labels', () => {
  const drawings = { app: 'pdf', drawings: [{ id: 'page:1' }], page_count: 352, warnings: [] };
  const labelled = { ...drawings, drawings: [{ name: 'Page 1' }, { name: 'Page 2', ref: 'A-102' }] };
  expect(seenOutcome({ output: { drawings: labelled } })).toMatchObject({
    answer: { output: { drawings: '352 pages, named 1 to 352. Labels: A-102 = Page 2' } },
  });
  expect(seenOutcome({ output: { drawings, shots: [] } })).toMatchObject({
    answer: { output: { drawings: '352 pages, named 1 to 352', shots: [] } },
  });
});
