import { expect, test } from 'vitest';
import { filterOf } from './fillFileField';

test('only extensions tell for sure which files a page takes', () => {
  expect(filterOf('.dxf, .DWG')).toEqual({ name: '.dxf, .DWG', extensions: ['dxf', 'DWG'] });
  expect([filterOf(''), filterOf('image/*,.pdf')]).toEqual([null, null]);
});
