import type { ExplorerEntry } from '../../shared/records/files';
import '../chat/view/gallery/sampleCatalogs';
import { AuthStore } from '../app/auth/AuthStore';
import { FolderStore } from '../app/folders/FolderStore';
import { ProjectMembersStore } from '../app/projects/ProjectMembersStore';
import { ProjectsStore } from '../app/projects/ProjectsStore';
import { fakeDolva } from '../dev/fakeDolva';
import { fakeShell } from '../picker/fakeShell';
import { WorkbenchLayout } from './WorkbenchLayout';

const ROOT = '/home/ada/Projects/Villa Lund';

const TREE: Readonly<Record<string, string>> = {
  [ROOT]: 'Drawings/ Model/ Photos/ Brief.docx Fees.xlsx Notes.md Villa-Lund.pln',
  [`${ROOT}/Drawings`]: 'Details/ A-101-Ground-floor.pdf A-102-First-floor.pdf A-201-Sections.pdf',
  [`${ROOT}/Drawings/Details`]: 'D-01-Eaves.dwg D-02-Window-head.dwg',
  [`${ROOT}/Model`]: 'Villa-Lund.ifc Terrain.3dm',
};

function entriesOf(folder: string): readonly ExplorerEntry[] {
  return (TREE[folder] ?? '').split(' ').flatMap((text) => {
    const name = text.replace('/', '');
    const kind = text.endsWith('/') ? 'folder' : 'file';
    return name ? [{ name, path: `${folder}/${name}`, kind, size: 1, mtimeMs: 0, ext: '' }] : [];
  });
}

globalThis.dolvaShell ??= fakeShell;
globalThis.dolva = fakeDolva({
  explorer: { readDir: async (folder) => ({ ok: true, entries: entriesOf(folder), truncated: false }) },
}).api;

AuthStore.setState({
  user: { id: 'u1', email: 'ada@office.com', full_name: 'Ada Lund', avatar_url: null },
});
ProjectsStore.setState({
  projects: [{ id: 'p1', name: 'Villa Lund', role: 'owner', updated_at: '2025-03-28T09:30:00Z' }],
});
ProjectMembersStore.setState({
  byProject: {
    p1: ['Ada Lund', 'Ben Okafor'].map((full_name) => ({
      id: full_name,
      full_name,
      email: `${full_name}@office.com`,
      avatar_url: null,
      accepted: true,
      role: 'member',
    })),
  },
});
FolderStore.setState({
  phase: 'workbench',
  folder: { path: ROOT, name: 'Villa Lund', key: ROOT, projectId: 'p1', status: 'ready', error: null },
});

export default {
  Workbench: () => (
    <div className="fixed inset-0 flex flex-col bg-canvas">
      <WorkbenchLayout />
    </div>
  ),
};
