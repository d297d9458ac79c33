import type { PageDialog } from '../../../shared/webViewWire';
import { BrowserToolbar } from './BrowserToolbar';
import { FindBar } from './FindBar';
import { LoadFailure } from './LoadFailure';
import { PageDialogCard } from './webView/PageDialogCard';
import { WebViewClient } from './webView/WebViewClient';

const nothing = () => undefined;
const SITE = 'https://harbour.example/plans?level=2';

/** Creates a view without a browser behind it. */
function viewOf(address: string, loading = false): WebViewClient {
  const client = new WebViewClient({ address });
  const { page } = client.state.getState();
  client.state.setState({ page: { ...page, canGoBack: true, loading } });
  return client;
}

const FRAME = 'relative h-60 w-160 overflow-hidden border';
const TOOLBAR = {
  addressRef: { current: null },
  isFinding: false,
  showsSource: false,
  onLoad: nothing,
  onLeaveAddress: nothing,
  onFind: nothing,
  onToggleSource: nothing,
};

const dialogOf = (dialog: Pick<PageDialog, 'type' | 'message'>) => {
  const client = viewOf(SITE);
  client.state.setState({ dialog: { ...dialog, defaultText: 'Ada', address: SITE } });
  return (
    <div className={FRAME}>
      <PageDialogCard client={client} onClose={nothing} />
    </div>
  );
};

export default {
  Toolbar: () => (
    <div className="w-160 border">
      <BrowserToolbar {...TOOLBAR} client={viewOf(SITE, true)} src={SITE} />
      <FindBar
        found={{ active: 2, count: 17 }}
        inputRef={{ current: null }}
        onFind={nothing}
        onClose={nothing}
      />
      <BrowserToolbar
        {...TOOLBAR}
        showsSource
        client={viewOf('file:///work/Harbour%20House/report.html')}
        src="/work/Harbour House/report.html"
      />
    </div>
  ),
  Failure: () => (
    <div className={FRAME}>
      <LoadFailure failure={{ address: SITE, reason: 'ERR_NAME_NOT_RESOLVED' }} onRetry={nothing} />
    </div>
  ),
  Question: () => dialogOf({ type: 'prompt', message: 'What is your name?' }),
  Leaving: () => dialogOf({ type: 'beforeunload', message: '' }),
  Resending: () => dialogOf({ type: 'resend', message: '' }),
};
