import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import type { LookRequest, LookResult } from '../../../../shared/records/look';
import { openAgent } from '../../testing/openAgent';
import { plainPaths } from '../../testing/plainPaths';
import { createModelLook } from './modelLook';
import { parseLookShot } from './parseLookShot';

const PNG = 'data:image/png;base64,';

/** Starts an agent and responds to its requests for images as a page does. */
function openLook(files: readonly string[] = ['House.ifc']) {
  const modelLook = createModelLook();
  const { call, home, window } = openAgent({ modelLook });
  for (const file of files) writeFileSync(join(home, file), '');
  const asked = (): LookRequest => {
    const [channel, request] = window.page.pushed.findLast(([name]) => name === 'MODEL_LOOK_REQUEST') ?? [];
    if (!channel) throw new Error('nobody was asked');
    return request as LookRequest; // This channel carries only these requests.
  };
  const respond = (result: object) =>
    modelLook.handlers.MODEL_LOOK_RESPOND({ page: window.page, window }, result as LookResult);
  const look = (args: object, context = {}) =>
    call('function', { name: 'look_at_model', arguments: args }, context);
  return { look, asked, respond, home, window };
}

test('sends the shots to the page, saves the images in the chat’s folder, and returns their descriptions', async () => {
  const { look, asked, respond, home } = openLook(['Haus Süd.ifc']);
  const answer = look({ model: 'Haus Süd.ifc', size: '3000', shots: [{}, { view: ' 2D' }], refresh: 1 });
  await vi.waitFor(asked);
  const { id, ...request } = asked();
  expect(request).toEqual({
    path: join(home, 'Haus Süd.ifc'),
    refresh: false,
    width: 1600,
    height: 1200,
    shots: [{ view: '3d' }, { view: 'plan' }],
  });
  respond({ id: 'of another call', ok: true, shots: [] });
  const failed = { shot: 1, notes: ['no'], png: '' };
  respond({ id, ok: true, model: { types: {} }, shots: [failed, { shot: 2, cut: 'c', png: `${PNG}YWJj` }] });

  const { output, images } = (
    (await answer) as { result: { output: { shots: { path: string }[] }; images: string[] } }
  ).result;
  const path = output.shots[1]?.path ?? '';
  expect(output).toEqual({
    model: { types: {} },
    shots: [
      { shot: 1, notes: ['no'] },
      { shot: 2, cut: 'c', path },
    ],
    note: expect.stringContaining('in shot order'),
  });
  expect(path.slice(home.length)).toMatch(
    /^.Dolva.chats.chat_1.intermediate.model-views.Haus-S-d-\d{8}-\d{6}-[0-9a-f]{6}-2\.png$/,
  );
  expect(readFileSync(path, 'utf8')).toBe('abc');
  expect(images).toEqual([`${PNG}YWJj`]);
});

test.each([
  ['the window closes', 'The Dolva window closed before the pictures were drawn.'],
  ['the page fails', 'The Dolva window closed before the pictures were drawn.'],
  ['the page is loaded anew', 'The Dolva window was loaded anew before the pictures were drawn.'],
  ['the page says why not', 'Archicad is busy.'],
])('reports an error to the agent when %s', async (event, error) => {
  const { look, asked, respond, home, window } = openLook();
  const answer = look({ model: 'House.ifc' });
  await vi.waitFor(asked);
  if (event === 'the window closes') window.destroy();
  else if (event === 'the page fails') window.page.onCrashed.emit();
  else if (event === 'the page is loaded anew') window.page.onLoaded.emit();
  else respond({ id: asked().id, ok: false, error });
  expect(await answer).toEqual({
    ok: true,
    result: { output: { error, model: join(home, 'House.ifc') } },
  });
});

test.each([
  [{}, 'model is required: the absolute path of the model file'],
  [
    { model: 'notes' },
    'not a model the viewer opens (.?); supported: .ifc, .glb, .gltf, .fbx, .3dm, .pln, .rvt, .blend, .pdf',
  ],
  [{ model: 'None.ifc' }, 'file does not exist: ~/None.ifc'],
  [{ model: 'Folder.ifc' }, 'path is a folder: ~/Folder.ifc'],
  [{ model: 'House.ifc', size: 'large' }, 'size must be a number'],
  [{ model: 'House.ifc', shots: {} }, 'shots must be a list of shot objects'],
  [{ model: 'House.ifc', shots: Array(7).fill({}) }, 'at most 6 shots per call'],
  [{ model: 'House.ifc' }, 'no Dolva window is open to draw the pictures in'],
])('refuses %j', async (args, message) => {
  const { look, home, window } = openLook();
  mkdirSync(join(home, 'Folder.ifc'));
  window.destroy();
  const answer = await look(args);
  expect(JSON.stringify(plainPaths(answer, home, '~'))).toContain(`look_at_model: ${message}`);
});

const ids = (count: number) => Array.from({ length: count }, (_, at) => `w${at}`);

test.each([
  [{}, { view: '3d' }],
  [
    { view: 'Plan ', level: ' 2 ', cut_height: '0' },
    { view: 'plan', level: '2', cut_height: 0.05 },
  ],
  [{ level: 1.5, labels: 'no', style: '', focus: ' ' }, { view: '3d' }],
  [
    { max_labels: 0.4, zoom: 100 },
    { view: '3d', max_labels: 1, zoom: 50 },
  ],
  [
    { max_labels: 200, drawing: 0 },
    { view: 'drawing', max_labels: 80, drawing: 0 },
  ],
  [{ camera: 'TOP' }, { view: '3d', camera: { preset: 'top' } }],
  [{ camera: { zoom: 100, orbit: -30, tilt: null } }, { view: '3d', camera: { zoom: 20, orbit: -30 } }],
  [
    { focus: ' w1', hide: ['a', ' a', '', 7] },
    { view: '3d', focus: ['w1'], hide: ['a', '7'] },
  ],
  [{ show_only: [...ids(200), 'w1'] }, { view: '3d', show_only: ids(200) }],
  [
    { view: 'section', section: { look: 'East' } },
    { view: 'section', section: { look: 'east' } },
  ],
  [
    { area: [0, '1', 2, 3], center: [0, 0] },
    { view: '3d', area: [0, 1, 2, 3], center: [0, 0] },
  ],
])('reads the shot %#', (given, shot) => expect(parseLookShot(given, 0)).toEqual(shot));

test.each([
  [' must be an object', 'plan'],
  ['.view must be one of 3d, plan, elevation, section, drawing (got "perspective")', { view: 'perspective' }],
  ['.camera needs both position and look_at, or neither', { camera: { position: [0, 0, 0] } }],
  ['.camera.position must be [x, y, z] in metres', { camera: { position: [0, 0], look_at: [0, 0, 0] } }],
  ['.camera must be an object or a preset name', { camera: 3 }],
  ['.section takes x or y, not both', { section: { x: 1, y: 2 } }],
  ['.zoom must be a number', { zoom: '' }],
  ['.area[2] must be a number', { area: [0, 0, null, 1] }],
  ['.focus takes at most 200 items', { focus: ids(201) }],
  ['.focus must be a list of strings', { focus: { id: 1 } }],
  [".drawing must be a drawing's id, reference, name or index", { drawing: 1.5 }],
])('refuses a shot: shots[2]%s', (message, given) => {
  expect(() => parseLookShot(given, 2)).toThrow(`look_at_model: shots[2]${message}`);
});
