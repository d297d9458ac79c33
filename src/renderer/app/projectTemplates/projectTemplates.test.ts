import { createHash } from 'node:crypto';
import { beforeEach, expect, test, vi } from 'vitest';
import type { TemplateFiles } from '../../../shared/records/files';
import { type FakeDolva, fakeDolva } from '../../dev/fakeDolva';
import { deferredResponse, fakeService, refusal } from '../backend/fakeService';

const NOTICE = vi.hoisted(() => ({ loading: vi.fn(() => 'notice'), dismiss: vi.fn() }));
vi.mock('sonner', () => ({ toast: NOTICE }));

const entry = (ext: string, content: string, version?: number) => ({
  ext,
  size: content.length,
  version,
  sha256: createHash('sha256').update(content).digest('hex'),
});
const INDEX = {
  items: [entry('PLN', 'newest'), entry('rvt', 'revit')],
  versioned: [entry('pln', 'older', 28)],
};

let core: FakeDolva;
/** Modules under test. Each test imports them again, because they cache downloads. */
let page: typeof import('./fillProjectTemplate') & typeof import('./availability');

beforeEach(async () => {
  const fill = async ({ files }: TemplateFiles) => ({ written: files.map(({ name }) => name) });
  core = fakeDolva({ projectTemplates: { fill } });
  vi.stubGlobal('dolva', core.api);
  vi.resetModules();
  page = { ...(await import('./fillProjectTemplate')), ...(await import('./availability')) };
});

const filledWith = () =>
  core.calls
    .filter(({ method }) => method === 'projectTemplates.fill')
    .flatMap(({ args }) => (args[0] as TemplateFiles).files) // The fake's `fill` above was called with these arguments.
    .map(({ name, bytes }) => `${name}: ${new TextDecoder().decode(bytes)}`);

test('a project gets the starter file for its program’s version, which is downloaded once', async () => {
  const service = fakeService({
    'GET /project-templates': () => INDEX,
    'GET /project-templates/pln': ({ query }) => new Response(query === '?version=28' ? 'older' : 'newest'),
  });
  page.prefetchTemplate('archicad-28');
  for (const template of ['archicad-28', 'archicad-30']) {
    const result = await page.fillProjectTemplate('/work/House', ['House.pln'], template);
    expect(result).toEqual({ filled: ['House.pln'], failed: [] });
  }
  expect(filledWith()).toEqual(['House.pln: older', 'House.pln: newest']);
  expect(service.count('GET /project-templates/pln')).toBe(2);
  expect(service.count('GET /project-templates')).toBe(1);
});

test('a damaged starter file is never written, and is downloaded again on the next attempt', async () => {
  const service = fakeService({
    'GET /project-templates': () => INDEX,
    'GET /project-templates/rvt': () => new Response('tiver'),
  });
  const fill = () => page.fillProjectTemplate('/work/Tower', ['Tower.rvt', 'Tower.nwf'], 'revit-navisworks');
  // The service has no Navisworks file, so this file stays empty and doesn't count as failed.
  expect(await fill()).toEqual({ filled: [], failed: ['Tower.rvt'] });
  expect(filledWith()).toEqual([]);
  service.answers['GET /project-templates/rvt'] = () => new Response('revit');
  expect(await fill()).toEqual({ filled: ['Tower.rvt'], failed: [] });
});

test('a starter file that the service has replaced arrives in the next project', async () => {
  const service = fakeService({
    'GET /project-templates': () => INDEX,
    'GET /project-templates/rvt': () => new Response('revit'),
  });
  const fill = () => page.fillProjectTemplate('/work/Tower', ['Tower.rvt'], 'revit');
  const replace = (content: string) => {
    service.answers['GET /project-templates'] = () => ({ ...INDEX, items: [entry('rvt', content)] });
    service.answers['GET /project-templates/rvt'] = () => new Response(content);
  };
  await page.unavailableTemplates();
  replace('second');
  await fill();
  replace('third');
  // Called when the user begins to create a project.
  await page.unavailableTemplates();
  await fill();
  expect(filledWith()).toEqual(['Tower.rvt: second', 'Tower.rvt: third']);
});

test('Archicad templates are available when the service has their files', async () => {
  const service = fakeService({ 'GET /project-templates': () => refusal(500, 'internal_error') });
  expect([...(await page.unavailableTemplates())]).toEqual([
    'archicad-30',
    'archicad-29',
    'archicad-28',
    'archicad-27',
  ]);
  service.answers['GET /project-templates'] = () => INDEX;
  expect([...(await page.unavailableTemplates())]).toEqual(['archicad-29', 'archicad-27']);
});

test('a message is only shown if the download takes a moment', async () => {
  vi.useFakeTimers();
  const list = deferredResponse<typeof INDEX>();
  fakeService({ 'GET /project-templates': list.answer });
  const filling = page.fillProjectTemplateWithToast('/work/Tower', ['Tower.nwf'], 'revit-navisworks');
  await vi.advanceTimersByTimeAsync(399);
  expect(NOTICE.loading).not.toHaveBeenCalled();
  await vi.advanceTimersByTimeAsync(1);
  expect(NOTICE.loading).toHaveBeenCalledWith('Getting the project template…');
  list.give(INDEX);
  vi.useRealTimers();
  expect(await filling).toEqual({ filled: [], failed: [] });
  expect(NOTICE.dismiss).toHaveBeenCalledWith('notice');
});
