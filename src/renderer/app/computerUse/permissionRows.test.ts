import { expect, test } from 'vitest';
import type { PermissionStatus } from '../../../shared/records/tools';
import { permissionRows } from './permissionRows';

const GRANTED: PermissionStatus = {
  platform: 'darwin',
  accessibility: true,
  screen: 'granted',
  helper: true,
  // No build has this module, and computer use doesn't need it.
  input_driver_available: false,
  input_driver_error: 'not found',
};
const windows = (more: Partial<PermissionStatus>): PermissionStatus => ({
  ...GRANTED,
  platform: 'win32',
  uia: true,
  elevated: true,
  ...more,
});

test.each([
  [null, [undefined], undefined],
  [GRANTED, ['Granted', 'Granted'], undefined],
  [{ ...GRANTED, accessibility: false, screen: 'n/a' }, ['Not granted', 'Granted'], undefined],
  [{ ...GRANTED, helper: false }, ['Granted', 'Granted'], /can’t see or press other apps on a Mac/],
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
