import type { WebViewClient } from './WebViewClient';

/** Props of an element that is shown over a web page and has the focus meanwhile. */
export interface ViewPartProps {
  readonly client: WebViewClient;
  /** Called when the page should get the focus back. */
  onClose(): void;
}
