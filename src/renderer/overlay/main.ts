import type { DolvaOverlayApi } from '../../shared/dolvaApi';
import { OverlayView } from './OverlayView';

declare global {
  /** The core, as the overlay's own bridge script offers it. */
  var dolvaOverlay: DolvaOverlayApi;
}

const root = document.getElementById('overlay-root');
if (root) {
  const view = new OverlayView(root);
  dolvaOverlay.onEvent((event) => view.draw(event));
}
