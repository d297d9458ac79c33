import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test, vi } from 'vitest';
import { reasonOf } from './reasonOf';

const failure = (code: string, syscall = 'write', path?: string) =>
  Object.assign(new Error(`${code}: as the system says it`), { code, syscall, path });

/** Returns the error of a database that can't be written to. */
function databaseFailure(setting: string): unknown {
  const database = new DatabaseSync(':memory:');
  database.exec(setting);
  try {
    return database.exec('CREATE TABLE walls (id)');
  } catch (error) {
    return error;
  }
}

test.each([
  [failure('ENOSPC'), 'The disk is full.'],
  [databaseFailure('PRAGMA max_page_count = 1'), 'The disk is full.'],
  [databaseFailure('PRAGMA query_only = ON'), 'The disk is write-protected.'],
  [failure('EROFS', 'open'), 'The disk is write-protected.'],
  [failure('ENOENT', 'mkdir', join(import.meta.dirname, 'new')), 'The disk is write-protected.'],
  [failure('ENOENT', 'mkdir', join(import.meta.dirname, 'missing', 'new')), 'ENOENT: as the system says it'],
  [failure('EACCES', 'open', '/home/ada/Dolva'), 'Dolva has no permission for /home/ada/Dolva.'],
  [
    failure('EBUSY', 'unlink', 'C:\\Rooms.xlsx'),
    'Another program has C:\\Rooms.xlsx open. Close it there, then try again.',
  ],
  // Linux reports ENOSPC when too many folders are watched.
  [failure('ENOSPC', 'watch'), 'ENOSPC: as the system says it'],
  [new Error('No levels.'), 'No levels.'],
  ['cancelled', 'cancelled'],
])('%s', (error, reason) => {
  expect(reasonOf(error)).toBe(reason);
});

test('on Windows, a file that can’t be replaced is reported as open in another program', () => {
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32');
  const error = Object.assign(failure('EPERM', 'rename', 'C:\\.1a2b.tmp'), { dest: 'C:\\Rooms.xlsx' });
  expect(reasonOf(error)).toBe('Another program has C:\\Rooms.xlsx open. Close it there, then try again.');
});
