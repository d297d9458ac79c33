import type { RevitDocState } from '../editorTypes';
import { revitHoverText } from '../store/elementNames';
import { shownRevitElement } from '../store/readers';

/**
 * Returns the hint of the running tool, or a description of the element under the pointer or of the loading
 * state.
 */
export function revitStatusText(state: RevitDocState): string {
  const { phase, toolUi, hovered, refreshing, areaSelect, progressLines } = state;
  const line = progressLines.at(-1);
  if (phase === 'loading') return line ?? 'Reading the model from Revit…';
  if (toolUi) {
    const { label, hint, snapLabel } = toolUi;
    const text = hint.startsWith(`${label}:`) ? hint : `${label}: ${hint}`;
    return snapLabel ? `${text} · ${snapLabel}` : text;
  }
  if (hovered !== null) return revitHoverText(shownRevitElement(state, hovered), hovered);
  if (refreshing) return line ?? 'Refreshing from Revit…';
  const levels = revitLevelText(state);
  if (levels) return levels;
  if (areaSelect) {
    return 'Drag right to select elements inside the box, left to select everything the box touches. Shift adds, Esc cancels.';
  }
  return 'Click to select, TAB for alternates, CTRL adds, SHIFT unselects.';
}

/** Whether Revit was closed before all levels had been read. */
export const hasMissingLevels = ({
  levelProgress,
  live,
}: Pick<RevitDocState, 'levelProgress' | 'live'>): boolean =>
  levelProgress !== null && live?.document === 'closed';

/** Returns the progress of reading levels, or null once all have been read. */
export function revitLevelText(state: Pick<RevitDocState, 'levelProgress' | 'live'>): string | null {
  if (!state.levelProgress) return null;
  const { level, done, total } = state.levelProgress;
  return hasMissingLevels(state)
    ? `Revit was closed after ${done} of ${total} levels: open the model there to see the others`
    : `Reading ${level}… ${done} / ${total} levels`;
}
