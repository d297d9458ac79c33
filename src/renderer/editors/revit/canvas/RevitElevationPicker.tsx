import { type PointerEvent, useEffect, useReducer, useState } from 'react';
import { numberOr } from '../../../../shared/read';
import { cn } from '../../../kit/cn';
import { formatMillimetres } from '../../../kit/text/typedNumber';
import { useRevit, useRevitEditor } from '../editorContext';
import { revitElementsById } from '../store/readers';
import { setPlacementValues, valueText } from '../tools/placement/values';
import { type HeightPick, modelHeightOf, pickHeight, projectOffset } from './elevationPick';
import { useElevationSide } from './elevationSide';

/** Lets the user pick the elevation of a new level on one side of the 3D model. */
export function RevitElevationPicker() {
  const { side } = useElevationSide();
  const hasModel = useRevit((state) => state.modelReady);
  return side && hasModel ? <Picker /> : null;
}

function Picker() {
  const { store, model, drawn } = useRevitEditor();
  const levels = useRevit((state) => state.levels);
  const placement = useRevit((state) => state.placement);
  const [hovered, setHovered] = useState<HeightPick | null>(null);
  // Renders again after each frame of the model, because the lines follow its position on screen.
  const [, redraw] = useReducer((frame: number) => frame + 1, 0);
  useEffect(() => drawn.on(redraw), [drawn]);

  const offset = projectOffset(levels);
  const yOf = (height: number) => model()?.screenYOf(height) ?? null;
  const { DATUM_TEXT, LEVEL_ELEV } = placement?.values ?? {};
  const elevation = numberOr(LEVEL_ELEV, 0);

  function pickAt({ clientX, clientY, currentTarget }: PointerEvent): HeightPick | null {
    const point = model()?.pickPoint(clientX, clientY);
    if (!point) return null;
    const element = point.id === null ? undefined : revitElementsById(store.getState().plan).get(point.id);
    const y = clientY - currentTarget.getBoundingClientRect().top;
    return pickHeight({ height: point.z, y }, levels, element, yOf);
  }

  function choose(event: PointerEvent): void {
    const pick = event.button === 0 ? pickAt(event) : null;
    if (!pick) return;
    const picked = Math.round((pick.height - offset) * 1000) / 1000;
    const context = { store, placement: () => store.getState().placement };
    setPlacementValues(context, { LEVEL_ELEV: picked });
  }

  return (
    <svg
      role="img"
      aria-label="Pick the new level's height"
      className="absolute inset-0 size-full cursor-crosshair select-none text-xs"
      onPointerMove={(event) => setHovered(pickAt(event))}
      onPointerLeave={() => setHovered(null)}
      onPointerDown={choose}
    >
      {levels.map((level) => (
        <HeightLine
          key={level.id}
          y={yOf(modelHeightOf(level, offset))}
          text={`${level.name} · ${formatMillimetres(level.elevation_m)}`}
          dash="8 3 2 3"
          className="fill-ink-2 stroke-ink-3"
        />
      ))}
      <HeightLine
        y={yOf(elevation + offset)}
        text={`${valueText(DATUM_TEXT) || 'New level'} · ${formatMillimetres(elevation)}`}
        className="fill-accent stroke-accent font-medium"
      />
      {hovered && (
        <HeightLine
          y={hovered.y}
          text={[formatMillimetres(hovered.height - offset), hovered.label].filter(Boolean).join(' · ')}
          dash="4 3"
          isAside
          className="fill-accent stroke-accent"
        />
      )}
    </svg>
  );
}

interface HeightLineProps {
  /** Null if the height is not visible. */
  readonly y: number | null;
  readonly text: string;
  readonly dash?: string;
  readonly isAside?: boolean;
  readonly className: string;
}

function HeightLine({ y, text, dash, isAside = false, className }: HeightLineProps) {
  if (y === null) return null;
  return (
    <g className={cn('pointer-events-none', className)}>
      <line x1="0" x2="100%" y1={y} y2={y} strokeDasharray={dash} />
      <text x={isAside ? '28%' : 12} y={y - 4} className="stroke-[3px] stroke-canvas [paint-order:stroke]">
        {text}
      </text>
    </g>
  );
}
