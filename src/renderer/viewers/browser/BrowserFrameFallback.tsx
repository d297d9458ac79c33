import { ExternalLink } from 'lucide-react';
import { isHttpUrl } from '../../app/tabs/tabKinds';
import { GlassButton } from '../../kit/controls/GlassButton';
import { ToolbarSpacer, ViewerFrame, ViewerToolbar } from '../../kit/controls/toolbar';
import { TextFileViewer } from '../text/TextFileViewer';
import type { BrowserPaneProps } from './BrowserPane';
import { openOutside } from './openOutside';

/** Shows a website in a frame where web pages can't be embedded. Only works for sites that allow framing. */
export function BrowserFrameFallback({ tab, src }: BrowserPaneProps) {
  return (
    <ViewerFrame>
      <ViewerToolbar>
        <span className="truncate px-1.5" title={src}>
          {src}
        </span>
        <ToolbarSpacer />
        <GlassButton size="xs" onClick={() => openOutside(src)}>
          <ExternalLink aria-hidden="true" /> Open externally
        </GlassButton>
      </ViewerToolbar>
      <div className="min-h-0 flex-1">
        {isHttpUrl(src) ? (
          <iframe
            title={tab.title}
            src={src}
            sandbox="allow-scripts allow-same-origin allow-forms allow-popups"
            className="size-full border-0 bg-white"
          />
        ) : (
          // A local page in a frame could access this page, and through it the whole machine.
          <TextFileViewer tab={tab} />
        )}
      </div>
    </ViewerFrame>
  );
}
