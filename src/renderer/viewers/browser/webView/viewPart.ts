import type { WebViewClient } from './WebViewClient';

/** What stands over a web page and takes its place for a while. */
export interface ViewPartProps {
  readonly client: WebViewClient;
  /** The page gets the keyboard back. */
  onClose(): void;
}
