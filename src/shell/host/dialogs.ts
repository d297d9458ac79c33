import { basename, dirname } from 'node:path';
import type { PageConnection } from '../door/PageConnection';
import { kindAt } from '../kindAt';
import type { OpenDialog, SaveDialog, ShellDialogs, ShellWindow } from '../shell';
import type { MemoryKeeper } from './memory';

/**
 * Creates the file dialogs. The page of the requesting window draws them, because pages can't open the
 * browser's native dialogs for the app.
 */
export function makeDialogs(
  pageOf: (window: ShellWindow | null) => PageConnection | null,
  home: string,
  memory: MemoryKeeper,
): ShellDialogs {
  return {
    async open(window, dialog) {
      const page = pageOf(window);
      if (!page) return [];
      const paths = await page.showDialog({
        kind: 'open',
        title: dialog.title ?? titleOf(dialog),
        // The button attaches or adds the selected folder, and a double click opens it.
        confirmLabel: dialog.files && dialog.folders ? 'Choose' : 'Open',
        folder: await folderAt(dialog.defaultPath ?? memory.now.chosenIn, home),
        // Without either option, the dialog selects files, like a native one.
        files: dialog.files || !dialog.folders,
        folders: dialog.folders,
        several: dialog.several,
        createFolder: dialog.createFolder,
        filters: dialog.filters ?? [],
      });
      // Remembers the folder, because other projects are probably nearby.
      if (paths[0]) memory.remember({ chosenIn: dirname(paths[0]) });
      return paths;
    },
    async save(window, dialog: SaveDialog) {
      const page = pageOf(window);
      if (!page) return null;
      const [path = null] = await page.showDialog({
        kind: 'save',
        title: dialog.title,
        confirmLabel: dialog.confirmLabel,
        folder: await folderAt(dirname(dialog.defaultPath), home),
        name: basename(dialog.defaultPath),
        files: true,
        folders: false,
        several: false,
        createFolder: true,
        filters: dialog.filters ?? [],
        ...(dialog.message !== undefined && { message: dialog.message }),
        ...(dialog.nameLabel !== undefined && { nameLabel: dialog.nameLabel }),
      });
      return path;
    },
  };
}

function titleOf({ files, folders }: OpenDialog): string {
  if (files && folders) return 'Open files or folders';
  return folders ? 'Open a folder' : 'Open a file';
}

/**
 * Returns the given folder, or the folder of the given file. Falls back to the home folder if neither exists.
 */
async function folderAt(path: string | undefined, home: string): Promise<string> {
  if (!path) return home;
  const kind = await kindAt(path);
  if (kind === 'folder') return path;
  const parent = dirname(path);
  return kind !== null || (await kindAt(parent)) !== null ? parent : home;
}
