import { ArrowLeft, ArrowRight, Code, ExternalLink, Eye, RotateCw, Search, X } from 'lucide-react';
import type { RefObject } from 'react';
import { useStore } from 'zustand';
import { isHttpUrl, isWindowAddress } from '../../app/tabs/tabKinds';
import { ToolbarTool, ViewerToolbar } from '../../kit/controls/toolbar';
import { AddressField } from './AddressField';
import { openOutside } from './openOutside';
import type { WebViewClient } from './webView/WebViewClient';

export interface BrowserToolbarProps {
  readonly client: WebViewClient;
  /** Source of the tab. */
  readonly src: string;
  readonly addressRef: RefObject<HTMLInputElement | null>;
  readonly isFinding: boolean;
  readonly showsSource: boolean;
  onLoad(address: string): void;
  onLeaveAddress(): void;
  onFind(): void;
  onToggleSource(): void;
}

export function BrowserToolbar(props: BrowserToolbarProps) {
  const { client, src, addressRef, isFinding, showsSource, onLoad, onLeaveAddress, onFind, onToggleSource } =
    props;
  const { address, loading, canGoBack, canGoForward } = useStore(client.state, (state) => state.page);
  return (
    <ViewerToolbar className="relative">
      <ToolbarTool label="Back" disabled={!canGoBack} onClick={() => client.post('go', 'back')}>
        <ArrowLeft aria-hidden="true" />
      </ToolbarTool>
      <ToolbarTool label="Forward" disabled={!canGoForward} onClick={() => client.post('go', 'forward')}>
        <ArrowRight aria-hidden="true" />
      </ToolbarTool>
      <ToolbarTool
        label={loading ? 'Stop' : 'Reload'}
        onClick={() => client.post('go', loading ? 'stop' : 'reload')}
      >
        {loading ? <X aria-hidden="true" /> : <RotateCw aria-hidden="true" />}
      </ToolbarTool>
      <AddressField address={address} inputRef={addressRef} onLoad={onLoad} onLeave={onLeaveAddress} />
      <ToolbarTool label="Find in page" active={isFinding} onClick={onFind}>
        <Search aria-hidden="true" />
      </ToolbarTool>
      {!isHttpUrl(src) && !isWindowAddress(src) && (
        <ToolbarTool
          label={showsSource ? 'Rendered page' : 'Page source'}
          active={showsSource}
          onClick={onToggleSource}
        >
          {showsSource ? <Eye aria-hidden="true" /> : <Code aria-hidden="true" />}
        </ToolbarTool>
      )}
      <ToolbarTool
        label={isHttpUrl(address) ? 'Open in system browser' : 'Open in default app'}
        onClick={() => openOutside(address, src)}
      >
        <ExternalLink aria-hidden="true" />
      </ToolbarTool>
      {loading && !showsSource && <Progress />}
    </ViewerToolbar>
  );
}

function Progress() {
  return (
    <div
      role="progressbar"
      aria-label="Loading"
      className="absolute inset-x-0 -bottom-px h-0.5 animate-pulse bg-accent"
    />
  );
}
