import { expect, test, vi } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { applyPageTheme, initialTheme } from './pageTheme';

test.each([
  ['dark', 'light', 'dark'],
  ['light', 'dark', 'light'],
  ['system', 'dark', 'dark'],
  [null, 'dark', 'dark'],
  ['a theme of a later version', 'light', 'light'],
])('with the theme %j on a %s system, the page is %s from the start', async (stored, system, look) => {
  const classes = new Set<string>();
  const toggle = (name: string, on: boolean) => (on ? classes.add(name) : classes.delete(name));
  const page = { classList: { toggle }, dataset: { theme: '' }, style: { colorScheme: '' } };
  vi.stubGlobal('document', { documentElement: page });
  vi.stubGlobal('localStorage', { getItem: () => stored, setItem: () => {} });
  vi.stubGlobal('matchMedia', () => ({ matches: system === 'dark' }));
  vi.stubGlobal('dolva', fakeDolva().api);
  const marks = () => [classes.has('dark') ? 'dark' : 'light', page.style.colorScheme];

  vi.resetModules();
  await import('./themeScript');
  expect(marks()).toEqual([look, look]);
  expect(page.dataset.theme).toBe(stored ?? 'system');
  applyPageTheme(initialTheme());
  expect(marks()).toEqual([look, look]);
});
