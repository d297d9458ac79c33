import { type KeyboardEvent, type PointerEvent, useId, useMemo, useState } from 'react';
import { flushSync } from 'react-dom';
import { useShallow } from 'zustand/react/shallow';
import { numberOr } from '../../../../shared/read';
import { cn } from '../../../kit/cn';
import { GlassInput } from '../../../kit/controls/Field';
import { readTyped, valueIn } from '../../../kit/text/typedNumber';
import { useRevit, useRevitTools } from '../editorContext';
import type { RevitLevel, RevitToolDialogProps } from '../editorTypes';
import { activeRevitView } from '../store/readers';
import { revitLevelsOf } from '../tools/placement/startRevitPlacement';
import { valueText } from '../tools/placement/values';
import { ToolCard, ToolCardFooter } from './ToolCard';

const STRIP = { width: 292, height: 210, top: 18, span: 178 } as const;
const HEAD = 5;
/** Height in pixels of a line of text. Names of levels that are closer would overlap. */
const TEXT_HEIGHT = 12;

const inMillimetres = (metres: number) => String(Number((metres * 1000).toFixed(1)));

/** Maps elevations to positions on a strip, with space above and below the levels. */
export function stripScale(elevations: readonly number[]) {
  const low = Math.min(...elevations) - 1;
  const high = Math.max(...elevations) + 1;
  const range = high - low || 1;
  return {
    yOf: (elevation: number) => STRIP.top + (1 - (elevation - low) / range) * STRIP.span,
    /** Rounds to steps of 5 cm, because the pointer is not more precise. */
    elevationAt(y: number): number {
      const elevation = low + (1 - (y - STRIP.top) / STRIP.span) * range;
      return Math.round(Math.round(elevation / 0.05) * 50) / 1000;
    },
  };
}

/** Dialog for the name and elevation of a new level. */
export function RevitLevelDialog({ values, set }: RevitToolDialogProps<'level'>) {
  const tools = useRevitTools();
  // In the 3D view, the elevation is picked on the model itself, which must stay visible.
  const onModel = useRevit((state) => activeRevitView(state)?.kind === '3d' && state.modelReady);
  const narrow = onModel ? '@max-[840px]/pane:hidden' : '@max-[340px]/pane:hidden';
  const [typed, setTyped] = useState<string | null>(null);
  const id = useId();
  const elevation = numberOr(values.LEVEL_ELEV, 0);
  const typedElevation = typed === null ? null : valueIn('length', typed);
  const name = valueText(values.DATUM_TEXT);

  const close = () => tools.stop('exit');

  /** Returns false if the text is not a valid elevation. */
  function applyTyped(): boolean {
    if (typed === null) return true;
    const metres = readTyped('length', typed);
    if (metres === null) return false;
    set({ LEVEL_ELEV: metres });
    setTyped(null);
    return true;
  }

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    if (event.nativeEvent.isComposing || (event.key !== 'Enter' && event.key !== 'Escape')) return;
    event.preventDefault();
    event.stopPropagation();
    const field = event.currentTarget;
    if (event.key === 'Escape') close();
    else if (applyTyped()) {
      // The field must show the proposal for the next level before the next key, which replaces it.
      flushSync(() => tools.ok());
      field.select();
    }
  }

  return (
    <ToolCard title="Level">
      <ElevationStrip
        className={narrow}
        elevation={typedElevation ?? elevation}
        name={name || 'New level'}
        onPick={(metres) => {
          setTyped(null);
          set({ LEVEL_ELEV: metres });
        }}
      />
      <div className="grid grid-cols-[auto_1fr_auto] items-center gap-x-2 gap-y-1.5 px-3 py-2">
        <label htmlFor={`${id}elevation`}>Elevation</label>
        <GlassInput
          id={`${id}elevation`}
          className="h-7 text-right text-sm tabular-nums"
          inputMode="decimal"
          value={typed ?? inMillimetres(elevation)}
          onFocus={({ currentTarget }) => currentTarget.select()}
          onChange={(event) => setTyped(event.target.value)}
          onBlur={() => applyTyped() || setTyped(null)}
          onKeyDown={onKeyDown}
        />
        <span className="text-ink-3">mm</span>
        <label htmlFor={`${id}name`}>Name</label>
        <GlassInput
          id={`${id}name`}
          className="col-span-2 h-7 text-sm"
          value={name}
          onChange={(event) => set({ DATUM_TEXT: event.target.value })}
          onKeyDown={onKeyDown}
        />
        <span>Plan View</span>
        <label className="col-span-2 flex items-center gap-1.5">
          <input
            type="checkbox"
            className="size-3.5 shrink-0 accent-accent"
            checked={values.makePlanView !== false}
            onChange={() => tools.command('place.makePlanView')}
          />
          <span>
            Make Plan View <span className="text-ink-3">(Floor Plan)</span>
          </span>
        </label>
      </div>
      <ToolCardFooter>
        <span className={narrow}>Heights are picked here: Revit’s elevations are images in this tab.</span>
      </ToolCardFooter>
    </ToolCard>
  );
}

