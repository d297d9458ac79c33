import { toast } from 'sonner';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ProjectSummary } from '../../../shared/protocol/rest';
import type { ExplorerRootInfo, FileResult } from '../../../shared/records/files';
import { type FakeDolva, fakeDolva } from '../../dev/fakeDolva';
import { deferredResponse, fakeService, noConnection, refusal } from '../backend/fakeService';
import { AppInfoStore } from '../info/AppInfoStore';
import { ProjectsStore } from '../projects/ProjectsStore';
import { restoreEditorTabs, unbindWorkbenchSession } from '../session/workbenchSession';
import { FolderStore } from './FolderStore';
import { findProjectsElsewhere, projectsElsewhere } from './projectsElsewhere';

vi.mock('../session/workbenchSession', { spy: true });

const folders = () => FolderStore.getState();
const projects = () => ProjectsStore.getState();

const projectOf = (id: string, path?: string) => ({
  id,
  name: id,
  role: 'owner',
  updated_at: '2026-01-01T00:00:00Z',
  sources: path ? [{ machine_id: 'here', path, kind: 'folder' }] : [],
  context_manifest: null,
});

const SERVICE = {
  'GET /projects': () => ({ items: [projectOf('house')] }),
  'GET /projects/house': () => projectOf('house', '/work/house'),
  'GET /projects/house/chats': () => ({ items: [] }),
  'PUT /projects/house/context-manifest': () => ({ generated_at: 'now', entry_count: 0 }),
  'PUT /projects/house/sources': () => ({ sources: [] }),
  'POST /projects': () => projectOf('new'),
  'GET /projects/new': () => projectOf('new'),
  'GET /projects/new/chats': () => ({ items: [] }),
  'PUT /projects/new/sources': () => ({ sources: [] }),
};

let core: FakeDolva;

beforeEach(() => {
  vi.spyOn(toast, 'dismiss').mockReturnValue(1);
  core = fakeDolva({
    explorer: {
      openRoot: async (path) => ({ ok: true, root: path, name: path.split('/').at(-1) ?? '', key: path }),
      closeRoot: async () => {},
    },
    projects: {
      chooseRoot: async () => {},
      setRoots: async (_, roots) => roots,
      index: async () => ({ generated_at: 'now', entries: [], truncated: false, skipped: 0 }),
    },
  });
  vi.stubGlobal('dolva', core.api);
  AppInfoStore.setState({
    info: {
      machine_id: 'here',
      hostname: 'here',
      platform: 'linux',
      arch: 'x64',
      app_version: '1',
      runtime_version: '1',
      home_dir: '/home',
      is_packaged: false,
    },
  });
});

afterEach(() => {
  unbindWorkbenchSession();
  folders().reset();
  projects().reset();
});

test('a folder keeps its project if it can’t be reached, and is linked to it on the next attempt', async () => {
  const service = fakeService({
    ...SERVICE,
    'GET /projects/house': () => refusal(500, 'internal_error', 'Oops.'),
  });
  await folders().openPath('/work/house');
  expect(folders().folder).toMatchObject({ status: 'error', projectId: null });
  await dolva.store.set('folder.projectMap', { '/work/house': 'house' });
  await folders().bind();
  expect(folders().folder).toMatchObject({ status: 'error', error: 'Oops.' });
  expect(service.count('POST /projects')).toBe(0);

  service.answers['GET /projects/house'] = SERVICE['GET /projects/house'];
  await folders().bind();
  expect(folders().folder).toMatchObject({ status: 'ready', projectId: 'house', error: null });
});

test('a folder whose project was deleted gets a new one', async () => {
  await dolva.store.set('folder.projectMap', { '/work/house': 'house', '/work/other': 'other' });
  fakeService({ ...SERVICE, 'GET /projects/house': () => refusal(404, 'not_found') });
  await folders().openPath('/work/house');
  expect(folders().folder).toMatchObject({ status: 'ready', projectId: 'new' });
  expect(await dolva.store.get('folder.projectMap')).toEqual({
    '/work/house': 'new',
    '/work/other': 'other',
  });
});

