import { Undo2 } from 'lucide-react';
import type { LiveState } from '../../../shared/cad/live';
import { GlassButton } from '../../kit/controls/GlassButton';
import { ToolbarTool } from '../../kit/controls/toolbar';
import { AwayNote } from './AwayNote';
import { DrawingNote, DrawingWarnings, EmptyDrawing } from './DrawingNote';
import { HostAway, type HostAwayProps } from './HostAway';
import { HostStatePanel, type HostStatePanelProps } from './HostStatePanel';
import { LongWait } from './LongWait';
import { StatusProblem } from './StatusProblem';
import { Strip } from './Strip';

const doNothing = () => {};

const OFFLINE: LiveState & Pick<NonNullable<HostAwayProps['live']>, 'document'> = {
  path: '/House.rvt',
  state: 'offline',
  message: 'The document was closed in Revit. Open it again to follow edits.',
  revision: null,
  patchedTo: null,
  agentBusy: false,
  port: null,
  document: 'closed',
};

const state = (more: Pick<HostStatePanelProps, 'phase'> & Partial<HostStatePanelProps>) => () => (
  <div className="h-64 w-120 border">
    <HostStatePanel
      src="/House.rvt"
      app="revit"
      message="Reading Ground Floor… 12 / 80"
      prepared={null}
      error={null}
      onRetry={doNothing}
      {...more}
    />
  </div>
);

/** Components shared by the editors for Archicad, Revit and Rhino. */
export default {
  'Program away': () => (
    <div className="w-160 border">
      <HostAway src="/House.rvt" app="revit" live={OFFLINE} staleNote={null} onRefresh={doNothing} />
      <HostAway
        src="/House.pln"
        app="archicad"
        live={{ ...OFFLINE, message: 'Archicad did not accept the live connection.', document: 'open' }}
        staleNote={null}
        onRefresh={doNothing}
      />
      <HostAway
        src="/House.rvt"
        app="revit"
        live={null}
        staleNote="Showing the plan as it was at 14:05. Revit is waiting in a dialog: Save Project."
        onRefresh={doNothing}
      />
      <AwayNote text="Opening in Rhino…" />
    </div>
  ),
  'Document that loads': state({ phase: 'loading', isRestartable: true }),
  'Document that could not be read': state({ phase: 'error', error: 'Revit is waiting in a dialog.' }),
  'Program at work': () => (
    <LongWait
      program="Revit"
      task={{ what: 'exporting the 3D model', since: new Date(Date.now() - 42_000).toISOString() }}
    />
  ),
  'Problem in the status bar': () => (
    <div className="w-120 border text-xs">
      <StatusProblem text="Rhino is busy: what has changed there is shown once it answers." />
    </div>
  ),
  'Notes on a drawing': () => (
    <div className="relative flex h-48 w-120 flex-col items-start justify-between border bg-canvas p-3 text-xs">
      <EmptyDrawing title="Nothing on Attic" detail="No element of the project is shown on this story." />
      <DrawingNote>Reading the view from Archicad…</DrawingNote>
      <DrawingWarnings lines={'Beams could not be read.\nColumns could not be read.'} />
    </div>
  ),
  'Row that scrolls': () => (
    <div className="flex w-72 border">
      <Strip className="gap-1 p-1">
        <ToolbarTool label="Undo">
          <Undo2 aria-hidden="true" />
        </ToolbarTool>
        {['Point', 'Line', 'Polyline', 'Curve', 'Circle', 'Arc'].map((name) => (
          <GlassButton key={name} variant="ghost" size="xs" className="shrink-0">
            {name}
          </GlassButton>
        ))}
      </Strip>
    </div>
  ),
};
