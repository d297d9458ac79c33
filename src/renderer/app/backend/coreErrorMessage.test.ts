import { expect, test, vi } from 'vitest';
import { coreErrorMessage } from './coreErrorMessage';

const fromCore = (text: string) => new Error(`Error invoking remote method 'dolva:fs:stat': ${text}`);

test.each([
  [fromCore('Error: Not a file'), 'Not a file', 0],
  [fromCore("TypeError: Cannot read properties of undefined (reading 'id')"), /^Something went wrong/, 1],
  [new TypeError('model.parts is not iterable'), /^Something went wrong/, 1],
  ['No answer', 'No answer', 0],
])('%s has a readable message, and programming errors are logged', (error, message, logged) => {
  const log = vi.spyOn(console, 'error').mockReturnValue();
  expect(coreErrorMessage(error)).toMatch(message);
  expect(log).toHaveBeenCalledTimes(logged);
});
