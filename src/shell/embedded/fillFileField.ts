import type { Protocol } from 'devtools-protocol';
import type { FileFilter } from '../../shared/records/files';
import type { OpenDialog } from '../shell';
import type { PageSessions } from './PageSessions';

/** Opens the app's file dialog for a file input of a web page, and passes the chosen files to the page. */
export async function fillFileField(
  sessions: PageSessions,
  sessionId: string,
  { backendNodeId, mode }: Protocol.Page.FileChooserOpenedEvent,
  open: (dialog: OpenDialog) => Promise<readonly string[]>,
): Promise<void> {
  const { node } = await sessions.sendTo(sessionId, 'DOM.describeNode', { backendNodeId });
  const { attributes = [] } = node;
  // The array contains names and values alternately.
  const attributeOf = (name: string) => {
    const at = attributes.findIndex((text, index) => index % 2 === 0 && text === name);
    return at < 0 ? undefined : attributes[at + 1];
  };
  const folders = attributeOf('webkitdirectory') !== undefined;
  const filter = filterOf(attributeOf('accept') ?? '');
  const files = await open({
    files: !folders,
    folders,
    several: mode === 'selectMultiple',
    createFolder: false,
    ...(filter && { filters: [filter] }),
  });
  if (files.length === 0) return;
  await sessions.sendTo(sessionId, 'DOM.setFileInputFiles', { files: [...files], backendNodeId });
}

/**
 * Returns the file filter for an `accept` attribute, or null if it contains types that can't be expressed as
 * extensions.
 */
export function filterOf(accept: string): FileFilter | null {
  const types = accept.split(',').map((type) => type.trim());
  if (!types.every((type) => /^\.\w+$/.test(type))) return null;
  return { name: types.join(', '), extensions: types.map((type) => type.slice(1)) };
}
