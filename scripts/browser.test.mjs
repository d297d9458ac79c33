import { expect, test } from 'vitest';
import { macBrowsers } from './browser.mjs';

const CHROME = '/Applications/Google Chrome.app';
const EDGE = '/Users/ada/Applications/Microsoft Edge.app';
const MOVED = '/Users/ada/Tools/Browser.app';

test.each([
  ['the only one, without a question', [CHROME], undefined, [CHROME]],
  ['Edge where Chrome is the user’s own', [CHROME, EDGE], `${CHROME}\n`, [EDGE, CHROME]],
  ['Chrome where Edge is the user’s own', [CHROME, EDGE], `${EDGE}\n`, [CHROME, EDGE]],
  ['one that macOS finds elsewhere', [MOVED], `${MOVED}\n`, [MOVED]],
])('on a Mac the app’s browser is %s', (_which, installed, printed, expected) => {
  const found = macBrowsers(
    ['/Applications', '/Users/ada/Applications'],
    (program) => installed.some((bundle) => program.startsWith(`${bundle}/Contents/MacOS/`)),
    (file, argument) => {
      if (printed === undefined) throw new Error(`${file} was asked.`);
      return file === 'osascript' || argument.includes('com.google.Chrome') ? printed : '';
    },
  );
  expect(found.map((program) => program.replace(/\/Contents.*/, ''))).toEqual(expected);
});
