import { History, Layers, MousePointer2 } from 'lucide-react';
import { type ReactNode, useRef, useState } from 'react';
import { lacksChanges } from '../../../../shared/cad/revision';
import { cn } from '../../../kit/cn';
import { BusyRing } from '../../../kit/loading/BusyRing';
import { Popover, PopoverAnchor } from '../../../kit/menus/Popover';
import { countLabel } from '../../../kit/text/text';
import { useHasLasted } from '../../../kit/useHasLasted';
import { useNow } from '../../../kit/useNow';
import { LiveBadge } from '../../../models/live/LiveBadge';
import { isPlanStale } from '../../kit/followPlan';
import { LongWait } from '../../kit/LongWait';
import { StatusProblem } from '../../kit/StatusProblem';
import { useRevit } from '../editorContext';
import { placingCount } from '../store/readers';
import { RevitHistoryPopover } from './RevitHistoryPopover';
import { revitStatusText } from './statusText';

/**
 * Shows the element under the pointer, or the hint of the running tool, and the state of the document in
 * Revit.
 */
export function RevitStatusBar() {
  const text = useRevit(revitStatusText);
  const isAtWork = useRevit(({ hovered, toolUi }) => hovered !== null || toolUi !== null);
  const warning = useRevit(({ toolUi }) => toolUi?.warning);
  const hostDialog = useRevit((state) => state.hostDialog);
  const agentBusy = useRevit((state) => state.agentBusy);
  const live = useRevit((state) => state.live);
  const selected = useRevit((state) => state.selected.length);
  const isUpdating = useIsUpdating();
  const problem = live?.state === 'live' && live.planProblem;
  return (
    <div className="flex h-6 shrink-0 items-center gap-2.5 overflow-x-clip border-line border-t bg-surface px-2 text-ink-2 text-xs">
      <span title={text} className={cn('min-w-24 flex-1 truncate', isAtWork && 'text-ink')}>
        {text}
      </span>
      {warning && <StatusProblem text={warning} />}
      <Placements />
      {problem && <StatusProblem text={problem} />}
      {hostDialog && (
        <StatusProblem text={hostDialog} title={`${hostDialog}. Deal with it in Revit, then try again.`} />
      )}
      <EditInFlight />
      <LongWait program="Revit" task={live?.waitsFor} className="text-info" />
      {agentBusy && (
        <Note
          className="text-warning"
          title="The agent's Revit worker holds the document: edits from this tab wait until the run has finished."
        >
          <span className="size-2 animate-pulse rounded-full bg-current" />
          <span className="@max-[400px]/editor:hidden">Dolva is working in this model</span>
        </Note>
      )}
      <HistoryButtons />
      {live && <LiveBadge status={live} isUpdating={isUpdating} className="h-4 px-1.5 text-2xs" />}
      <LastSave />
      <Note title="Active design option (coming soon)" className="@max-[900px]/editor:hidden text-ink-3">
        <Layers aria-hidden="true" className="size-3" /> Main Model
      </Note>
      <Note title={selected === 0 ? 'Nothing selected' : `${countLabel(selected, 'element')} selected`}>
        <MousePointer2 aria-hidden="true" className="size-3" /> :{selected}
      </Note>
    </div>
  );
}

/** Time in ms for which a plan may lack a change before the user is told. Most changes are read sooner. */
const UNNOTICED_MS = 2000;

/** Whether the plan has lacked changes made in Revit for a while. */
function useIsUpdating(): boolean {
  const isBehind = useRevit(
    (state) => isPlanStale(state) || lacksChanges(state.live?.patchedTo, state.live?.revision),
  );
  return useHasLasted(isBehind, UNNOTICED_MS);
}

interface NoteProps {
  readonly title: string;
  readonly className?: string;
  readonly children: ReactNode;
}

function Note({ title, className, children }: NoteProps) {
  return (
    <span title={title} className={cn('flex shrink-0 items-center gap-1 tabular-nums', className)}>
      {children}
    </span>
  );
}

function Placements() {
  const count = useRevit(placingCount);
  if (count === 0) return null;
  return (
    <Note
      className="text-info"
      title="Elements placed in this tab are being made in Revit, one call after another"
    >
      <BusyRing className="size-3" /> Applying {countLabel(count, 'placement')}…
    </Note>
  );
}

function EditInFlight() {
  const isWaiting = useRevit(({ inflight }) => inflight > 0);
  const since = useRevit((state) => state.inflightSince);
  const now = useNow(isWaiting, 1000);
  if (!isWaiting) return null;
  return (
    <Note className="text-info" title="An edit of this tab is being applied in Revit">
      <BusyRing className="size-3" /> Applying in Revit… {Math.max(0, Math.round((now - since) / 1000))} s
    </Note>
  );
}

function LastSave() {
  const last = useRevit((state) => state.lastSaved);
  if (!last) return null;
  const { at, kind } = last;
  const time = new Date(at);
  const clock = time.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' });
  const isSynced = kind === 'synced';
  return (
    <Note
      className="@max-[640px]/editor:hidden text-success"
      title={`${isSynced ? 'Synchronized with central' : 'Saved in Revit'} at ${time.toLocaleTimeString()}`}
    >
      {isSynced ? 'Synced' : 'Saved'} {clock}
    </Note>
  );
}

/** Two buttons that open the history, either at the waiting edits or at the changes. */
function HistoryButtons() {
  const [section, setSection] = useState<'pending' | 'changes' | null>(null);
  const pending = useRevit((state) => state.pendingOps.length);
  const revision = useRevit((state) => state.revision);
  const buttons = useRef<HTMLSpanElement>(null);
  return (
    <Popover open={section !== null} onOpenChange={(open) => !open && setSection(null)}>
      <PopoverAnchor asChild>
        <span ref={buttons} className="flex h-full shrink-0 items-center gap-1 empty:hidden">
          {pending > 0 && (
            <button
              type="button"
              title="Edits queued while Dolva works in this model: open to send or drop them"
              className="focus-inset h-full rounded-sm px-1 text-warning hover:bg-hover"
              onClick={() => setSection(section === 'pending' ? null : 'pending')}
            >
              {pending} queued
            </button>
          )}
          {revision && (
            <button
              type="button"
              aria-pressed={section !== null}
              title={`Document revision ${revision}. Click for the history of changes.`}
              className={cn(
                'focus-inset flex h-full items-center gap-1 rounded-sm px-1 tabular-nums hover:bg-hover',
                section !== null && 'bg-pressed',
              )}
              onClick={() => setSection(section === null ? 'changes' : null)}
            >
              <History aria-hidden="true" className="size-3" />
              <span className="@max-[400px]/editor:hidden max-w-28 truncate">
                rev {revision.split('.', 2).join('.')}
              </span>
            </button>
          )}
        </span>
      </PopoverAnchor>
      {section && (
        <RevitHistoryPopover
          section={section}
          isOwnButton={(target) => target instanceof Node && buttons.current?.contains(target) === true}
        />
      )}
    </Popover>
  );
}
