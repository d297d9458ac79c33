import type { DolvaApi } from '../shared/dolvaApi';
import type { DolvaShellApi } from '../shared/pageWire';

declare global {
  /** The core, as the bridge script offers it before any module of the page runs. */
  var dolva: DolvaApi;
  /** The desktop shell's own surfaces: its file dialogs and the window's frame. */
  var dolvaShell: DolvaShellApi;
}
