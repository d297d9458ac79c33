import { expect, test } from 'vitest';
import type { PermissionStatus } from '../../../shared/records/tools';
import { permissionRows } from './permissionRows';

const GRANTED: PermissionStatus = {
  platform: 'darwin',
  accessibility: true,
  screen: 'granted',
  input_driver_available: true,
  input_driver_error: null,
};
const windows = (more: Partial<PermissionStatus>): PermissionStatus => ({
  ...GRANTED,
  platform: 'win32',
  uia: true,
  helper: true,
  elevated: true,
  ...more,
});

test.each([
  [null, [undefined], undefined],
  [GRANTED, ['Granted', 'Granted'], undefined],
  [{ ...GRANTED, accessibility: false, screen: 'n/a' }, ['Not granted', 'Granted'], undefined],
  [
    { ...GRANTED, input_driver_available: false },
    ['Granted', 'Granted'],
    /can’t see or press other apps on a Mac \(unknown error\)/,
  ],
  [windows({}), ['Available', 'Working', 'Dolva runs as administrator'], undefined],
  [
    windows({ uia: false, helper: false, screen: 'blank', detail: 'not built', elevated: false }),
    ['Helper not built', 'Blank', 'Off limits'],
    /minimized \(not built\)\. Dolva asks/,
  ],
  [windows({ uia: false, elevated: false }), ['Unavailable', 'Working', 'Off limits'], /^Dolva asks/],
])('%j shows %j', (status, badges, note) => {
  const shown = permissionRows(status);
  expect(shown.rows.map(({ badge }) => badge?.text)).toEqual(badges);
  expect(shown.note?.text).toEqual(note && expect.stringMatching(note));
});
