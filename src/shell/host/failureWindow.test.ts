import { expect, test } from 'vitest';
import { macAlert } from './failureWindow';

test('the reason of a failed start is passed to AppleScript as data and never as code', () => {
  const reason = '" & (do shell script "id") & "';
  const [program, ...args] = macAlert(reason);
  expect(program).toBe('osascript');
  expect(args.filter((text) => text.includes('shell'))).toEqual([reason]);
  expect(args.at(-1)).toBe(reason);
});
