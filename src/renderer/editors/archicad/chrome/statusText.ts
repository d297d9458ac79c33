import type { ArchicadEditorState } from '../editorTypes';
import { activeView, isWorksheetView } from '../store/readers';

const ARROW_PROMPT =
  'Click an Element or Draw a Selection Area. Press and Hold Ctrl+Shift to Toggle Element/Sub-Element Selection.';
const MARQUEE_PROMPT = 'Enter First Node of Marquee Area.';

type AreaDraft = NonNullable<ArchicadEditorState['areaDraft']>;

function areaPrompt({ shape, nodes }: AreaDraft): string {
  if (shape === 'polygon') return 'Enter Next Node of Selection Polygon.';
  return nodes < 2 ? 'Enter Rotation Vector of Selection Rectangle.' : 'Complete Selection Rectangle.';
}

/** Returns the next step for the user, in Archicad's own words. */
export function statusPrompt(state: ArchicadEditorState): string {
  const { inPlaceText, boxPending, areaDraft, toolUi, tool, selected } = state;
  if (inPlaceText?.prompt) return inPlaceText.prompt;
  if (boxPending) return areaDraft ? areaPrompt(areaDraft) : 'Complete Selection Rectangle.';
  if (toolUi) return [toolUi.hint, toolUi.typed, toolUi.snapLabel].filter(Boolean).join(' · ');
  if (tool === 'marquee') return MARQUEE_PROMPT;
  if (selected.length > 0) return '';
  const view = activeView(state);
  return view?.kind === 'database' && !isWorksheetView(view)
    ? 'Views other than floor plans are read from Archicad as it draws them; Rebuild draws them afresh.'
    : ARROW_PROMPT;
}
