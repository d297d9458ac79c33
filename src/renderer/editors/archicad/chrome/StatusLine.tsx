import { LiveBadge } from '../../../models/live/LiveBadge';
import { useArchicad, useArchicadSelector } from '../editorContext';

const IDLE_HINT = 'Click an element to select it; drag it to move it.';

/** What is to be done next, and how the project stands in Archicad. */
export function StatusLine() {
  const { edits } = useArchicad();
  const hint = useArchicadSelector(({ toolUi }) => toolUi?.hint ?? IDLE_HINT);
  const typed = useArchicadSelector(({ toolUi }) => toolUi?.typed);
  const live = useArchicadSelector((state) => state.live);
  const isSending = useArchicadSelector(({ inflightIds }) => inflightIds.length > 0);
  const held = useArchicadSelector(({ pending }) => pending.length);
  const problem = live?.state === 'live' ? live.addonProblem : live?.message;
  return (
    <div className="flex h-row shrink-0 items-center gap-3 border-t bg-surface px-2.5 text-ink-2 text-xs">
      <span className="min-w-0 flex-1 truncate">{typed ? `${hint} ${typed}` : hint}</span>
      {problem && (
        <span title={problem} className="min-w-0 truncate text-warning">
          {problem}
        </span>
      )}
      {live?.agentBusy && <span className="shrink-0">Dolva is working in this project</span>}
      {isSending && <span className="shrink-0">Sending to Archicad…</span>}
      {held > 0 && (
        <button type="button" className="shrink-0 underline" onClick={() => void edits.applyPending()}>
          {held === 1 ? '1 edit held' : `${held} edits held`}
        </button>
      )}
      {live && <LiveBadge status={live} className="h-5" />}
    </div>
  );
}
