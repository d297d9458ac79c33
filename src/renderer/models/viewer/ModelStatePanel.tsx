import { Box, FolderOpen, RotateCcw } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { PrepareProgress, PrepareResult } from '../../../shared/records/models';
import { OpenInAppButton, toOpenApp } from '../../app/files/OpenInAppButton';
import { showInFolder } from '../../app/files/showInFolder';
import { isHttpUrl } from '../../app/tabs/tabKinds';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import { GlassButton } from '../../kit/GlassButton';
import { EmptyState, ErrorState } from '../../kit/states';
import { formatBytes } from '../../kit/text';
import { PrepareBlockedPanel } from './PrepareBlockedPanel';
import type { LoadProgress, ViewerLoadState } from './ViewerLoadState';

/** What a view says of its model. */
export interface ModelTexts {
  /** Until the core tells more. */
  readonly preparing: string;
  readonly reading: string;
  readonly parsing: string;
  /** The beginning of what asks before a large file is loaded. */
  readonly subject: string;
  empty(app: string): { readonly title: string; readonly advice: string };
}

const FILE_TEXTS: ModelTexts = {
  preparing: 'Preparing model…',
  reading: 'Reading file…',
  parsing: 'Loading model…',
  subject: 'This model',
  empty: (app) => ({
    title: 'No 3D geometry in this file',
    advice:
      app === 'archicad'
        ? 'Archicad exported no 3D elements. Check that the project has elements on layers that are visible in 3D, then retry.'
        : 'The file loaded but holds nothing the viewer can draw.',
  }),
};

export interface ModelStatePanelProps {
  readonly src: string;
  readonly state: ViewerLoadState<{ readonly prepared: PrepareResult; readonly isEmpty: boolean }>;
  readonly texts?: ModelTexts;
  readonly onRetry: () => void;
  readonly onLoadAnyway: () => void;
}

/** In place of a model that loads, waits for an answer or can't be shown. */
export function ModelStatePanel(props: ModelStatePanelProps) {
  const { src, state, texts = FILE_TEXTS, onRetry, onLoadAnyway } = props;
  switch (state.phase) {
    case 'preparing':
      return <Preparing src={src} text={texts.preparing} />;
    case 'reading':
      return <ViewerStatePanel loading message={texts.reading} />;
    case 'parsing':
      return <ViewerStatePanel loading message={withProgress(texts.parsing, state.progress)} />;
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
          title={`${texts.subject} is ${formatBytes(state.bytes)}. Loading it may take a while and use a lot of memory.`}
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
              <RetryButton onRetry={onRetry} />
              {!isHttpUrl(src) && (
                <GlassButton size="xs" onClick={() => showInFolder(src)}>
                  <FolderOpen aria-hidden="true" /> Show in folder
                </GlassButton>
              )}
            </div>
          }
        />
      );
    case 'ready': {
      if (!state.model.isEmpty) return null;
      const { title, advice } = texts.empty(state.model.prepared.app);
      return (
        <EmptyState icon={Box} title={title} action={<RetryButton onRetry={onRetry} />}>
          {advice}
        </EmptyState>
      );
    }
  }
}

const RetryButton = ({ onRetry }: Pick<ModelStatePanelProps, 'onRetry'>) => (
  <GlassButton size="xs" onClick={onRetry}>
    <RotateCcw aria-hidden="true" /> Retry
  </GlassButton>
);

/** The core tells what it is at. */
function Preparing({ src, text }: { readonly src: string; readonly text: string }) {
  const [progress, setProgress] = useState<Omit<PrepareProgress, 'path'>>({ message: text });
  useEffect(() => dolva.models.onPrepareProgress((news) => news.path === src && setProgress(news)), [src]);
  return <ViewerStatePanel loading message={progress.message} hint={progress.hint} />;
}

function withProgress(message: string, progress: LoadProgress | undefined): string {
  if (!progress) return message;
  return `${message} ${progress.done.toLocaleString()} / ${progress.total.toLocaleString()}`;
}
