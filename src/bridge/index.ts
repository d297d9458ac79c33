import type { DolvaShellApi, FolderView, Place, SurfaceCall } from '../shared/pageWire';
import { Connection } from './Connection';
import { readClipboard, writeClipboard } from './clipboard';
import { makeDolvaApi } from './dolvaApi';
import { trackFilePaths } from './filePaths';
import { followWindow } from './followWindow';
import { isMenuKey } from './windowKeys';

// Runs as a plain script before any module of the page. The core has written these attributes into the
// document.
const { platform = '', frame, proof = '', asksBeforeClose, embedsPages } = document.documentElement.dataset;

const connection = new Connection(proof);
connection.connect();
connection.onEnd.on((reason) => {
  const { body } = document;
  body.textContent = `${reason} You can close this page.`;
  Object.assign(body.style, { display: 'grid', placeContent: 'center', height: '100vh' });
});

const ask = <Answer>(call: SurfaceCall) =>
  connection.request((id) => ['surface-request', id, call]) as Promise<Answer>;

const shell: DolvaShellApi = Object.freeze({
  frame: frame === 'page' ? 'page' : 'system',
  onDialog: (listener) =>
    connection.onShellMessage.on((message) => {
      if (message[0] === 'dialog') listener(message[1]);
    }),
  onDialogGone: (listener) =>
    connection.onShellMessage.on((message) => {
      if (message[0] === 'dialog-gone') listener(message[1]);
    }),
  answerDialog: (dialogId, paths) => connection.post(['dialog-answer', dialogId, paths]),
  listFolder: (path, files) => ask<FolderView>({ call: 'list-folder', path, files }),
  makeFolder: (parent, name) => ask<FolderView>({ call: 'make-folder', parent, name }),
  places: () => ask<readonly Place[]>({ call: 'places' }),
  embedsPages: embedsPages !== undefined,
  // Cast, because pages only pass keyboard events.
  isMenuKey: (event) => isMenuKey(event as KeyboardEvent),
  readClipboard,
  writeClipboard,
} satisfies DolvaShellApi);

const fixed = (value: unknown): PropertyDescriptor => ({ value, enumerable: true });
Object.defineProperties(globalThis, {
  dolva: fixed(makeDolvaApi(connection, platform, trackFilePaths(connection))),
  dolvaShell: fixed(shell),
});

followWindow(connection, asksBeforeClose !== undefined);
