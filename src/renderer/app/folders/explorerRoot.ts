import type { ExplorerRootInfo, FileResult } from '../../../shared/records/files';
import { explorerAnswer } from '../explorer/state/explorerAnswer';

export function openRoot(path: string): Promise<FileResult<ExplorerRootInfo>> {
  return explorerAnswer(dolva.explorer.openRoot(path));
}

export async function closeRoot(): Promise<void> {
  try {
    await dolva.explorer.closeRoot();
  } catch {
    // The core closes the folder when the page is closed.
  }
}

/** Returns the message for a folder that could not be opened. */
export function openFailure({ code, message }: { readonly code: string; readonly message: string }): string {
  switch (code) {
    case 'not_found':
      return 'That folder no longer exists.';
    case 'not_directory':
      return 'That is not a folder.';
    default:
      return message;
  }
}
