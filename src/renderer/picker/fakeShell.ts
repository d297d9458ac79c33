import { Notice } from '../../shared/lifecycle';
import type { DialogRequest, DolvaShellApi, FolderItem, FolderView } from '../../shared/pageWire';

export const HOME = '/home/ada';
const FOLDERS: Readonly<Record<string, readonly string[]>> = {
  '/': ['home/'],
  '/home': ['ada/'],
  [HOME]: ['Desktop/', 'Documents/', 'Downloads/', 'Projects/', '.config/', 'notes.txt'],
  [`${HOME}/Projects`]: [
    'Villa Lund/',
    'Haus am See/',
    'Library Oslo, competition/',
    'Site photos/',
    'Fees 2025.xlsx',
    'A-101 Ground floor plan, general arrangement, tender issue, revision C.pdf',
    'Villa Lund.ifc',
  ],
  [`${HOME}/Projects/Villa Lund`]: ['Drawings/', 'Model/', 'Brief.docx', 'Villa Lund.pln'],
  [`${HOME}/Documents`]: Array.from({ length: 20_000 }, (_, n) => `Scan ${n + 1}.pdf`),
};

function viewOf(path: string): FolderView {
  const folder = path.replace(/^~/, HOME).replace(/(.)\/$/, '$1');
  const names = FOLDERS[folder];
  if (!names) throw new Error('That folder does not exist.');
  const inside = folder === '/' ? '' : folder;
  const items = names.map((name, at): FolderItem => {
    const kind = name.endsWith('/') ? 'folder' : 'file';
    const bare = name.replace('/', '');
    const size = kind === 'file' ? 48_000 * (at + 1) : 0;
    return {
      name: bare,
      path: `${inside}/${bare}`,
      kind,
      size,
      mtimeMs: Date.UTC(2025, 2, 28 - (at % 28), 9, 30),
    };
  });
  return {
    path: folder,
    parent: folder === '/' ? null : folder.replace(/\/[^/]*$/, '') || '/',
    items,
    unlisted: 0,
  };
}

/** Requests for dialogs that the gallery sends, as the shell would. */
export const askedDialogs = new Notice<[DialogRequest]>();

/** A shell with a few invented folders, for pages without a core. */
export const fakeShell: DolvaShellApi = {
  frame: 'system',
  onDialog: askedDialogs.on,
  onDialogGone: () => () => undefined,
  answerDialog: (_id, paths) => console.log('chosen:', paths.join(', ') || 'nothing'),
  listFolder: async (path) => viewOf(path),
  makeFolder: async () => {
    throw new Error('You are not allowed to do that here.');
  },
  places: async () => [
    { name: 'Home', path: HOME, kind: 'home' },
    { name: 'Desktop', path: `${HOME}/Desktop`, kind: 'desktop' },
    { name: 'Documents', path: `${HOME}/Documents`, kind: 'documents' },
    { name: 'Downloads', path: `${HOME}/Downloads`, kind: 'downloads' },
    { name: 'Computer', path: '/', kind: 'computer' },
  ],
  embedsPages: false,
  isMenuKey: () => false,
  readClipboard: async () => ({}),
  writeClipboard: async () => {},
};