test('a folder keeps its project if a proxy answers in place of the service', async () => {
  await dolva.store.set('folder.projectMap', { '/work/house': 'house' });
  const service = fakeService({
    ...SERVICE,
    'GET /projects': () => ({ items: [] }),
    'GET /projects/house': () => new Response('<html></html>', { status: 403 }),
  });
  await folders().openPath('/work/house');
  expect(folders().folder?.status).toBe('error');
  expect(service.count('POST /projects')).toBe(0);
});

test('a project that another window created for the folder is found', async () => {
  const service = fakeService({ ...SERVICE, 'GET /projects': () => ({ items: [] }) });
  await projects().load();
  service.answers['GET /projects'] = SERVICE['GET /projects'];
  await dolva.store.set('folder.projectMap', { '/work/house': 'house' });
  await folders().openPath('/work/house');
  expect(folders().folder).toMatchObject({ status: 'ready', projectId: 'house' });
});

test('a folder that is closed and reopened while its project is created gets only one project', async () => {
  const made = deferredResponse();
  const service = fakeService({ ...SERVICE, 'POST /projects': made.answer });
  const first = folders().openPath('/work/shed');
  await vi.waitFor(() => expect(service.count('POST /projects')).toBe(1));
  await folders().closeFolder();
  const second = folders().openPath('/work/shed');
  made.give(projectOf('new'));
  await Promise.all([first, second]);
  expect(service.count('POST /projects')).toBe(1);
  expect(folders().folder).toMatchObject({ status: 'ready', projectId: 'new' });
});

test('a service that doesn’t respond blocks neither another attempt nor another folder', async () => {
  const never = deferredResponse();
  const service = fakeService({ ...SERVICE, 'GET /projects': never.answer });
  void folders().openPath('/work/house');
  await vi.waitFor(() => expect(service.count('GET /projects')).toBe(1));
  service.answers['GET /projects'] = SERVICE['GET /projects'];
  service.answers['GET /projects/house'] = never.answer;
  void folders().bind();
  await vi.waitFor(() => expect(service.count('GET /projects/house')).toBe(1));
  service.answers['GET /projects/house'] = SERVICE['GET /projects/house'];
  await folders().bind();
  expect(folders().folder).toMatchObject({ status: 'ready', projectId: 'house' });
});

test.each(['/work/house', '/work/shed'])(
  'the files of %s are indexed once when it is opened',
  async (path) => {
    fakeService({
      ...SERVICE,
      'PUT /projects/new/sources': () => ({ sources: [{ machine_id: 'here', path, kind: 'folder' }] }),
      'PUT /projects/new/context-manifest': SERVICE['PUT /projects/house/context-manifest'],
    });
    await folders().openPath(path);
    expect(folders().folder?.status).toBe('ready');
    expect(core.calls.filter(({ method }) => method === 'projects.index')).toHaveLength(1);
  },
);

test('a folder that is still opening during a sign-out doesn’t open for the next user', async () => {
  fakeService(SERVICE);
  const opening = folders().openPath('/work/house');
  folders().reset();
  await opening;
  expect(folders()).toMatchObject({ phase: 'start', folder: null });
  expect(core.calls.at(-1)?.method).toBe('explorer.closeRoot');
});

test('if two folders are opened at once, only the later one is shown', async () => {
  fakeService(SERVICE);
  const slow = deferredResponse<FileResult<ExplorerRootInfo>>();
  const { openRoot } = dolva.explorer;
  vi.spyOn(dolva.explorer, 'openRoot').mockImplementation((path) =>
    path === '/server/slow' ? slow.answer() : openRoot(path),
  );
  const complaint = vi.spyOn(toast, 'error');
  const first = folders().openPath('/server/slow');
  await folders().openPath('/work/house');
  slow.give({ ok: false, code: 'busy', message: 'Another folder was opened in the meantime.' });
  await first;
  expect(folders().folder).toMatchObject({ path: '/work/house', status: 'ready' });
  expect(complaint).not.toHaveBeenCalled();
});

