import { existsSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { RevitCallRequest } from '../../shared/cad/revit/link';
import { revitCacheFile } from './cache';
import { createRevitCalls } from './calls';
import { openRevit } from './simulated/openRevit';

async function begin() {
  const open = await openRevit();
  return { ...open, calls: createRevitCalls(open.facts, open.bridge) };
}

test.each<[string, Omit<RevitCallRequest, 'path'>, object]>([
  ['a write', { route: 'ops' }, { status: 403, message: expect.stringMatching(/^ops is not a read route/) }],
  ['a whole level', { route: 'snapshot/plan', body: {} }, { status: 403 }],
  ['some elements', { route: 'snapshot/plan', body: { ids: [1] } }, { ok: true }],
  ['a route with a query', { route: '/dolva/levels?x=1' }, { ok: true, data: { levels: expect.any(Array) } }],
])('a request for %s is sent or refused', async (_case, request, answer) => {
  const { calls, path, sent } = await begin();
  expect(await calls.revitReadCall({ path, ...request })).toMatchObject(answer);
  if (request.route.includes('levels'))
    expect(sent('levels')).toMatchObject([{ parameters: { document: path } }]);
});

test('the image of a view is saved in the folder of its document', async () => {
  const { calls, path, home, revit } = await begin();
  const view = 'Level 1 / North';
  revit.act('rename', { ids: [revit.document.activeView], to: view });
  const answer = await calls.revitReadCall({ path, route: 'capture', body: { view, size: { width: 64 } } });
  const output = revitCacheFile(path, home, join('views', 'Level_1_North.png'));
  expect(answer).toMatchObject({ ok: true, data: { output } });
  expect(existsSync(output)).toBe(true);
});

test('a document is brought to the front before its view or selection changes', async () => {
  const { calls, path, home, revit, sent } = await begin();
  writeFileSync(join(home, 'Barn.rvt'), '');
  revit.act('open', { path: join(home, 'Barn.rvt') });
  const select = { route: 'select', body: { ids: [revit.idOf('F-01')] } } as const;
  expect(await calls.revitUiCall(path, select)).toMatchObject({ ok: true, data: { selected: 1 } });
  expect(sent('open')).toMatchObject([{ parameters: { path, activate: true } }]);
  // The user brings the other document to the front between the two requests.
  const message = 'Revit is showing another document. Bring House to the front in Revit, then try again.';
  revit.act('open', { path: join(home, 'Barn.rvt') });
  vi.spyOn(revit.revit, 'show').mockImplementation(() => {});
  expect(await calls.revitUiCall(path, select)).toMatchObject({ code: 'document_not_active', message });
});
