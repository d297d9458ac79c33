import { expect, test, vi } from 'vitest';
import { ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import { createDocumentPages } from './DocumentPages';

test('notifies each watching page with its own path', () => {
  const shell = new ScriptedShell();
  const [first, second] = [shell.windows.createMain().page, shell.windows.createMain().page];
  const pages = createDocumentPages();
  const onLast = vi.fn();
  pages.add('/home/ada/House.rvt', first, onLast, '~/House.rvt');
  pages.add('/home/ada/House.rvt', second, onLast, 'house.rvt');
  const patch = { elements: [], removed: [], revision: 'r1' };
  pages.push('/home/ada/House.rvt', 'MODELS_REVIT_PATCH', patch);
  expect([first.pushed, second.pushed]).toEqual([
    [['MODELS_REVIT_PATCH', { ...patch, path: '~/House.rvt' }]],
    [['MODELS_REVIT_PATCH', { ...patch, path: 'house.rvt' }]],
  ]);
  pages.remove('/home/ada/house.rvt', first);
  expect(onLast).not.toHaveBeenCalled();
  pages.remove('/home/ada/house.rvt', second);
  expect(onLast).toHaveBeenCalledOnce();
});
