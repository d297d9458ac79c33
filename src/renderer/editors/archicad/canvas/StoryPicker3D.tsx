import { useArchicad, useArchicadSelector } from '../editorContext';

const ALL = '';

/** Menu that selects the stories shown in the 3D view. */
export function StoryPicker3D() {
  const { store } = useArchicad();
  const stories = useArchicadSelector((state) => state.plan?.stories);
  const shown = useArchicadSelector((state) => state.story3d);
  if (!stories) return null;
  return (
    <label className="absolute top-3 left-3 flex items-center gap-1.5 rounded-full bg-raised py-0.5 pr-1 pl-3 text-ink-2 text-xs shadow-sm">
      Show
      <select
        value={shown ?? ALL}
        onChange={({ target: { value } }) =>
          store.getState().showStoryIn3d(value === ALL ? null : Number(value))
        }
        className="h-6 rounded-full bg-transparent px-1 text-ink"
      >
        <option value={ALL}>All stories</option>
        {stories.toReversed().map(({ index, name }) => (
          <option key={index} value={index}>
            {index}. {name}
          </option>
        ))}
      </select>
    </label>
  );
}