test('tabs are saved only after the previous ones were restored', async () => {
  fakeService(SERVICE);
  const saved = () => dolva.store.get('workbench:session:%2Fwork%2Fhouse');
  const restored = deferredResponse<void>();
  vi.mocked(restoreEditorTabs).mockImplementationOnce(restored.answer);
  await folders().openPath('/work/house');
  expect(folders().folder?.status).toBe('ready');
  await folders().closeFolder();
  expect(await saved()).toBeNull();

  await folders().openPath('/work/house');
  await folders().closeFolder();
  expect(await saved()).toMatchObject({ chats: { ids: [] } });
});

test.each([
  [
    'the open folder is closed',
    () => projects().removeProjectLocally('house'),
    { phase: 'start', folder: null },
  ],
  [
    'a folder that is still being linked gets a new project',
    () => folders().bind(),
    { folder: { projectId: 'new' } },
  ],
])('when its project is lost, %s, and no other existing project is shown', async (_, lose, expected) => {
  const service = fakeService({
    ...SERVICE,
    'GET /projects': () => ({ items: [projectOf('neighbour'), projectOf('house')] }),
    'GET /projects/neighbour': () => projectOf('neighbour'),
  });
  await folders().openPath('/work/house');
  const selected = vi.fn();
  const stop = ProjectsStore.subscribe((state) => selected(state.selectedProjectId));
  service.answers['GET /projects/house'] = () => refusal(404, 'not_found');
  await lose();
  stop();
  expect(folders()).toMatchObject(expected);
  expect(selected).not.toHaveBeenCalledWith('neighbour');
});

test('a service that doesn’t respond is reported after 20 s, and the folder is linked when it does', async () => {
  vi.useFakeTimers();
  const list = deferredResponse();
  const service = fakeService({ ...SERVICE, 'GET /projects': list.answer });
  const opened = folders().openPath('/work/house');
  await vi.advanceTimersByTimeAsync(19_999);
  expect(folders().folder?.status).toBe('binding');
  await vi.advanceTimersByTimeAsync(1);
  await opened;
  expect(folders().folder).toMatchObject({
    status: 'error',
    error: expect.stringContaining('Could not reach'),
  });
  service.answers['GET /projects'] = SERVICE['GET /projects'];
  list.give(SERVICE['GET /projects']());
  vi.useRealTimers();
  await vi.waitFor(() => expect(folders().folder).toMatchObject({ status: 'ready', projectId: 'house' }));
});

test('a folder whose linking was interrupted is linked as soon as the service can be reached again', async () => {
  vi.useFakeTimers();
  const service = fakeService({ ...SERVICE, 'POST /projects': noConnection });
  await folders().openPath('/ada/shed');
  expect(folders().folder?.status).toBe('error');
  service.answers['POST /projects'] = SERVICE['POST /projects'];
  await vi.advanceTimersByTimeAsync(10_000);
  vi.useRealTimers();
  await vi.waitFor(() => expect(folders().folder).toMatchObject({ status: 'ready', projectId: 'new' }));
});

test('a moved folder keeps its project, even if this takes two attempts', async () => {
  const service = fakeService(SERVICE);
  await folders().openPath('/work/house');
  service.answers['GET /projects/house'] = () => refusal(502, 'upstream_error');
  await folders().relocate('/new/house');
  expect(folders().folder).toMatchObject({ path: '/new/house', status: 'error' });
  service.answers['GET /projects/house'] = SERVICE['GET /projects/house'];
  await folders().bind();
  expect(folders().folder).toMatchObject({ status: 'ready', projectId: 'house' });
  const sent = service.requests.findLast(({ call }) => call === 'PUT /projects/house/sources');
  expect(sent?.body).toEqual({ machine_id: 'here', sources: [{ path: '/new/house', kind: 'folder' }] });
  expect(folders().recents.map(({ path }) => path)).toEqual(['/new/house']);
});

