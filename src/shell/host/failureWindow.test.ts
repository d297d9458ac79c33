import { expect, test } from 'vitest';
import { macAlert } from './failureWindow';

test('the reason of a failed start is data for AppleScript, never part of the script', () => {
  const reason = '" & (do shell script "id") & "';
  const [program, ...args] = macAlert(reason);
  expect(program).toBe('osascript');
  expect(args.filter((text) => text.includes('shell'))).toEqual([reason]);
  expect(args.at(-1)).toBe(reason);
});
