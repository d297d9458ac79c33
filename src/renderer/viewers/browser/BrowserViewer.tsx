import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import { BrowserFrameFallback } from './BrowserFrameFallback';
import { BrowserPane } from './BrowserPane';

/** Shows a page from the web or from a local file. */
export function BrowserViewer({ tab }: { readonly tab: DocumentTab }) {
  const { src } = tab;
  if (!src) return <ViewerStatePanel error="No address to open" />;
  return dolvaShell.embedsPages ? (
    <BrowserPane tab={tab} src={src} />
  ) : (
    <BrowserFrameFallback tab={tab} src={src} />
  );
}
