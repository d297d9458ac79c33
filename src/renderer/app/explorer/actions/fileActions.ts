import { toast } from 'sonner';
import type { StoreApi } from 'zustand/vanilla';
import type {
  ExplorerCreateRequest,
  ExplorerImportAnswer,
  ExplorerImportRequest,
  FileResult,
  ItemFailure,
} from '../../../../shared/records/files';
import { withLoadingToast } from '../../../kit/notices/loadingToast';
import { offerUndo } from '../../../kit/notices/offerUndo';
import { baseName, parentPath, samePath } from '../../files/paths';
import { trashPlaceName } from '../../files/platformTexts';
import { EditorTabsStore } from '../../tabs/EditorTabsStore';
import { noteWhile } from '../../tabs/unfinishedWork';
import { explorerAnswer } from '../state/explorerAnswer';
import type { FolderReader } from '../state/FolderReader';
import { dropEntries, type ExplorerState, moveEntry, withOpen } from '../state/treeState';

type MovedItem = ExplorerImportAnswer['imported'][number];
type NewPath = FileResult<{ readonly path: string }>;

/** Operations that change files. Each shows its failures to the user and also returns them to the caller. */
export interface FileActions {
  createEntry(request: ExplorerCreateRequest): Promise<NewPath>;
  renameEntry(path: string, newName: string): Promise<NewPath>;
  trashEntries(paths: readonly string[]): Promise<{ readonly trashed: readonly string[] }>;
  importEntries(request: ExplorerImportRequest): Promise<void>;
}

async function showingFailure<Answer>(request: Promise<FileResult<Answer>>): Promise<FileResult<Answer>> {
  const answer = await explorerAnswer(request);
  if (!answer.ok) toast.error(answer.message);
  return answer;
}

function showFailedItems(failed: readonly ItemFailure[], failure: (name: string) => string): void {
  for (const { path, message } of failed) toast.error(`${failure(baseName(path))}: ${message}`);
}

/** Updates the open documents of all windows after a file or folder was moved. */
function moveTabs(from: string, to: string): void {
  EditorTabsStore.getState().renamePrefix(from, to);
  dolva.window.tellOthers({ kind: 'moved', from, to });
}

export function fileActions(
  { getState, setState }: Pick<StoreApi<ExplorerState>, 'getState' | 'setState'>,
  reader: FolderReader,
): FileActions {
  /** Shows a change in the tree, unless another folder was opened in the meantime. */
  async function show(
    rootPath: string | null,
    changed: readonly string[],
    added: readonly string[],
    change: (state: ExplorerState) => Partial<ExplorerState>,
  ): Promise<void> {
    if (getState().rootPath !== rootPath) return;
    setState(change);
    reader.flash(added);
    await reader.readChanged(changed);
  }

  /** Returns what was moved. */
  async function importEntries(request: ExplorerImportRequest): Promise<readonly MovedItem[]> {
    const { rootPath } = getState();
    const { mode, sources, targetDir } = request;
    const subject = sources.length === 1 ? baseName(sources[0] ?? '') : `${sources.length} items`;
    const importing = showingFailure(dolva.explorer.importEntries(request));
    const verb = `${sources.length === 1 ? 'is' : 'are'} still being ${mode === 'move' ? 'moved' : 'copied'}`;
    const answer = await withLoadingToast(
      `${mode === 'move' ? 'Moving' : 'Copying'} ${subject}…`,
      noteWhile(importing, { src: null, label: `${subject} ${verb}`, fate: 'stopped' }),
    );
    if (!answer.ok) return [];
    const { imported, failed } = answer;
    showFailedItems(failed, (name) => `Could not ${mode === 'move' ? 'move' : 'add'} ${name}`);
    const [first] = imported;
    if (first === undefined) return [];
    const moved = mode === 'move' ? imported : [];
    for (const { from, to } of moved) moveTabs(from, to);
    const added = imported.map(({ to }) => to);
    const changed = [targetDir, ...moved.map(({ from }) => parentPath(from))];
    await show(rootPath, changed, added, (state) => {
      const shown = moved.reduce((before, { from, to }) => moveEntry(before, from, to), state);
      return { ...shown, selected: first.to, expanded: withOpen(shown, targetDir) };
    });
    return moved;
  }

  /** Says what was moved, because a drag is easily made by mistake. */
  function offerToMoveBack(moved: readonly MovedItem[], targetDir: string): void {
    const [first] = moved;
    const subject = moved.length === 1 && first ? baseName(first.from) : `${moved.length} items`;
    offerUndo(`Moved ${subject} to ${baseName(targetDir)}`, () => {
      for (const folder of new Set(moved.map(({ from }) => parentPath(from)))) {
        const sources = moved.flatMap(({ from, to }) => (parentPath(from) === folder ? [to] : []));
        void importEntries({ sources, targetDir: folder, mode: 'move' });
      }
    });
  }

  return {
    createEntry: async (request) => {
      const { rootPath, creating } = getState();
      const answer = await showingFailure(dolva.explorer.create(request));
      if (!answer.ok) return answer;
      const { path } = answer;
      await show(rootPath, [request.parent], [path], (state) => ({
        selected: path,
        expanded: withOpen(state, request.parent),
      }));
      if (getState().creating === creating) setState({ creating: null });
      return answer;
    },

    renameEntry: async (path, newName) => {
      const { rootPath } = getState();
      const answer = await showingFailure(dolva.explorer.rename({ path, newName }));
      if (!answer.ok) return answer;
      moveTabs(path, answer.path);
      await show(rootPath, [parentPath(answer.path)], [answer.path], (state) =>
        moveEntry(state, path, answer.path),
      );
      if (getState().renaming === path) setState({ renaming: null });
      return answer;
    },

    trashEntries: async (paths) => {
      const { rootPath } = getState();
      const entries = paths.filter((path) => rootPath !== null && !samePath(path, rootPath));
      if (entries.length === 0) return { trashed: [] };
      const answer = await showingFailure(dolva.explorer.trash({ paths: entries }));
      if (!answer.ok) return { trashed: [] };
      const { trashed, failed } = answer;
      const place = trashPlaceName();
      for (const path of trashed) EditorTabsStore.getState().closeByPrefix(path);
      showFailedItems(failed, (name) => `Could not move ${name} to the ${place}`);
      const [first] = trashed;
      if (first !== undefined) {
        const description = trashed.length === 1 ? baseName(first) : `${trashed.length} items`;
        toast.message(`Moved to ${place}`, { description });
        await show(rootPath, trashed.map(parentPath), [], (state) => dropEntries(state, trashed));
      }
      return { trashed };
    },

    importEntries: async (request) => {
      const moved = await importEntries(request);
      if (moved.length > 0) offerToMoveBack(moved, request.targetDir);
    },
  };
}
