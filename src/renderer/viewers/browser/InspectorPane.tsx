import { X } from 'lucide-react';
import { useEffect } from 'react';
import { ToolbarSpacer, ToolbarTool, ViewerToolbar } from '../../kit/controls/toolbar';
import { useWebView } from './useWebView';
import { WebView } from './webView/WebView';

export interface InspectorPaneProps {
  /** Id of the inspected view. */
  readonly inspected: number;
  readonly isShown: boolean;
  onClose(): void;
}

/** Shows the browser's own inspector below the page that it inspects. */
export function InspectorPane({ inspected, isShown, onClose }: InspectorPaneProps) {
  const client = useWebView({ inspected: String(inspected) });
  useEffect(() => client.onClosed.on(onClose), [client, onClose]);
  return (
    <div className="flex h-1/2 flex-col border-t">
      <ViewerToolbar>
        <span className="px-1.5 font-medium">Inspector</span>
        <ToolbarSpacer />
        <ToolbarTool label="Close inspector" onClick={onClose}>
          <X aria-hidden="true" />
        </ToolbarTool>
      </ViewerToolbar>
      <WebView client={client} isShown={isShown} label="Inspector" />
    </div>
  );
}
