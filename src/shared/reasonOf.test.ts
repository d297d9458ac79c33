import { expect, test } from 'vitest';
import { reasonOf } from './reasonOf';

const failure = (code: string, syscall = 'write') =>
  Object.assign(new Error(`${code}: as the system says it`), { code, syscall });

test.each([
  [failure('ENOSPC'), 'The disk is full.'],
  [failure('SQLITE_FULL'), 'The disk is full.'],
  [failure('EROFS', 'open'), 'The disk is write-protected.'],
  // Too many watched folders.
  [failure('ENOSPC', 'watch'), 'ENOSPC: as the system says it'],
  [new Error('No levels.'), 'No levels.'],
  ['cancelled', 'cancelled'],
])('%s', (error, reason) => {
  expect(reasonOf(error)).toBe(reason);
});
