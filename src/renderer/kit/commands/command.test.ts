import { expect, test } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { chordText, type KeyChord, matchesChord } from './command';

const press = (key: string, held = '', code = '', keyCode = 0) => ({
  key,
  code,
  keyCode,
  ctrlKey: held.includes('ctrl'),
  metaKey: held.includes('cmd'),
  altKey: held.includes('alt'),
  shiftKey: held.includes('shift'),
});

test.each<[KeyChord, ReturnType<typeof press>, boolean]>([
  ['Mod+Shift+Z', press('Z', 'cmd shift'), true],
  ['Mod+Z', press('Z', 'cmd shift'), false],
  ['W', press('w'), true],
  ['W', press('w', 'ctrl'), false],
  // macOS reports Option+D and Option+1 as these characters.
  ['Mod+Alt+D', press('∂', 'cmd alt', 'KeyD'), true],
  ['Alt+1', press('¡', 'alt', 'Digit1'), true],
  // Some keyboards need Shift for a plus, others don't.
  ['Mod++', press('+', 'ctrl shift'), true],
  ['Mod++', press('+', 'ctrl'), true],
  ['Space', press(' '), true],
  ['Shift+F5', press('F5', 'shift'), true],
  ['F5', press('F5', 'shift'), false],
])('%s matches %j: %s', (chord, event, matches) => {
  expect(matchesChord(chord, event)).toBe(matches);
});

/** What keyboards report for keys, by their position on an American keyboard. */
test.each<[keyboard: string, at: string, key: string, keyCode: number, held: string, chord: KeyChord]>([
  ['German', 'Y', 'z', 90, 'ctrl', 'Mod+Z'],
  ['German', 'Z', 'y', 89, 'ctrl', 'Mod+Y'],
  ['French', 'Z', 'w', 87, '', 'W'],
  ['French', 'M', ',', 188, 'ctrl', 'Mod+,'],
  ['French', '7', '7', 55, 'ctrl shift', 'Mod+7'],
  ['Russian', 'W', 'ц', 87, 'ctrl', 'Mod+W'],
  ['Russian', 'Z', 'Я', 90, 'ctrl shift', 'Mod+Shift+Z'],
  ['Russian', ',', 'б', 188, 'ctrl', 'Mod+,'],
  ['Greek', 'W', 'ς', 87, '', 'W'],
  ['Greek', 'Z', 'ζ', 90, 'ctrl', 'Mod+Z'],
  ['Hebrew', 'W', "'", 87, 'ctrl', 'Mod+W'],
  ['Japanese', 'Z', 'z', 90, 'ctrl', 'Mod+Z'],
  ['Japanese', 'W', 'て', 87, 'ctrl', 'Mod+W'],
  ['Japanese', '7', '7', 55, 'ctrl', 'Mod+7'],
])('on a %s keyboard, the key at %s (%s, %i, %s) is %s', (_keyboard, _at, key, keyCode, held, chord) => {
  const chords = ['Mod+W', 'Mod+Z', 'Mod+Shift+Z', 'Mod+Y', 'Mod+,', 'Mod+7', 'W', 'Z'] as const;
  expect(chords.filter((each) => matchesChord(each, press(key, held, '', keyCode)))).toEqual([chord]);
});

test('a shortcut is shown in the style of the system', () => {
  globalThis.dolva = fakeDolva({ platform: 'darwin' }).api;
  expect(chordText('Mod+Alt+Shift+B')).toBe('⌘⌥⇧B');
  globalThis.dolva = fakeDolva({ platform: 'win32' }).api;
  expect(chordText('Mod++')).toBe('Ctrl++');
  expect(chordText('Mod+Alt+Shift+B')).toBe('Ctrl+Alt+Shift+B');
});
