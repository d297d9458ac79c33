import { toast } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { fakeDolva } from '../../dev/fakeDolva';
import { fakeService, refusal } from '../backend/fakeService';
import { ExplorerStore } from '../explorer/state/ExplorerStore';
import { EditorTabsStore } from '../tabs/EditorTabsStore';
import { UnfinishedWorkStore } from '../tabs/unfinishedWork';
import { pictureName, RenderJobsStore } from './RenderJobsStore';

const renders = RenderJobsStore.getState;
const request = {
  src: '/work/House.ifc',
  capture: async () => new Blob(['png']),
  projectId: 'house',
  modelName: 'House.ifc',
  view: 'from above',
  note: ' ',
  folder: '/work',
};

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal(
    'dolva',
    fakeDolva({
      models: { saveRender: async ({ name }) => ({ path: `/work/renders/${name}`, size: 3 }) },
      fs: { stat: async () => ({ kind: 'file' }) as never },
    }).api,
  );
  vi.spyOn(toast, 'success');
  vi.spyOn(toast, 'error');
});
afterEach(() => {
  renders().reset();
  EditorTabsStore.getState().reset();
  ExplorerStore.setState({ rootPath: null });
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const SERVICE = {
  'POST /projects/house/renders': () => ({ id: 'r1', status: 'queued' }),
  'GET /renders/r1': (): unknown => ({ id: 'r1', status: 'done' }),
  'GET /renders/r1/image': () => new Response('png'),
  'DELETE /renders/r1': () => null,
};

test('a render survives short failures of the service, and its image can be opened', async () => {
  const service = fakeService(SERVICE);
  for (const request of ['GET /renders/r1', 'GET /renders/r1/image'] as const) {
    const answer = SERVICE[request];
    service.answers[request] = () => (service.count(request) < 6 ? refusal(500, 'broken') : answer());
  }
  const ended = renders().start(request);
  await renders().start(request);
  const unfinished = () => [...UnfinishedWorkStore.getState().work.values()];
  expect(unfinished()).toMatchObject([{ src: request.src, fate: 'stopped' }]);
  await vi.advanceTimersByTimeAsync(11 * 3000);
  await ended;
  expect(unfinished()).toEqual([]);
  expect(service.count('POST /projects/house/renders')).toBe(1);
  expect(toast.success).toHaveBeenCalledWith(
    'Render ready',
    expect.objectContaining({ action: expect.anything() }),
  );
  expect(renders().active).toEqual({});
});

test.each([
  ['/work', 'renders/House'],
  ['/other', '/work/renders/House'],
])('with the project %s, the message names the image %s', async (rootPath, shownPath) => {
  fakeService(SERVICE);
  ExplorerStore.setState({ rootPath });
  const ended = renders().start(request);
  await vi.advanceTimersByTimeAsync(3000);
  await ended;
  expect(toast.success).toHaveBeenCalledWith(
    'Render ready',
    expect.objectContaining({ description: expect.stringContaining(`Saved as ${shownPath}`) }),
  );
});

test.each([
  ['lost', () => refusal(404, 'not_found'), 'The render was lost when the backend restarted. Try again.'],
  ['failed', () => ({ id: 'r1', status: 'failed', error: { message: 'Too dark.' } }), 'Too dark.'],
])('a %s render is reported', async (_, answer, message) => {
  fakeService({ ...SERVICE, 'GET /renders/r1': answer });
  const ended = renders().start(request);
  await vi.advanceTimersByTimeAsync(3000);
  await ended;
  expect(toast.error).toHaveBeenCalledWith(message);
});

test('a render in an unknown state is saved only when its image is ready', async () => {
  const service = fakeService(SERVICE);
  service.answers['GET /renders/r1'] = () => ({ id: 'r1', status: 'sharpening' });
  const image = () =>
    service.count('GET /renders/r1/image') < 20 ? refusal(404, 'not_found') : new Response('png');
  service.answers['GET /renders/r1/image'] = image;
  const ended = renders().start(request);
  await vi.advanceTimersByTimeAsync(19 * 3000);
  expect(renders().active).not.toEqual({});
  await vi.advanceTimersByTimeAsync(3000);
  await ended;
  expect(toast.success).toHaveBeenCalledTimes(1);
  expect(toast.error).not.toHaveBeenCalled();
});

test('a cancelled render ends without a message and is deleted from the service', async () => {
  const service = fakeService({ ...SERVICE, 'GET /renders/r1': () => ({ id: 'r1', status: 'running' }) });
  const ended = renders().start(request);
  // Has no effect, because the service doesn't know the job yet.
  renders().cancel(request.src);
  await vi.advanceTimersByTimeAsync(3000);
  renders().cancel(request.src);
  await ended;
  await vi.advanceTimersByTimeAsync(0);
  expect(service.count('DELETE /renders/r1')).toBe(1);
  expect([toast.error, toast.success].some((shown) => vi.mocked(shown).mock.calls.length > 0)).toBe(false);
});

test('an image is named after its model and the local time', () => {
  expect(pictureName('plan.final.ifc', new Date(2025, 2, 3, 14, 5, 9))).toBe(
    'plan.final-render-20250303-140509.png',
  );
});
