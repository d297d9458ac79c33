import type { RevitDocState } from '../editorTypes';
import { revitHoverText } from '../store/elementNames';
import { shownRevitElement } from '../store/views';

/** What is to be done next, or what the pointer is on. */
export function revitStatusText(state: RevitDocState): string {
  const { phase, toolUi, hovered, refreshing, levelProgress, areaSelect, progressLines } = state;
  const line = progressLines.at(-1);
  if (phase === 'loading') return line ?? 'Reading the model from Revit…';
  if (toolUi) {
    const { label, hint, snapLabel } = toolUi;
    const told = hint.startsWith(`${label}:`) ? hint : `${label}: ${hint}`;
    return snapLabel ? `${told} · ${snapLabel}` : told;
  }
  if (hovered !== null) return revitHoverText(shownRevitElement(state, hovered), hovered);
  if (refreshing) return line ?? 'Refreshing from Revit…';
  if (levelProgress) return revitLevelText(levelProgress);
  if (areaSelect) {
    return 'Drag right to select elements inside the box, left to select everything the box touches. Shift adds, Esc cancels.';
  }
  return 'Click to select, TAB for alternates, CTRL adds, SHIFT unselects.';
}

export const revitLevelText = ({ level, done, total }: NonNullable<RevitDocState['levelProgress']>): string =>
  `Reading ${level}… ${done} / ${total} levels`;
