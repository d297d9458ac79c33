import type { DolvaOverlayApi } from '../../shared/dolvaApi';
import { OverlayView } from './OverlayView';

declare global {
  /** The API of the core, as the overlay's own preload script provides it. */
  var dolvaOverlay: DolvaOverlayApi;
}

const root = document.getElementById('overlay-root');
if (root) {
  const view = new OverlayView(root);
  dolvaOverlay.onEvent((event) => view.draw(event));
}
