import { expect, test } from 'vitest';
import { filterOf } from './fillFileField';

test('only file extensions are converted to a filter', () => {
  expect(filterOf('.dxf, .DWG')).toEqual({ name: '.dxf, .DWG', extensions: ['dxf', 'DWG'] });
  expect([filterOf(''), filterOf('image/*,.pdf')]).toEqual([null, null]);
});
