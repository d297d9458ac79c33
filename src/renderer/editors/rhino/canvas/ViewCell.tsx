import { ChevronDown } from 'lucide-react';
import type { CSSProperties, PointerEvent, RefCallback } from 'react';
import { cn } from '../../../kit/cn';
import { Hint } from '../../../kit/controls/Tooltip';
import {
  DropdownMenu,
  DropdownMenuCheckboxItem,
  DropdownMenuContent,
  DropdownMenuTrigger,
} from '../../../kit/menus/Menu';
import { useRhinoEngine, useRhinoState, useRhinoStore } from '../editorContext';
import type { RhinoViewName } from '../editorTypes';
import { rhinoDisplayModes } from '../store/displaySettings';
import { RhinoSafeFrameOverlay } from './RhinoSafeFrameOverlay';
import type { PointerMarks, ViewPointer } from './ViewPointer';
import { viewBackground } from './viewBackground';

export interface ViewCellProps {
  readonly ref: RefCallback<HTMLElement>;
  readonly name: RhinoViewName;
  readonly marks: PointerMarks;
  readonly pointer: ViewPointer | null;
  /** The maximised view, or null if all four are shown. */
  readonly maximised: RhinoViewName | null;
  readonly onMaximise: (name: RhinoViewName | null) => void;
}

/**
 * A view with its background, title and selection marks. The model itself is drawn in a canvas that covers
 * all cells.
 */
export function ViewCell({ ref, name, marks, pointer, maximised, onMaximise }: ViewCellProps) {
  const { band, snap, typed } = marks;
  const settings = useRhinoState(({ display }) => display[name]);
  const isHidden = maximised !== null && maximised !== name;
  const isAlone = maximised === name;
  const isPicking = useRhinoState(({ runner, placing }) => runner.name !== null || placing !== null);
  const { wallpaper, wallpaperShow, wallpaperGray } = settings;

  function onPointerDown(event: PointerEvent<HTMLElement>): void {
    if (pointer?.down(name, event)) event.currentTarget.setPointerCapture(event.pointerId);
  }

  return (
    <div hidden={isHidden} className={cn('relative min-h-0 min-w-0', isAlone && 'col-span-2 row-span-2')}>
      <section
        ref={ref}
        aria-label={name}
        data-rhino-view={name}
        className={cn('absolute inset-0 touch-none overflow-hidden', isPicking && 'cursor-crosshair')}
        style={{ background: viewBackground(settings) }}
        onPointerDown={onPointerDown}
        onPointerMove={(event) => pointer?.move(name, event)}
        onPointerUp={(event) => pointer?.up(name, event)}
        onPointerCancel={() => pointer?.cancel()}
        onPointerLeave={() => pointer?.leave()}
        onContextMenu={(event) => event.preventDefault()}
      >
        {wallpaper !== '' && wallpaperShow && (
          <img
            src={wallpaper}
            alt=""
            draggable={false}
            className={cn(
              'pointer-events-none absolute inset-0 size-full object-contain',
              wallpaperGray && 'grayscale',
            )}
          />
        )}
        <SafeFrame name={name} />
        {band?.view === name && <Band {...band} />}
        {snap?.view === name && (
          <span
            className="pointer-events-none absolute z-10 size-2 -translate-1/2 border border-[#ff5a1f]"
            style={{ left: snap.x, top: snap.y }}
          >
            <span className="absolute top-1.5 left-2.5 text-[#ff5a1f] text-xs leading-none">{snap.kind}</span>
          </span>
        )}
        {typed?.view === name && (
          <span
            role="status"
            className="pointer-events-none absolute bottom-3 left-1/2 z-10 -translate-x-1/2 rounded-sm border bg-raised px-2 py-0.5 text-ink text-sm tabular-nums"
          >
            {typed.text}
          </span>
        )}
      </section>
      <ViewTitle name={name} title={settings.title} onMaximise={() => onMaximise(isAlone ? null : name)} />
    </div>
  );
}

function SafeFrame({ name }: Pick<ViewCellProps, 'name'>) {
  const settings = useRhinoState(({ safeFrame }) => safeFrame);
  const rect = useRhinoEngine()?.views.get(name)?.rect;
  if (!settings?.enabled || !rect || (settings.perspective_only && name !== 'Perspective')) return null;
  return <RhinoSafeFrameOverlay settings={settings} width={rect.width} height={rect.height} />;
}

interface ViewTitleProps {
  readonly name: RhinoViewName;
  readonly title: string;
  /** Called to maximise the view, or to show all four again. */
  readonly onMaximise: () => void;
}

function ViewTitle({ name, title, onMaximise }: ViewTitleProps) {
  const isActive = useRhinoState(({ activeView }) => activeView === name);
  const mode = useRhinoState(({ modes }) => modes[name]);
  const { setActiveView, setMode } = useRhinoStore().getState();
  const look = cn(
    'flex h-5 items-center rounded-sm px-1.5 text-xs',
    isActive ? 'bg-[#2f6fdb] text-white' : 'bg-raised/80 text-ink-2 hover:text-ink',
  );
  return (
    // Placed outside the view, because the view captures every pointer that is pressed in it.
    <div className="absolute top-1 left-1 z-10 flex gap-px">
      <Hint content="Double-click to maximise" side="bottom">
        <button
          type="button"
          aria-pressed={isActive}
          className={look}
          onClick={() => setActiveView(name)}
          onDoubleClick={onMaximise}
        >
          {title}
        </button>
      </Hint>
      <DropdownMenu>
        <DropdownMenuTrigger aria-label={`${name} display mode`} className={cn(look, 'px-0.5')}>
          <ChevronDown aria-hidden="true" className="size-3" />
        </DropdownMenuTrigger>
        <DropdownMenuContent align="start">
          {rhinoDisplayModes.map(({ id, label }) => (
            <DropdownMenuCheckboxItem key={id} checked={id === mode} onSelect={() => setMode(name, id)}>
              {label}
            </DropdownMenuCheckboxItem>
          ))}
        </DropdownMenuContent>
      </DropdownMenu>
    </div>
  );
}

function Band({ x0, y0, x1, y1 }: NonNullable<PointerMarks['band']>) {
  const place: CSSProperties = {
    left: Math.min(x0, x1),
    top: Math.min(y0, y1),
    width: Math.abs(x1 - x0),
    height: Math.abs(y1 - y0),
  };
  const look = x1 >= x0 ? 'border-[#2f6fdb] bg-[#2f6fdb1a]' : 'border-[#2fa36b] border-dashed bg-[#2fa36b1a]';
  return <div className={cn('pointer-events-none absolute z-10 border', look)} style={place} />;
}
