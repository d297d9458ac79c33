import type { RevitDocState, RibbonItem } from '../editorTypes';
import { sendingIds } from '../store/readers';

export const NOT_OPEN = 'the document is not open in a Revit with the Dolva bridge';
export const NOT_SHARED = 'not a workshared model';

/** State that decides whether a command is available. */
export interface RibbonContext {
  /** Number of selected elements. */
  readonly selection: number;
  readonly agentBusy: boolean;
  /** Whether the model is not open in Revit. */
  readonly away: boolean;
  /** Whether the model is known to be not workshared, and so has no central model. */
  readonly unshared: boolean;
  readonly ready: boolean;
  readonly inflight: boolean;
  /** Whether Revit is applying edits of elements, whose results are drawn already. */
  readonly editing: boolean;
  /** Phase of the Revit bridge: null until it has been asked, 0 if it did not respond. */
  readonly bridgePhase: number | null;
}

export interface RibbonItemState {
  readonly disabled: boolean;
  /** Whether the command is disabled because the agent is working in the model. */
  readonly busy: boolean;
  /** Tooltip, which includes the reason if the command is disabled. */
  readonly title: string;
}

export function revitBridgePhase({
  catalogLoaded,
  status,
}: Pick<RevitDocState, 'catalogLoaded' | 'status'>): number | null {
  if (!catalogLoaded) return null;
  const phase = status?.bridge?.implemented_phase;
  return status === null ? 0 : typeof phase === 'number' ? phase : 1;
}

export function ribbonContext(state: RevitDocState): RibbonContext {
  return {
    selection: state.selected.length,
    agentBusy: state.agentBusy,
    away: state.live?.state === 'offline',
    unshared: state.live?.workshared === false,
    ready: state.phase === 'ready',
    inflight: state.inflight > 0,
    editing: sendingIds(state).length > 0,
    bridgePhase: revitBridgePhase(state),
  };
}

export const nameWithKeys = (label: string, shortcut?: string): string =>
  shortcut ? `${label} (${shortcut})` : label;

/** Whether the command has a function. Commands without one are shown as "coming soon". */
export const isBuilt = ({ tool, run }: RibbonItem): boolean => tool !== undefined || run !== undefined;

/**
 * Returns whether a command is available, and its tooltip. Clicks and keyboard shortcuts follow the same
 * rules.
 */
export function revitRibbonItemState(item: RibbonItem, context: RibbonContext): RibbonItemState {
  const { label, tool, shortcut, write = false, needsSelection = false, needsCentral = false } = item;
  const creates = tool?.creates === true;
  const isComing = !isBuilt(item);
  const name = nameWithKeys(label, shortcut);
  const refused = (reason: string) => ({ disabled: true, busy: false, title: `${name} — ${reason}` });

  if ((write || creates) && context.agentBusy) {
    const state = refused('Dolva is working in this model');
    return { ...state, busy: true, title: state.title + (isComing ? ' (coming soon)' : '') };
  }
  if (isComing) return { disabled: true, busy: false, title: `${label} (coming soon)` };
  if (!context.ready) return refused('the model is still loading');
  if ((write || creates) && context.away) return refused(NOT_OPEN);
  const { bridgePhase } = context;
  const needed = tool?.phase ?? 3;
  if (creates && (bridgePhase ?? 0) < needed) return refused(bridgeReason(bridgePhase, needed, label));
  // The results of edits are drawn before Revit has applied them, so the next edit can already be queued, also by a
  // tool. Which elements exist after an undo is only known once Revit has responded.
  const canQueue = (item.editsAtOnce === true || tool !== undefined) && context.editing;
  if (write && context.inflight && !canQueue) return refused('an edit is being applied in Revit');
  if (needsCentral && context.unshared) return refused(NOT_SHARED);
  if (needsSelection && context.selection === 0) return refused('select elements first');
  return { disabled: false, busy: false, title: name };
}

function bridgeReason(bridgePhase: number | null, needed: number, label: string): string {
  if (bridgePhase === null) return 'waiting for the Revit bridge to answer';
  if (bridgePhase === 0) {
    return 'the Revit bridge did not answer; open the model in Revit with the Dolva bridge, then Refresh';
  }
  const what = { 4: label.toLowerCase(), 5: 'annotating views' }[needed] ?? 'placing elements';
  return `this Revit bridge implements Phase ${bridgePhase}; ${what} needs Phase ${needed}. Reload the Dolva bridge in Revit`;
}
