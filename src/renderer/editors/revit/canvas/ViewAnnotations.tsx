import { Annotations } from '../../kit/Annotations';
import { elementItem } from '../commands/elementIds';
import { useRevit, useRevitEditor } from '../editorContext';
import { activeRevitView, storyOf } from '../store/readers';

const NONE: readonly string[] = [];
/** Space in pixels occupied by the notes and the control bar of the view. */
const TAKEN = { top: 36, bottom: 40 };

/** Lets the user write notes for the chat about selected elements, in plans and in the 3D view. */
export function ViewAnnotations() {
  const { src, store, canvas, model, drawn } = useRevitEditor();
  const active = useRevit(activeRevitView);
  const selected = useRevit((state) => state.selected);
  const isAtWork = useRevit(({ tool, textEdit }) => tool !== null || textEdit !== null);
  const is3d = active?.kind === '3d';
  const story = is3d ? null : (active?.story ?? null);
  return (
    <Annotations
      src={src}
      view={is3d ? '3d' : '2d'}
      story={story}
      taken={TAKEN}
      selected={isAtWork ? NONE : selected}
      subscribe={drawn.on}
      boundsOf={(ids) => (is3d ? model() : canvas())?.screenBoundsOf(ids) ?? null}
      describe={(id) => elementItem(store.getState(), id)}
      viewLabel={() =>
        is3d ? '3D view' : `plan of ${storyOf(store.getState().plan, story)?.name ?? 'a level'}`
      }
      onClearSelection={() => store.getState().setSelected([])}
    />
  );
}
