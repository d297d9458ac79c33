import { expect, test } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { chordText, type KeyChord, matchesChord } from './command';

const press = (key: string, held = '', code = '') => ({
  key,
  code,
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

test('a shortcut is shown in the style of the system', () => {
  globalThis.dolva = fakeDolva({ platform: 'darwin' }).api;
  expect(chordText('Mod+Alt+Shift+B')).toBe('⌘⌥⇧B');
  globalThis.dolva = fakeDolva({ platform: 'win32' }).api;
  expect(chordText('Mod++')).toBe('Ctrl++');
  expect(chordText('Mod+Alt+Shift+B')).toBe('Ctrl+Alt+Shift+B');
});
