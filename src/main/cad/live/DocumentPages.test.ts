import { expect, test, vi } from 'vitest';
import { ScriptedShell } from '../../../shell/scripted/ScriptedShell';
import { createDocumentPages } from './DocumentPages';

test('notifies each watching or requesting page once, with its own path', () => {
  const shell = new ScriptedShell();
  const watching = shell.windows.createMain().page;
  const asking = shell.windows.createMain().page;
  const pages = createDocumentPages();
  const onLast = vi.fn();
  pages.add('/home/ada/House.rvt', watching, onLast, '~/House.rvt');
  const patch = { elements: [], removed: [], revision: 'r1' };
  const push = (page: typeof asking) =>
    pages.push('/home/ada/House.rvt', 'MODELS_REVIT_PATCH', patch, { page, path: 'house.rvt' });
  push(asking);
  push(watching);
  const pathsSentTo = ({ pushed }: typeof asking) =>
    pushed.map(([, record]) => (record as { path: string }).path);
  expect([pathsSentTo(watching), pathsSentTo(asking)]).toEqual([
    ['~/House.rvt', '~/House.rvt'],
    ['house.rvt'],
  ]);
  pages.remove('/home/ada/house.rvt', watching);
  expect(onLast).toHaveBeenCalledOnce();
});