test('a project from another computer gets the chosen folder, and no other folder moves there', async () => {
  fakeService({
    ...SERVICE,
    'GET /projects/house': () => ({
      ...projectOf('house'),
      sources: [{ machine_id: 'there', path: '/ada/house', kind: 'folder' }],
    }),
  });
  await findProjectsElsewhere();
  expect(projectsElsewhere(projects(), [], 'here')).toMatchObject([{ id: 'house' }]);
  expect(projectsElsewhere(projects(), [], 'there')).toEqual([]);
  const invited = { ...projects(), projects: [{ ...projectOf('house'), role: 'member' }] };
  expect(projectsElsewhere(invited, [], 'there')).toMatchObject([{ id: 'house' }]);
  const opened = { ...invited, chosenPaths: { house: ['/ada/house'] } };
  expect(projectsElsewhere(opened, [], 'there')).toEqual([]);
  // The user was removed from the project, has opened the folder again with a project of his own, and is back.
  const recents = [{ path: '/ada/house', name: 'house', lastOpenedAt: '2026', projectId: 'own' }];
  const both = {
    ...projects(),
    projects: [...projects().projects, projectOf('own')] as readonly ProjectSummary[],
  };
  expect(projectsElsewhere(both, recents, 'there')).toMatchObject([{ id: 'house' }]);
  expect(projectsElsewhere(projects(), recents, 'there')).toEqual([]);
  await folders().relocate('/ben/copy', { path: '', name: 'house', projectId: 'house' });
  expect(folders().folder).toMatchObject({ path: '/ben/copy', projectId: 'house', status: 'ready' });
  expect(projectsElsewhere(projects(), folders().recents, 'here')).toEqual([]);
  expect(core.calls.filter(({ method }) => method === 'unsent.move')).toEqual([]);
});

/** Opens a folder that looks like a copy of the project “house”, and returns the question about it. */
async function openCopiedFolder(own: object, members: readonly object[] = []) {
  const service = fakeService({
    ...SERVICE,
    'GET /projects/house': () => ({
      ...projectOf('house'),
      sources: [{ machine_id: 'there', path: '/ada/Shed', kind: 'folder' }],
    }),
    'POST /projects': () => own,
    'GET /projects/new': () => own,
    'GET /projects/new/members': () => ({
      items: members.map((role) => ({ ...role, id: '1', email: 'a@b.c' })),
    }),
    'POST /projects/new/chats': () => ({ id: 'chat', name: 'Chat' }),
    'DELETE /projects/new': () => null,
  });
  const question = vi.spyOn(toast, 'message').mockReturnValue('question');
  await folders().openPath('/ben/shed');
  expect(folders().folder?.projectId).toBe('new');
  await vi.waitFor(() =>
    expect(question).toHaveBeenCalledWith(expect.stringContaining('“house”'), expect.anything()),
  );
  const openOther = async () => {
    const action = question.mock.lastCall?.[1]?.action as unknown as { onClick(): void };
    action.onClick();
    await vi.waitFor(() => expect(folders().folder).toMatchObject({ status: 'ready', projectId: 'house' }));
    await new Promise((resolve) => setTimeout(resolve, 10));
  };
  return { service, openOther };
}

test('the question whether a folder belongs to another project closes when the user writes in its own one', async () => {
  await openCopiedFolder({ ...projectOf('new', '/ben/shed'), name: 'shed' });
  expect(toast.dismiss).not.toHaveBeenCalledWith('question');
  await projects().createChat('new');
  expect(toast.dismiss).toHaveBeenCalledWith('question');
});

test.each([
  ['deleted if it is still empty', {}, [{ role: 'owner' }], 1],
  ['kept if it has instructions by now', { instructions: 'Use feet.' }, [{ role: 'owner' }], 0],
  ['kept if it has members by now', {}, [{ role: 'owner' }, { role: 'member' }], 0],
])(
  'after a copied folder is opened with the project that it belongs to, its own one is %s',
  async (_, since, roles, deletions) => {
    const own = { ...projectOf('new', '/ben/shed'), name: 'shed' };
    const members = [{ role: 'owner' }];
    const { service, openOther } = await openCopiedFolder(own, members);
    Object.assign(own, since);
    members.splice(0, 1, ...roles);
    await openOther();
    expect(service.count('DELETE /projects/new')).toBe(deletions);
  },
);

