import type { ElementItem, NewPin } from '../../../plans/pins/annotations';
import { Annotations } from '../../kit/Annotations';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { ArchicadEditorState } from '../editorTypes';
import { isMovement } from '../edits/operations';
import { activeDatabaseId, activeView } from '../store/readers';
import { shownStory } from '../tools/toolSession';
import { shownElements } from './selectionHandles';

/** Notes for the chat about elements selected in a drawing or in the 3D model. */
export function ViewAnnotations({ view }: Pick<NewPin, 'view'>) {
  const { src, store, canvas, model, drawn } = useArchicad();
  const story = useArchicadSelector((state) =>
    view === '3d' ? state.story3d : (shownStory(state)?.index ?? null),
  );
  const selected = useArchicadSelector((state) => state.selected);
  const isHidden = useArchicadSelector(isAtWork);
  return (
    <Annotations
      src={src}
      view={view}
      story={story}
      taken={TAKEN}
      selected={isHidden || (view === '2d' && story === null) ? NONE : selected}
      subscribe={drawn.on}
      boundsOf={(guids) => (view === '3d' ? model() : canvas())?.screenBoundsOf(guids) ?? null}
      describe={(guid) => describe(store.getState(), guid)}
      viewLabel={() => (view === '3d' ? modelLabel(store.getState()) : drawingLabel(store.getState()))}
      onClearSelection={() => store.getState().setSelected([])}
    />
  );
}

const NONE: readonly string[] = [];
/**
 * Space in px that is taken by the notes along the drawing's edges and by the message about the last step.
 */
const TAKEN = { top: 36, bottom: 56 };

/** Whether the user is drawing, or Archicad is still moving elements, whose place is not known until then. */
function isAtWork(state: ArchicadEditorState): boolean {
  const { modifyTool, drawTool, areaDraft, boxPending, inPlaceText, sent } = state;
  const isDrawing = (modifyTool ?? drawTool ?? areaDraft ?? inPlaceText) !== null || boxPending;
  return isDrawing || sent.some(({ spec }) => isMovement(spec));
}

/** Whether the field for a note on the selection is shown. Sections, elevations and layouts have none. */
export function hasNoteField(state: ArchicadEditorState): boolean {
  const canHaveNotes = activeView(state)?.kind === '3d' || shownStory(state) !== null;
  return canHaveNotes && state.selected.length > 0 && !isAtWork(state);
}

function describe(state: ArchicadEditorState, id: string): ElementItem {
  const element = shownElements(state).get(id);
  const { zone, opening, object, type = null, story } = element ?? {};
  const name = element?.id || zone?.name || opening?.libPart || object?.libPart || null;
  const storey = state.plan?.stories.find(({ index }) => index === story)?.name ?? null;
  return { id, name, type, storey };
}

function modelLabel({ plan, story3d }: ArchicadEditorState): string {
  const story = plan?.stories.find(({ index }) => index === story3d);
  return `3D view, ${story3d === null ? 'all stories' : (story?.name ?? 'one story')}`;
}

function drawingLabel(state: ArchicadEditorState): string {
  return activeDatabaseId(state) === null ? `plan of ${shownStory(state)?.name ?? 'a story'}` : 'worksheet';
}
