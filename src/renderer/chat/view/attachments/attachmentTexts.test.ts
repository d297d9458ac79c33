import { expect, test } from 'vitest';
import {
  attachmentSubtitle,
  attachmentTitle,
  attachmentTooltip,
  type ShownAttachment,
} from './attachmentTexts';

const file: ShownAttachment = { name: 'plan.pdf', local_path: '/p/plan.pdf', kind: 'file', size: 2048 };
const excerpt = (text: string, locator: string | null = null): ShownAttachment => ({
  ...file,
  kind: 'excerpt',
  excerpt: { source_name: 'Brief.docx', locator, text },
});
const entry = (path: string) => ({ path, kind: 'file', size: 1, ext: '' });
const elements: ShownAttachment = {
  ...file,
  kind: 'elements',
  elements: {
    model_path: '/p/a.ifc',
    model_name: 'House',
    view: 'plan',
    items: [
      { id: '1', name: 'Door' },
      { id: '2', name: '' },
    ],
  },
};

test.each<[string, ShownAttachment, string, string]>([
  ['a file', file, 'plan.pdf', 'PDF · 2 KB'],
  [
    'a name of 31 characters',
    { ...file, name: `${'a'.repeat(17)}${'b'.repeat(14)}` },
    `${'a'.repeat(14)}…${'b'.repeat(14)}`,
    '2 KB',
  ],
  ['a folder', { ...file, name: 'Plans', kind: 'folder', size: null }, 'Plans', 'Folder'],
  [
    'a folder with its listing',
    { ...file, kind: 'folder', entries: [entry('/p/plan.pdf')] },
    'plan.pdf',
    '0 items',
  ],
  [
    'a folder with a file in it',
    { ...file, kind: 'folder', entries: ['/p/plan.pdf', '/p/plan.pdf/a'].map(entry) },
    'plan.pdf',
    '1 item',
  ],
  ['a file that failed', { ...file, status: 'error' }, 'plan.pdf', 'Failed'],
  [
    'an excerpt of 45 characters',
    excerpt(` ${'a '.repeat(22)}b`, 'Page 2'),
    `“${'a '.repeat(21)}a…”`,
    'Brief.docx · Page 2',
  ],
  ['elements', elements, '2 elements', 'House · Plan'],
])('%s', (_name, attachment, title, subtitle) => {
  expect([attachmentTitle(attachment), attachmentSubtitle(attachment)]).toEqual([title, subtitle]);
});

test("the tooltip shows what doesn't fit on the chip", () => {
  expect(attachmentTooltip(elements)).toBe('Door, 2');
  expect(attachmentTooltip({ ...elements, error: 'The model is gone.' })).toBe('The model is gone.');
});