test('the own project of a copied folder is kept if it gets instructions while the other one opens', async () => {
  const own = { ...projectOf('new', '/ben/shed'), name: 'shed' };
  const { service, openOther } = await openCopiedFolder(own, [{ role: 'owner' }]);
  const readOther = service.answers['GET /projects/house'];
  service.answers['GET /projects/house'] = (...request) => {
    Object.assign(own, { instructions: 'Use feet.' });
    return readOther?.(...request);
  };
  await openOther();
  expect(service.count('DELETE /projects/new')).toBe(0);
});

test('a source that nobody has opened here is ignored, and stays at the service', async () => {
  const members = [{ role: 'owner' }, { role: 'member' }].map((role) => ({
    ...role,
    id: '1',
    email: 'a@b.c',
  }));
  const service = fakeService({ ...SERVICE, 'GET /projects/house/members': () => ({ items: members }) });
  const chosen = new Set<string>();
  vi.spyOn(dolva.projects, 'chooseRoot').mockImplementation(async (id, root) => void chosen.add(id + root));
  vi.spyOn(dolva.projects, 'setRoots').mockImplementation(async (id, roots) =>
    roots.filter((root) => chosen.has(id + root)),
  );
  await folders().openPath('/work/house');
  expect(folders().folder).toMatchObject({ status: 'ready', projectId: 'new' });
  await folders().closeFolder();
  await folders().relocate('/ben/copy', { path: '', name: 'house', projectId: 'house' });
  const sent = service.requests.findLast(({ call }) => call === 'PUT /projects/house/sources');
  expect(sent?.body).toMatchObject({ sources: [{ path: '/ben/copy' }, { path: '/work/house' }] });

  // Without other members, only the user can have added the folder, even if the settings were lost.
  members.pop();
  await dolva.store.delete('folder.projectMap');
  folders().reset();
  projects().reset();
  await folders().openPath('/work/house');
  expect(folders().folder).toMatchObject({ status: 'ready', projectId: 'house' });
});

test('recent folders added by another window are kept, and the oldest one is removed with its session', async () => {
  fakeService(SERVICE);
  const theirs = Array.from({ length: 20 }, (_, i) => ({
    path: `/r/${i}`,
    name: `${i}`,
    lastOpenedAt: '2026',
  }));
  await folders().hydrate();
  await dolva.store.set('recent.projects', theirs);
  await folders().openPath('/work/house');
  const stored = (await dolva.store.get('recent.projects')) as typeof theirs;
  expect(stored.map(({ path }) => path)).toEqual([
    '/work/house',
    ...theirs.slice(0, 19).map(({ path }) => path),
  ]);
  const forgotten = core.calls.filter(({ method }) => method === 'store.delete').map(({ args }) => args[0]);
  expect(forgotten.filter((key) => String(key).startsWith('workbench:session'))).toEqual([
    'workbench:session:%2Fr%2F19',
  ]);
});

test('a new project whose template loads slowly doesn’t replace the folder that was opened meanwhile', async () => {
  fakeService(SERVICE);
  const notice = vi.spyOn(toast, 'message').mockReturnValue(1);
  const createWhile = async (meanwhile: () => unknown) => {
    vi.spyOn(core.api.dialogs, 'createProjectFolder').mockImplementation(async () => {
      await meanwhile();
      return { status: 'created', path: '/work/new', name: 'new', files: [] };
    });
    await folders().createNew('archicad');
  };
  await createWhile(() => {});
  expect(folders().folder?.path).toBe('/work/new');
  await createWhile(() => folders().openPath('/work/house'));
  expect(folders().folder?.path).toBe('/work/house');
  expect(notice).toHaveBeenCalledWith('“new” is ready.', expect.anything());
  await createWhile(() => folders().reset());
  expect(folders().folder).toBeNull();
});
