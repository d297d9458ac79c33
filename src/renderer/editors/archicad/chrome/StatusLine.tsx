import { useState } from 'react';
import type { ArchicadLiveState } from '../../../../shared/cad/archicad/link';
import { parseRevision } from '../../../../shared/cad/revision';
import { cn } from '../../../kit/cn';
import { countLabel } from '../../../kit/text/text';
import { LiveBadge } from '../../../models/live/LiveBadge';
import { LongWait } from '../../kit/LongWait';
import { useArchicad, useArchicadSelector } from '../editorContext';
import { isSending } from '../store/readers';
import { HistoryPanel } from './HistoryPanel';
import { AgentIcon, HistoryIcon, WarningIcon } from './icons/controls';
import { LayerPopup } from './LayerPopup';
import { statusPrompt } from './statusText';

/** Shows the next step of the current tool and the state of the connection to Archicad. */
export function StatusLine() {
  const { src } = useArchicad();
  const prompt = useArchicadSelector(statusPrompt);
  const warning = useArchicadSelector(({ toolUi }) => toolUi?.warning);
  const live = useArchicadSelector((state) => state.live);
  const plan = useArchicadSelector((state) => state.plan);
  return (
    <div className="relative flex h-[25px] shrink-0 items-center gap-2.5 overflow-x-clip border-(--ac-separator) border-t-2 bg-(--ac-bar) px-2.5 text-(--ac-text-2) text-[11px]">
      {/* The prompt takes the space of the last change if needed, above all when it gives the reason for an error. */}
      <span className="min-w-0 flex-auto truncate" title={prompt}>
        {prompt}
        {warning && <span className="text-(--ac-orange)"> · {warning}</span>}
      </span>
      <LastChange />
      <EditsOnTheirWay />
      {live?.agentBusy && (
        <span title="Dolva is working in this project" className="flex shrink-0 items-center gap-1">
          <AgentIcon /> <span className="@max-[400px]/editor:hidden">Dolva is working</span>
        </span>
      )}
      {live && <Problem live={live} />}
      <span aria-hidden="true" className="h-3 w-px shrink-0 bg-(--ac-separator)" />
      {live && plan && <LiveBadge status={live} className="h-4 px-1.5 text-[11px]" />}
      {plan && <LayerPopup layers={plan.layers} />}
      {/* Last, so that it doesn't move when the plan appears. */}
      {src !== '' && <HistoryButton />}
    </div>
  );
}

/**
 * Shows a problem with the plan or the plugin. A project that isn't open is reported above the drawing
 * instead.
 */
function Problem({ live }: { readonly live: ArchicadLiveState }) {
  const { state, addonProblem, planProblem } = live;
  const problem = state === 'live' && (planProblem || addonProblem);
  if (!problem) return null;
  return (
    <span title={problem} className="flex max-w-[236px] shrink-0 items-center gap-1 text-(--ac-orange)">
      <WarningIcon className="shrink-0" />
      <span className="truncate">{planProblem ? problem : 'Archicad plugin'}</span>
    </span>
  );
}

const WRITERS: Readonly<Record<string, string>> = { archicad: 'Archicad', agent: 'Dolva' };

function LastChange() {
  const event = useArchicadSelector((state) => state.lastEvent);
  if (event?.kind !== 'change' || event.ids.length === 0) return null;
  const { ids, truncated, source, label, t } = event;
  const by = WRITERS[source] ?? 'the editor';
  const count = countLabel(ids.length, 'element');
  const description = `${truncated ? `More than ${count}` : count} changed by ${by}${label ? ` (${label})` : ''}`;
  const text = `${description} · ${new Date(t).toLocaleTimeString()}`;
  return (
    <span
      title={text}
      className="hidden min-w-0 max-w-[40%] shrink-1000 truncate text-(--ac-text-3) @[720px]/editor:block"
    >
      {text}
    </span>
  );
}

function EditsOnTheirWay() {
  const { edits } = useArchicad();
  const isBusy = useArchicadSelector(isSending);
  const waitsFor = useArchicadSelector(({ live }) => live?.waitsFor);
  const held = useArchicadSelector(({ pending }) => pending.length);
  return (
    <>
      {isBusy && <span className="shrink-0">Sending to Archicad…</span>}
      <LongWait program="Archicad" task={waitsFor} />
      {held > 0 && (
        <button
          type="button"
          title="Edits held until Dolva finishes working in this project"
          className="shrink-0 underline"
          onClick={() => void edits.applyPending()}
        >
          {held} queued
        </button>
      )}
    </>
  );
}

function HistoryButton() {
  const [isOpen, setIsOpen] = useState(false);
  const counter = useArchicadSelector(({ live }) => parseRevision(live?.revision)?.counter);
  return (
    <>
      <button
        type="button"
        title="History of changes"
        aria-label="History of changes"
        aria-expanded={isOpen}
        className={cn(
          'focus-inset flex h-full shrink-0 items-center gap-1 rounded-sm px-1.5 tabular-nums hover:bg-(--ac-hover)',
          isOpen && 'bg-(--ac-open)',
        )}
        onClick={() => setIsOpen(!isOpen)}
      >
        <HistoryIcon /> <span className="min-w-4 text-left">{counter ?? '—'}</span>
      </button>
      {isOpen && <HistoryPanel onClose={() => setIsOpen(false)} />}
    </>
  );
}
