import { expect, test } from 'vitest';
import { macBrowsers } from './browser.mjs';

const CHROME = '/Applications/Google Chrome.app';
const EDGE = '/Users/ada/Applications/Microsoft Edge.app';
const MOVED = '/Users/ada/Tools/Browser.app';

test.each([
  ['the only installed browser', [CHROME], undefined, [CHROME]],
  ['Edge if Chrome is the default browser', [CHROME, EDGE], `${CHROME}\n`, [EDGE, CHROME]],
  ['Chrome if Edge is the default browser', [CHROME, EDGE], `${EDGE}\n`, [CHROME, EDGE]],
  ['a browser in another folder', [MOVED], `${MOVED}\n`, [MOVED]],
])('on macOS, the app uses %s', (_which, installed, printed, expected) => {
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
