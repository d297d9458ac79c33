import { type KeyboardEvent, useCallback, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import type { FindWay } from '../../../shared/guestWire';
import { shortcutKey } from '../../../shared/shortcutKey';
import { samePath } from '../../app/files/paths';
import {
  activeTabOf,
  type DocumentTab,
  EditorTabsStore,
  useFileVersion,
} from '../../app/tabs/EditorTabsStore';
import { isHttpUrl, isWindowAddress } from '../../app/tabs/tabKinds';
import { checkBeforeClosing } from '../../app/tabs/unsavedInput';
import { cn } from '../../kit/cn';
import { ViewerFrame } from '../../kit/controls/toolbar';
import { useTabFocus } from '../kit/useTabFocus';
import { TextFileViewer } from '../text/TextFileViewer';
import { browserSource, displayAddress, nameOfPage } from './addresses';
import { BrowserToolbar } from './BrowserToolbar';
import { FindBar } from './FindBar';
import { InspectorPane } from './InspectorPane';
import { LoadFailure } from './LoadFailure';
import { useWebView } from './useWebView';
import { WebView } from './webView/WebView';
import type { WebViewClient } from './webView/WebViewClient';

export interface BrowserPaneProps {
  readonly tab: DocumentTab;
  readonly src: string;
}

/** A small browser with a single web page, which stays open as long as the tab. */
export function BrowserPane({ tab, src }: BrowserPaneProps) {
  const client = useWebView({ address: browserSource(src) });
  const { title, failure, address, loading } = useStore(client.state, (state) => state.page);
  const found = useStore(client.state, (state) => state.found);
  const inspected = useStore(client.state, (state) => state.inspected);
  const isShown = useStore(EditorTabsStore, (state) => activeTabOf(state)?.id === tab.id);
  const isFilled = useStore(client.state, (state) => state.isFilled);
  useNewVersions(client, tab, src);
  useReopening(client, tab, src);
  useEffect(() => {
    if (!isFilled) return;
    return checkBeforeClosing(tab.id, () => client.hasUnsavedInput());
  }, [client, tab.id, isFilled]);
  useEffect(() => {
    const { closeTab, setActive } = EditorTabsStore.getState();
    const stops = [client.onClosed.on(() => closeTab(tab.id)), client.onFront.on(() => setActive(tab.id))];
    return () => {
      for (const stop of stops) stop();
    };
  }, [client, tab.id]);
  const [isFinding, setFinding] = useState(false);
  const [showsSource, setShowsSource] = useState(false);
  const addressRef = useRef<HTMLInputElement>(null);
  const findRef = useRef<HTMLInputElement>(null);

  const isWebPage = isHttpUrl(src) || isWindowAddress(src);
  useEffect(() => {
    // A page that is still loading may get a title.
    const name = title.trim() || (isHttpUrl(address) && !loading ? nameOfPage(address) : '');
    if (isWebPage && name !== '') EditorTabsStore.getState().retitle(tab.id, name);
  }, [isWebPage, title, address, loading, tab.id]);

  const act = useCallback((action: string) => {
    if (action === 'focus-address') addressRef.current?.focus();
    if (action !== 'find') return;
    setFinding(true);
    findRef.current?.select();
  }, []);
  useEffect(
    () =>
      dolva.browser.onShortcut(({ viewContentsId, action }) => {
        if (viewContentsId === client.state.getState().contentsId) act(action);
      }),
    [client, act],
  );
  const pressed = (event: KeyboardEvent) => {
    const isCommand = dolva.platform === 'darwin' ? event.metaKey : event.ctrlKey;
    const action = { l: 'focus-address', f: 'find' }[shortcutKey(event).toLowerCase()];
    if (!isCommand || !action) return;
    event.preventDefault();
    event.stopPropagation();
    act(action);
  };

  const isCovered = showsSource || failure !== null;
  const pageRef = useRef<HTMLDivElement>(null);
  const keysRef = useRef<HTMLTextAreaElement>(null);
  useTabFocus(keysRef, !isCovered);
  /**
   * Whether the page should get the focus as soon as it is no longer covered. A covered page can't have it.
   */
  const isKeyboardDue = useRef(false);
  const leaveToPage = () => {
    isKeyboardDue.current = isCovered;
    client.onKeyboard.emit();
  };
  useLayoutEffect(() => {
    if (isCovered && pageRef.current?.contains(document.activeElement)) {
      // The tab passes the focus on to the source once that has been read.
      const next = showsSource ? pageRef.current.closest<HTMLElement>('[role=tabpanel]') : addressRef.current;
      next?.focus();
    }
    if (!isCovered && isKeyboardDue.current) client.onKeyboard.emit();
    isKeyboardDue.current = false;
  }, [client, isCovered, showsSource]);

  const load = (address: string) => {
    setShowsSource(false);
    client.load(address);
  };
  const find = useCallback((text: string, way: FindWay) => client.post('find', text, way), [client]);

  return (
    <ViewerFrame
      onKeyDown={pressed}
      // A user who continues to type keeps the focus.
      onInput={() => {
        isKeyboardDue.current = false;
      }}
    >
      <BrowserToolbar
        client={client}
        src={src}
        addressRef={addressRef}
        isFinding={isFinding}
        showsSource={showsSource}
        onLoad={load}
        onLeaveAddress={leaveToPage}
        onFind={() => setFinding(!isFinding)}
        onToggleSource={() => setShowsSource(!showsSource)}
      />
      {isFinding && (
        <FindBar
          found={found}
          inputRef={findRef}
          onFind={find}
          onClose={() => {
            setFinding(false);
            leaveToPage();
          }}
        />
      )}
      <div ref={pageRef} className="relative flex min-h-0 flex-1 flex-col">
        <WebView
          client={client}
          isShown={isShown && !showsSource}
          label={title || 'Web page'}
          description="Screen readers can’t read web pages here. Choose “Open in system browser” in the toolbar."
          keysRef={keysRef}
          className={cn(isCovered && 'invisible')}
        />
        {showsSource && (
          <div className="absolute inset-0 bg-surface">
            <TextFileViewer tab={tab} />
          </div>
        )}
        {failure && !showsSource && <LoadFailure failure={failure} onRetry={() => client.retry(failure)} />}
        {inspected !== null && (
          <InspectorPane
            inspected={inspected}
            isShown={isShown}
            onClose={() => client.state.setState({ inspected: null })}
          />
        )}
      </div>
    </ViewerFrame>
  );
}

/** Shows the new version of a local page when its file has changed. */
function useNewVersions(client: WebViewClient, tab: DocumentTab, src: string): void {
  const version = useFileVersion(tab);
  const shown = useRef(version);
  useEffect(() => {
    if (shown.current === version) return;
    shown.current = version;
    const { address, failure } = client.state.getState().page;
    const file = browserSource(src);
    if (failure) client.load(file);
    // The user may have followed a link to another page.
    else if (samePath(displayAddress(address), displayAddress(file))) client.post('file-changed');
  }, [client, version, src]);
}

/** Loads the page of a link again if the user clicks the link after the tab has moved on to another page. */
function useReopening(client: WebViewClient, { data }: DocumentTab, src: string): void {
  const handled = useRef(data);
  useEffect(() => {
    if (handled.current === data) return;
    handled.current = data;
    const { address, canGoBack } = client.state.getState().page;
    const wanted = browserSource(src);
    // A page that has only redirected to another address stays as it is.
    if (canGoBack && displayAddress(address) !== displayAddress(wanted)) client.load(wanted);
  }, [client, data, src]);
}
