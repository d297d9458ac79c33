import { useEffect, useReducer, useRef } from 'react';
import type { RhinoPoint } from '../../../../../shared/cad/rhino/document';
import { useRhino, useRhinoEngine, useRhinoState } from '../../editorContext';
import type { RhinoCamera, RhinoDisplaySettings, RhinoEngine, RhinoViewName } from '../../editorTypes';
import { rhinoToViewer, viewerToRhino } from '../../scene/frame';
import { RhinoCheckRow, RhinoNumberInput, RhinoSelect, RhinoTextInput } from '../../sidebar/kit/fields';
import { RhinoButton, RhinoPanelHint, RhinoPanelRow, RhinoPanelSection } from '../../sidebar/kit/frame';
import { rhinoDisplayModes } from '../../store/displaySettings';
import { PlacingButton } from './PlacingButton';

const PROJECTIONS = [
  { value: 'perspective', label: 'Perspective' },
  { value: 'parallel', label: 'Parallel' },
  { value: 'two-point', label: 'Two-Point Perspective', disabled: true },
] as const;

/** Shows the active view of this viewer. None of these settings are sent to Rhino. */
export function RhinoViewportPage() {
  const engine = useRhinoEngine();
  const name = useRhinoState(({ activeView }) => activeView);
  const settings = useRhinoState(({ display }) => display[name]);
  const mode = useRhinoState(({ modes }) => modes[name]);
  const setMode = useRhinoState((state) => state.setMode);
  const setDisplay = useRhinoState((state) => state.setDisplay);
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => engine?.subscribe(redraw), [engine]);
  const view = engine?.views.get(name);
  const camera = engine?.cameraOf(name);
  if (!engine || !view || !camera) return <RhinoPanelHint>The viewport is not ready.</RhinoPanelHint>;

  const change = (changes: Partial<RhinoDisplaySettings>) => setDisplay(name, changes);
  return (
    <>
      <RhinoPanelSection title="Viewport">
        <RhinoPanelRow label="Title">
          <RhinoTextInput
            label="Title"
            value={settings.title}
            onCommit={(text) => text.trim() !== '' && change({ title: text.trim() })}
          />
        </RhinoPanelRow>
        <RhinoPanelRow label="Width">{Math.round(view.rect.width)}</RhinoPanelRow>
        <RhinoPanelRow label="Height">{Math.round(view.rect.height)}</RhinoPanelRow>
        <RhinoPanelRow label="Projection">
          <RhinoSelect
            label="Projection"
            value={camera.parallel ? 'parallel' : 'perspective'}
            options={PROJECTIONS}
            onChange={(value) => engine.setProjection(name, value === 'parallel')}
          />
        </RhinoPanelRow>
        <RhinoPanelRow label="Display mode">
          <RhinoSelect
            label="Display mode"
            value={mode}
            options={rhinoDisplayModes.map(({ id, label }) => ({ value: id, label }))}
            onChange={(id) => setMode(name, id)}
          />
        </RhinoPanelRow>
        <RhinoCheckRow label="Locked" checked={settings.locked} onChange={(locked) => change({ locked })} />
      </RhinoPanelSection>
      <CameraSections {...{ name, engine, camera }} isLocked={settings.locked} />
      <Wallpaper settings={settings} onChange={change} />
    </>
  );
}

interface CameraSectionsProps {
  readonly name: RhinoViewName;
  readonly engine: RhinoEngine;
  readonly camera: RhinoCamera;
  readonly isLocked: boolean;
}

function CameraSections({ name, engine, camera, isLocked }: CameraSectionsProps) {
  const { frame } = useRhino().scene();
  const point = (of: 'position' | 'target', word: string) => {
    const at = viewerToRhino(frame, camera[of]);
    return (['X', 'Y', 'Z'] as const).map((axis, place) => (
      <RhinoPanelRow key={axis} label={`${axis} ${word}`}>
        <RhinoNumberInput
          label={`${axis} ${word}`}
          value={at[place] ?? null}
          disabled={isLocked}
          onCommit={(value) => {
            const [x, y, z] = at;
            const moved: RhinoPoint = [
              place === 0 ? value : x,
              place === 1 ? value : y,
              place === 2 ? value : z,
            ] as const;
            engine.setCamera(name, { [of]: rhinoToViewer(frame, moved) });
          }}
        />
      </RhinoPanelRow>
    ));
  };
  const place = (placing: 'camera' | 'target') => (
    <RhinoPanelRow label="Location">
      <PlacingButton placing={placing} label="Place…" waiting="Click a viewport…" disabled={isLocked} />
    </RhinoPanelRow>
  );
  return (
    <>
      <RhinoPanelSection title="Camera">
        <RhinoPanelRow label="Lens Length (mm)">
          <RhinoNumberInput
            label="Lens Length (mm)"
            digits={1}
            step={5}
            value={camera.parallel ? null : camera.lens}
            placeholder={camera.parallel ? 'Parallel' : undefined}
            disabled={camera.parallel}
            onCommit={(lens) => engine.setCamera(name, { lens: Math.max(1, lens) })}
          />
        </RhinoPanelRow>
        {point('position', 'Location')}
        <RhinoPanelRow label="Distance to Target">
          {(camera.position.distanceTo(camera.target) / frame.scale).toFixed(3)}
        </RhinoPanelRow>
        {place('camera')}
      </RhinoPanelSection>
      <RhinoPanelSection title="Target">
        {point('target', 'Target')}
        {place('target')}
      </RhinoPanelSection>
    </>
  );
}

interface WallpaperProps {
  readonly settings: RhinoDisplaySettings;
  onChange(changes: Partial<RhinoDisplaySettings>): void;
}

function Wallpaper({ settings: { wallpaper, wallpaperShow, wallpaperGray }, onChange }: WallpaperProps) {
  const picker = useRef<HTMLInputElement>(null);
  function take(file: File | undefined): void {
    if (!file) return;
    if (wallpaper !== '') URL.revokeObjectURL(wallpaper);
    onChange({ wallpaper: URL.createObjectURL(file) });
  }
  return (
    <RhinoPanelSection title="Wallpaper">
      <RhinoPanelRow label="Filename">
        <span className="flex-1 truncate">{wallpaper === '' ? '(none)' : 'Image'}</span>
        <RhinoButton aria-label="Choose a picture" onClick={() => picker.current?.click()}>
          …
        </RhinoButton>
        <input
          ref={picker}
          hidden
          type="file"
          accept="image/*"
          onChange={({ target }) => {
            take(target.files?.[0]);
            // Reset, so that choosing the same image again triggers the event.
            target.value = '';
          }}
        />
      </RhinoPanelRow>
      <RhinoCheckRow
        label="Show"
        checked={wallpaperShow}
        onChange={(isShown) => onChange({ wallpaperShow: isShown })}
      />
      <RhinoCheckRow
        label="Gray"
        checked={wallpaperGray}
        onChange={(isGray) => onChange({ wallpaperGray: isGray })}
      />
    </RhinoPanelSection>
  );
}
