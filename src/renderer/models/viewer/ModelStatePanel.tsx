import { Box, FolderOpen, RotateCcw } from 'lucide-react';
import { useEffect, useState } from 'react';
import { OpenInAppButton, toOpenApp } from '../../app/files/OpenInAppButton';
import { isHttpUrl } from '../../app/tabs/tabKinds';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import { GlassButton } from '../../kit/GlassButton';
import { EmptyState, ErrorState } from '../../kit/states';
import { formatBytes } from '../../kit/text';
import { PrepareBlockedPanel } from './PrepareBlockedPanel';
import type { LoadProgress, ViewerLoadState } from './ViewerLoadState';

export interface ModelStatePanelProps {
  readonly src: string;
  readonly state: ViewerLoadState;
  readonly onRetry: () => void;
  readonly onLoadAnyway: () => void;
}

/** In place of a model that loads, waits for an answer or can't be shown. */
export function ModelStatePanel({ src, state, onRetry, onLoadAnyway }: ModelStatePanelProps) {
  switch (state.phase) {
    case 'preparing':
      return <Preparing src={src} />;
    case 'reading':
      return <ViewerStatePanel loading message="Reading file…" />;
    case 'parsing':
      return <ViewerStatePanel loading message={withProgress('Loading model…', state.progress)} />;
    case 'merging': {
      const message = state.stage === 'outlining' ? 'Drawing contours…' : 'Preparing the 3D view…';
      return <ViewerStatePanel loading message={withProgress(message, state.progress)} />;
    }
    case 'blocked':
      return <PrepareBlockedPanel result={state.prepared} src={src} onRetry={onRetry} />;
    case 'confirm':
      return (
        <EmptyState
          icon={Box}
          title={`This model is ${formatBytes(state.bytes)}. Loading it may take a while and use a lot of memory.`}
          action={
            <GlassButton size="xs" variant="primary" onClick={onLoadAnyway}>
              Load anyway
            </GlassButton>
          }
        />
      );
    case 'error':
      return (
        <ErrorState
          title={state.error}
          action={
            <div className="flex gap-2">
              {!isHttpUrl(src) && <OpenInAppButton src={src} app={toOpenApp(state.prepared?.app)} />}
              <GlassButton size="xs" onClick={onRetry}>
                <RotateCcw aria-hidden="true" /> Retry
              </GlassButton>
              {!isHttpUrl(src) && (
                <GlassButton size="xs" onClick={() => void dolva.app.showInFolder(src)}>
                  <FolderOpen aria-hidden="true" /> Show in folder
                </GlassButton>
              )}
            </div>
          }
        />
      );
    case 'ready':
      return state.model.model.meshCount > 0 ? null : <NoGeometry app={state.model.prepared.app} />;
  }
}

/** The core tells what it is at. */
function Preparing({ src }: { readonly src: string }) {
  const [message, setMessage] = useState('Preparing model…');
  useEffect(
    () => dolva.models.onPrepareProgress((progress) => progress.path === src && setMessage(progress.message)),
    [src],
  );
  return <ViewerStatePanel loading message={message} />;
}

function withProgress(message: string, progress: LoadProgress | undefined): string {
  if (!progress) return message;
  return `${message} ${progress.done.toLocaleString()} / ${progress.total.toLocaleString()}`;
}

function NoGeometry({ app }: { readonly app: string }) {
  return (
    <EmptyState icon={Box} title="No 3D geometry in this file">
      {app === 'archicad'
        ? 'Archicad exported no 3D elements. Check that the project has elements on layers that are visible in 3D, then retry.'
        : 'The file loaded but holds nothing the viewer can draw.'}
    </EmptyState>
  );
}
