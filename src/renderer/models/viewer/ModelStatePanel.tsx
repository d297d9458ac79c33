import { Box, FolderOpen } from 'lucide-react';
import { useEffect, useState } from 'react';
import type { PrepareProgress, PrepareResult } from '../../../shared/records/models';
import { OpenInAppButton, toOpenApp } from '../../app/files/OpenInAppButton';
import { showInFolder } from '../../app/files/showInFolder';
import { isHttpUrl } from '../../app/tabs/tabKinds';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import { GlassButton } from '../../kit/controls/GlassButton';
import { RetryButton } from '../../kit/controls/RetryButton';
import { BusyRing } from '../../kit/loading/BusyRing';
import { EmptyState, ErrorState } from '../../kit/loading/states';
import { formatBytes } from '../../kit/text/text';
import { PrepareBlockedPanel } from './PrepareBlockedPanel';
import type { BuildingState, ViewerLoadState } from './ViewerLoadState';

/** Texts that a view shows about its model. */
export interface ModelTexts {
  /** Shown until the core reports its progress. */
  readonly preparing: string;
  readonly reading: string;
  readonly parsing: string;
  /** Subject of the question whether to load a large file. */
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
  /** Whether the view shows an earlier version of the model, which the panel must not hide. */
  readonly hasEarlier?: boolean;
  readonly onRetry: () => void;
  readonly onLoadAnyway: () => void;
}

/** Shows the progress, a question or an error as long as there is no model to show. */
export function ModelStatePanel(props: ModelStatePanelProps) {
  const { src, state, texts = FILE_TEXTS, hasEarlier = false, onRetry, onLoadAnyway } = props;
  switch (state.phase) {
    case 'preparing':
      return <Preparing src={src} text={texts.preparing} isInCorner={hasEarlier} />;
    case 'reading':
      return <Progress message={texts.reading} isInCorner={hasEarlier} />;
    case 'parsing':
      return <Building state={state} text={texts.parsing} isInCorner={hasEarlier} />;
    case 'merging':
      return (
        <Building
          state={state}
          text={state.stage === 'outlining' ? 'Drawing contours…' : 'Preparing the 3D view…'}
          isInCorner={hasEarlier}
        />
      );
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

interface ProgressProps {
  readonly message: string;
  readonly hint?: string;
  readonly isInCorner: boolean;
}

/** Shows progress in the middle of the view, or in a corner if the view already shows something. */
function Progress({ message, hint, isInCorner }: ProgressProps) {
  if (!isInCorner) return <ViewerStatePanel loading message={message} hint={hint} />;
  return (
    <p
      title={hint}
      className="absolute top-3 left-3 flex items-center gap-1.5 rounded-full bg-raised px-2.5 py-0.5 text-ink-2 text-sm tabular-nums shadow-sm"
    >
      <BusyRing />
      {message}
    </p>
  );
}

type StepProps = Pick<ProgressProps, 'isInCorner'> & { readonly text: string };

/** Shows the progress that the core reports while it prepares the file. */
function Preparing({ src, text, isInCorner }: StepProps & { readonly src: string }) {
  const [progress, setProgress] = useState<Omit<PrepareProgress, 'path'>>({ message: text });
  useEffect(
    () => dolva.models.onPrepareProgress((progress) => progress.path === src && setProgress(progress)),
    [src],
  );
  return <Progress message={progress.message} hint={progress.hint} isInCorner={isInCorner} />;
}

function Building({ state, text, isInCorner }: StepProps & { readonly state: BuildingState }) {
  const { progress, hasPreview = false } = state;
  const message = progress
    ? `${text} ${progress.done.toLocaleString()} / ${progress.total.toLocaleString()}`
    : text;
  return <Progress message={message} isInCorner={isInCorner || hasPreview} />;
}