interface StripProps {
  readonly className: string;
  readonly elevation: number;
  readonly name: string;
  onPick(elevation: number): void;
}

/** Shows all levels at their elevations, together with the new one. */
function ElevationStrip({ className, elevation, name, onPick }: StripProps) {
  const sources = useRevit(useShallow(({ levels, plan }) => ({ levels, plan })));
  const levels = useMemo(() => revitLevelsOf(sources), [sources]);
  const [hovered, setHovered] = useState<number | null>(null);
  const shown = hovered ?? elevation;
  // The elevation under the pointer is left out, because the scale would otherwise change while the pointer
  // moves.
  const { yOf, elevationAt } = stripScale([...levels.map(({ elevation_m }) => elevation_m), elevation]);
  const below = levels.findLast(({ elevation_m }) => elevation_m < shown - 1e-6);
  const pointed = ({ clientY, currentTarget }: PointerEvent) =>
    elevationAt(clientY - currentTarget.getBoundingClientRect().top);
  const y = yOf(shown);
  return (
    <svg
      aria-label="Elevation strip"
      role="img"
      width={STRIP.width}
      height={STRIP.height}
      className={cn(
        'mx-3 mt-2 shrink-0 cursor-crosshair select-none rounded-md bg-canvas text-[10px]',
        className,
      )}
      onPointerMove={(event) => setHovered(pointed(event))}
      onPointerLeave={() => setHovered(null)}
      onPointerDown={(event) => onPick(pointed(event))}
    >
      {levelsWithRoom(levels, yOf, y).map(({ level, hasText }) => (
        <LevelLine key={level.id} level={level} y={yOf(level.elevation_m)} hasText={hasText} />
      ))}
      {below && (
        <g className="stroke-accent">
          <line x1={150} x2={150} y1={y} y2={yOf(below.elevation_m)} />
          <text x={155} y={(y + yOf(below.elevation_m)) / 2 + 3} className="fill-accent stroke-none">
            {inMillimetres(shown - below.elevation_m)}
          </text>
        </g>
      )}
      <line x1={8} x2={STRIP.width - 8} y1={y} y2={y} strokeDasharray="6 3" className="stroke-accent" />
      <text x={10} y={y - 3} className="fill-accent font-medium">
        {name}
      </text>
      <text x={STRIP.width - 22} y={y - 3} textAnchor="end" className="fill-accent font-medium tabular-nums">
        {inMillimetres(shown)}
      </text>
    </svg>
  );
}

/**
 * Determines which levels have space for their names. Names that would overlap those of the new level or of
 * the level below are hidden.
 */
function levelsWithRoom(
  levels: readonly RevitLevel[],
  yOf: (elevation: number) => number,
  newY: number,
): readonly { readonly level: RevitLevel; readonly hasText: boolean }[] {
  let last = Number.POSITIVE_INFINITY;
  return levels.map((level) => {
    const y = yOf(level.elevation_m);
    const isBesideNew = newY - y >= 2 * TEXT_HEIGHT || y - newY >= TEXT_HEIGHT;
    const hasText = isBesideNew && last - y >= 2 * TEXT_HEIGHT;
    if (hasText) last = y;
    return { level, hasText };
  });
}

function LevelLine({
  level: { name, elevation_m },
  y,
  hasText,
}: {
  readonly level: RevitLevel;
  readonly y: number;
  readonly hasText: boolean;
}) {
  const end = STRIP.width - 8 - 2 * HEAD;
  return (
    <g className="fill-ink-2 stroke-ink-3">
      <line x1={8} x2={end} y1={y} y2={y} strokeDasharray="8 3 2 3" />
      <path d={`M${end} ${y}l${HEAD} ${-HEAD}l${HEAD} ${HEAD}l${-HEAD} ${HEAD}z`} className="fill-canvas" />
      {hasText && (
        <>
          <text x={10} y={y - 3} className="stroke-none">
            {name}
          </text>
          <text x={10} y={y + 10} className="fill-ink-3 stroke-none tabular-nums">
            {inMillimetres(elevation_m)}
          </text>
        </>
      )}
    </g>
  );
}
