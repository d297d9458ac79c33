import { expect, test } from 'vitest';
import { findFileReferences } from './findFileReferences';

test.each([
  ['Wrote report.pdf, see https://example.org/a.pdf.', ['https://example.org/a.pdf', 'report.pdf']],
  ['Saved to `C:\\Work\\plan.ifc` (and ~/notes.md).', ['C:\\Work\\plan.ifc', '~/notes.md']],
  ['/a/b.csv and /a/b.csv again, version 1.2, src/main.zig', ['/a/b.csv']],
  ['Wrote plans/level1/rooms.csv, Übersicht.pdf', ['plans/level1/rooms.csv', 'Übersicht.pdf']],
  ['nothing here', []],
])('%s', (text, references) => {
  expect(findFileReferences(text)).toEqual(references);
});
