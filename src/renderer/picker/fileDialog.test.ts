import { expect, test } from 'vitest';
import type { DialogRequest, FolderView } from '../../shared/pageWire';
import { createFileDialog } from './fileDialog';
import { pickOne, pickRange } from './selection';

const DISK: Record<string, readonly string[]> = {
  '/': ['work/'],
  '/work': ['Plan 10.pdf', 'Plan 2.pdf', '.secret/', 'villa/', 'Barn/', 'notes.txt'],
  '/work/villa': ['model.ifc'],
  '/work/.secret': [],
};

function viewOf(path: string): FolderView {
  const folder = path.replace(/(.)\/$/, '$1');
  const names = DISK[folder];
  if (!names) throw new Error('That folder does not exist.');
  const items = names.map((text) => {
    const name = text.replace('/', '');
    const kind = text.endsWith('/') ? ('folder' as const) : ('file' as const);
    return { name, path: `${folder === '/' ? '' : folder}/${name}`, kind, size: 0, mtimeMs: 0 };
  });
  return {
    path: folder,
    parent: folder === '/' ? null : folder.replace(/\/[^/]*$/, '') || '/',
    items,
    unlisted: 0,
  };
}

const FOLDERS: DialogRequest = {
  id: 1,
  kind: 'open',
  title: 'Open project folder',
  confirmLabel: 'Open',
  folder: '/work',
  files: false,
  folders: true,
  several: false,
  createFolder: true,
  filters: [],
};
const FILES: DialogRequest = { ...FOLDERS, files: true, folders: false, several: true };

async function openDialog(request: DialogRequest) {
  const answers: (readonly string[])[] = [];
  const store = createFileDialog(request, {
    listFolder: async (path) => viewOf(path),
    makeFolder: async () => Promise.reject(new Error('Error: You are not allowed to do that here.')),
    answer: (paths) => answers.push(paths),
  });
  await store.getState().open(request.folder);
  return {
    answers,
    state: store.getState,
    rows: () => store.getState().rows.map(({ name }) => name),
    pick: (name: string) => {
      const row = store.getState().rows.findIndex((item) => item.name === name);
      store.getState().select(pickOne(row));
      return row;
    },
    go: async (text: string) => {
      store.getState().type(text);
      await store.getState().goToTyped();
    },
  };
}

test('folders come first, numbers are sorted by value, and hidden items are left out', async () => {
  const { rows, state } = await openDialog(FOLDERS);
  expect(rows()).toEqual(['Barn', 'villa', 'notes.txt', 'Plan 2.pdf', 'Plan 10.pdf']);
  expect(state().pickable).toBe(2);
});

test('the open folder can be chosen without a selection, but a selected folder takes precedence', async () => {
  const { answers, state, pick } = await openDialog(FOLDERS);
  await state().confirm();
  await state().enter(pick('villa'));
  await state().up();
  await state().confirm();
  expect(answers).toEqual([['/work'], ['/work/villa']]);
});

test('the main button uses a typed path even without Enter', async () => {
  const { answers, state, go } = await openDialog(FOLDERS);
  state().type('"/work/villa/"');
  await state().confirm();
  state().type('..//nope');
  await state().confirm();
  expect(answers).toEqual([['/work/villa']]);
  expect(state().problem).toBe('That folder does not exist.');
  await go('/work/nope');
  expect(state().problem).toBe('There is no “nope” in /work.');
});

test('text typed while a folder loads stays in the field', async () => {
  const { state } = await openDialog(FOLDERS);
  const opened = state().open('/work/villa');
  state().type('/work/Ba');
  await opened;
  expect(state()).toMatchObject({ folder: { path: '/work/villa' }, typed: '/work/Ba' });
});

test('names are completed while typing, hidden ones only after a dot', async () => {
  const { state } = await openDialog(FOLDERS);
  const complete = async (text: string) => (await state().complete(text)).map((found) => found.text);
  expect(await complete('/work/')).toEqual(['/work/Barn/', '/work/villa/']);
  expect(await complete('V')).toEqual(['villa/']);
  expect(await complete('/work/.')).toEqual(['/work/.secret/']);
  expect(await complete('/nowhere/')).toEqual([]);
});

test('a dialog for files returns files and opens folders', async () => {
  const { answers, state, pick, go } = await openDialog(FILES);
  const first = pick('Plan 2.pdf');
  state().select(pickRange(state().selection, first + 1));
  await state().confirm();
  await go('/work/villa/model.ifc');
  await state().confirm();
  await go('/work');
  pick('villa');
  await state().confirm();
  expect(answers).toEqual([['/work/Plan 2.pdf', '/work/Plan 10.pdf'], ['/work/villa/model.ifc']]);
  expect(state().folder?.path).toBe('/work/villa');
});

test('saving asks before replacing a file', async () => {
  const { answers, state } = await openDialog({ ...FILES, kind: 'save', name: 'notes.TXT' });
  // The second press comes before the question is shown.
  await Promise.all([state().confirm(), state().confirm()]);
  expect(state().replaces).toBe('notes.txt');
  expect(answers).toEqual([]);
  state().setName('new.txt');
  await state().confirm();
  expect(answers).toEqual([['/work/new.txt']]);
});

test('saving asks before replacing a file that was saved after the folder was listed', async () => {
  const { state, answers } = await openDialog({ ...FILES, kind: 'save', name: 'survey.pdf' });
  const before = DISK['/work'] ?? [];
  DISK['/work'] = [...before, 'survey.pdf'];
  await state().confirm();
  DISK['/work'] = before;
  expect(answers).toEqual([]);
  expect(state().replaces).toBe('survey.pdf');
});

test('a slow folder does not replace one that was opened later', async () => {
  let answerSlowly = () => {};
  const slow = new Promise<void>((resolve) => {
    answerSlowly = resolve;
  });
  const store = createFileDialog(FOLDERS, {
    listFolder: async (path) => {
      if (path === '/') await slow;
      return viewOf(path);
    },
    makeFolder: async () => viewOf('/'),
    answer: () => {},
  });
  const late = store.getState().open('/');
  await store.getState().open('/work/villa');
  answerSlowly();
  await late;
  expect(store.getState().folder?.path).toBe('/work/villa');
});

test('an error when creating a folder is shown and stays visible', async () => {
  const { state } = await openDialog(FOLDERS);
  expect(await state().makeFolder('Annex')).toBe(false);
  expect(state()).toMatchObject({ problem: 'You are not allowed to do that here.', reading: false });
});
