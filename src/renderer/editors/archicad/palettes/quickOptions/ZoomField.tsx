import { useSyncExternalStore } from 'react';
import { FitIcon } from '../../chrome/icons/editing';
import { MenuEntryList } from '../../chrome/MenuEntryList';
import { menuOf } from '../../chrome/menuEntries';
import { commandContext } from '../../commands/availability';
import { commandOf } from '../../commands/table';
import { useCommand } from '../../commands/useCommand';
import { useArchicad, useArchicadSelector } from '../../editorContext';
import { drawingScale } from '../../store/readers';
import { QuickOptionFrame } from './QuickOptionField';

/** Screen pixels per metre on paper at a zoom of 1 %, by Archicad's definition. */
const ZOOM_PERCENT_DIVISOR = 720 / 14;

const PRESETS = menuOf(
  ...([1000, 500, 200, 100, 50, 20, 10] as const).map((percent) => `qo.zoom${percent}` as const),
);

/** Shows the zoom of the drawing relative to its size on paper. */
export function ZoomField() {
  const { store, canvas, drawn } = useArchicad();
  const isBusy = useArchicadSelector((state) => commandContext(state).command);
  const view = useArchicadSelector((state) => commandContext(state).view);
  const fit = useCommand(commandOf('view.fit'));
  const percent = useSyncExternalStore(drawn.on, () => {
    const perMetre = canvas()?.view().scale;
    const scale = view === 'layout' ? 1 : drawingScale(store.getState());
    return perMetre === undefined ? null : Math.round((perMetre * scale) / ZOOM_PERCENT_DIVISOR);
  });
  const isOff = isBusy || view === '3d' || percent === null;
  const value = isOff ? 'N/A' : `${percent}%`;
  const reason = isBusy ? 'not available while a command runs' : 'not available in this view';
  return (
    <QuickOptionFrame
      label="Zoom"
      icon={
        <button
          type="button"
          aria-label="Fit in Window"
          title="Fit in Window"
          className="focus-inset flex h-4 w-6 shrink-0 items-center justify-center rounded-sm text-(--ac-icon) hover:bg-(--ac-hover)"
          onClick={fit.run}
        >
          <FitIcon size={15} />
        </button>
      }
      value={value}
      title={`Zoom: ${isOff ? reason : value}`}
      disabled={isOff}
    >
      <MenuEntryList entries={PRESETS} />
    </QuickOptionFrame>
  );
}
