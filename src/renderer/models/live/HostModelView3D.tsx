import { useEffect, useEffectEvent, useImperativeHandle, useLayoutEffect, useMemo, useRef } from 'react';
import { useStore } from 'zustand';
import { createStore } from 'zustand/vanilla';
import { openAppName } from '../../app/files/OpenInAppButton';
import { ViewerStatePanel } from '../../app/tabs/ViewerStatePanel';
import { cn } from '../../kit/cn';
import { BusyRing } from '../../kit/loading/BusyRing';
import { ErrorState } from '../../kit/loading/states';
import { boxSelectMode } from '../../kit/marquee';
import type { ModelViewport } from '../scene/ModelViewport';
import { ModelStatePanel, type ModelTexts } from '../viewer/ModelStatePanel';
import { useModelViewport } from '../viewer/useModelViewport';
import { usePicking } from '../viewer/usePicking';
import { elementFilter } from './elementFilter';
import type { HostModel, HostModelState } from './HostModel';
import { hostPointAt, screenYOfHeight } from './hostPoints';
import type { HostModelLoad, HostModelView3DProps, StoryFilter } from './hostViewTypes';
import { ifcGuidCodec, tagsOf } from './idCodec';
import { SelectionMarquee } from './SelectionMarquee';
import { useHostModel } from './useHostModel';
import { useSelectionBox } from './useSelectionBox';

/** State that is used while there is no model. */
const nothing = createStore<HostModelState>(() => ({
  load: { phase: 'preparing' },
  updating: null,
  updateError: null,
  changes: 0,
}));
const NO_IDS: readonly string[] = [];

/** Shows the live 3D model of a document that is open in a CAD program. */
export function HostModelView3D(props: HostModelView3DProps) {
  const { src, app = 'archicad', idCodec = ifcGuidCodec, enabled, visible, refreshToken = 0 } = props;
  const { storyFilter = null, hidden, isolated, selected = NO_IDS, areaSelect = false, boxMode } = props;
  const { visualStyle = 'shaded', detailLevel = 'Fine', zoomSensitivity } = props;
  const surface = useRef<HTMLElement>(null);
  const { viewport, failed, paper } = useModelViewport(surface, zoomSensitivity);
  const host = useHostModel(viewport, { src, app, enabled, refreshToken });
  const { load, updating, updateError, changes } = useStore(host?.state ?? nothing);
  const shown = load.phase === 'ready' ? load.model : null;
  const scene = shown?.scene ?? null;

  usePlacedModel(viewport, host);
  const filter = useMemo(
    () => elementFilter({ storyFilter, hidden, isolated }, idCodec),
    [storyFilter, hidden, isolated, idCodec],
  );
  useLayoutEffect(() => {
    scene?.setFilter(filter);
    viewport?.requestRender();
  }, [viewport, scene, filter]);
  const hasElements = shown !== null && !shown.isEmpty;
  useFitting(viewport, host, hasElements, storyFilter, visible);

  useLayoutEffect(() => {
    scene?.setVisualStyle(visualStyle, detailLevel !== 'Coarse', paper || undefined);
    viewport?.requestRender();
  }, [viewport, scene, visualStyle, detailLevel, paper]);

  const { box, taken } = useSelectionBox(viewport, scene, {
    enabled: areaSelect,
    modeOf: boxMode ?? boxSelectMode,
    onStart: () => props.onHover?.(null),
    onTake: (tags, additive) =>
      props.onPickMany?.(
        tags.flatMap((tag) => idCodec.fromModel(tag) ?? []),
        additive,
      ),
  });
  const hostId = (tag: string | null) => tag && idCodec.fromModel(tag);
  usePicking(viewport, scene, {
    onPick: (tag, additive) => props.onPick?.(hostId(tag), additive),
    onHover: (tag) => props.onHover?.(hostId(tag)),
    hovers: true,
    ...(areaSelect && { cursor: 'crosshair' }),
  });

  const selection = useMemo(() => tagsOf(idCodec, selected), [idCodec, selected]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: patches add elements that may be selected.
  useLayoutEffect(() => {
    scene?.setHighlight(selection, taken);
    viewport?.requestRender();
  }, [viewport, scene, selection, taken, changes]);

  // Must run before `onReadyChange`, so that no listener compares the revision of the previous export.
  const tellShown = useEffectEvent((revision: string | null) => props.onShown?.(revision));
  useEffect(() => {
    if (shown) tellShown(shown.prepared.revision ?? null);
  }, [shown]);
  const tellReady = useEffectEvent((ready: boolean) => props.onReadyChange?.(ready));
  useEffect(() => {
    tellReady(hasElements);
    return () => tellReady(false);
  }, [hasElements]);
  const status = shown ? 'loaded' : load.phase === 'blocked' ? 'failed' : 'loading';
  const tellLoad = useEffectEvent((now: HostModelLoad) => props.onLoadChange?.(now));
  useEffect(() => {
    tellLoad(status);
    return () => tellLoad('loading');
  }, [status]);
  const tellView = useEffectEvent(() => props.onViewChange?.());
  useEffect(() => viewport?.onRender(() => tellView()), [viewport]);

  useImperativeHandle(props.ref, () => {
    const current = () => host?.shown?.scene ?? null;
    return {
      fit: () => viewport?.fitOnRequest(),
      setSideView: (side) => viewport?.setSide(side),
      pickPoint: (x, y) => viewport && hostPointAt(viewport, current(), idCodec, x, y),
      screenYOf: (height) => viewport && screenYOfHeight(viewport, height),
      categories: () =>
        (current()?.elements ?? []).flatMap(({ id: tag, ref }) => {
          const id = idCodec.fromModel(tag);
          return id === null ? [] : [{ id, category: ref.type }];
        }),
      async capturePng() {
        if (!viewport) throw new Error('The 3D view is not ready');
        return viewport.capturePng();
      },
      async captureForRender() {
        if (!viewport) throw new Error('The 3D view is not ready');
        return viewport.captureForRender();
      },
      screenBoundsOf(ids) {
        if (!viewport) return null;
        const { activeCamera, canvas } = viewport;
        const { clientWidth, clientHeight } = canvas;
        return current()?.screenBounds(activeCamera, tagsOf(idCodec, ids), clientWidth, clientHeight) ?? null;
      },
      reload: () => host?.reload(),
      tryAgain: async () => host?.tryAgain(),
      refresh: async () => host?.refresh(),
      async applyPatch(patch) {
        const toTags = (ids: readonly string[]) => ids.map((id) => idCodec.toModel(id) ?? id);
        const { ids, empty, removed } = patch;
        const known = { ids: toTags(ids), empty: toTags(empty), removed: toTags(removed) };
        return host?.applyPatch({ ...patch, ...known }) ?? null;
      },
    };
  }, [viewport, host, idCodec]);

  return (
    <div className="absolute inset-0 overflow-hidden bg-canvas">
      <section ref={surface} aria-label="3D view" className="absolute inset-0" />
      {box && (
        <SelectionMarquee box={box} mode={(boxMode ?? boxSelectMode)(box)} isArchicadLook={!!boxMode} />
      )}
      <div className="absolute inset-0 empty:hidden">
        {failed ? (
          <ErrorState title="WebGL is not available">
            3D models are drawn with it. Your graphics driver may need an update.
          </ErrorState>
        ) : host ? (
          <ModelStatePanel
            src={src}
            state={load}
            texts={textsOf(openAppName(src, app))}
            onRetry={() => host.retry()}
            onLoadAnyway={() => host.load({ loadAnyway: true })}
          />
        ) : (
          <ViewerStatePanel loading message="Waiting for the floor plan…" />
        )}
      </div>
      <Notes updating={updating} error={updateError} warnings={shown?.model.warnings ?? NO_IDS} />
    </div>
  );
}

/** Draws the model, and restores the camera position from when the view was last closed. */
function usePlacedModel(viewport: ModelViewport | null, host: HostModel | null): void {
  useLayoutEffect(() => {
    if (!viewport || !host) return;
    viewport.container.add(host.root);
    viewport.viewedModel = () => host.shown?.scene ?? null;
    if (host.cameraPlace) viewport.place = host.cameraPlace;
    const stop = host.state.subscribe(viewport.requestRender);
    return () => {
      stop();
      host.cameraPlace = host.fittedStory !== null && viewport.mode === '3d' ? viewport.place : null;
      viewport.container.remove(host.root);
      viewport.viewedModel = () => null;
    };
  }, [viewport, host]);
}

/**
 * Fits the camera to the model when its first elements become visible, and again when the story filter changes.
 */
function useFitting(
  viewport: ModelViewport | null,
  host: HostModel | null,
  hasElements: boolean,
  storyFilter: StoryFilter | null,
  visible: boolean,
): void {
  const story = storyFilter ? `${storyFilter.ifcId} ${storyFilter.name}` : '';
  useLayoutEffect(() => {
    if (!viewport || !host || !hasElements || !visible || host.fittedStory === story) return;
    host.fittedStory = story;
    viewport.fitMain();
  }, [viewport, host, hasElements, story, visible]);
}

interface NotesProps {
  readonly updating: string | null;
  readonly error: string | null;
  readonly warnings: readonly string[];
}

/** Shows the progress of an update, its error, and warnings about the model. */
function Notes({ updating, error, warnings }: NotesProps) {
  const pill = 'flex min-w-0 items-center gap-1.5 rounded-full bg-raised px-2.5 py-0.5 text-sm shadow-sm';
  return (
    <div className="pointer-events-none absolute top-3 right-3 flex max-w-80 flex-col items-end gap-1.5 *:pointer-events-auto *:max-w-full">
      {(updating ?? error) && (
        <p
          role="status"
          title={updating ?? error ?? undefined}
          className={cn(pill, !updating && 'text-danger')}
        >
          {updating && <BusyRing />}
          <span className="truncate">{updating ?? error}</span>
        </p>
      )}
      {warnings[0] && (
        <p title={warnings.join('\n')} className={cn(pill, 'text-warning')}>
          <span className="truncate">{warnings[0]}</span>
        </p>
      )}
    </div>
  );
}

const textsOf = (program: string): ModelTexts => ({
  preparing: `Exporting the 3D model from ${program}…`,
  reading: 'Reading the 3D model…',
  parsing: 'Loading 3D model…',
  subject: 'The 3D model',
  empty: () => ({
    title: 'No 3D elements',
    advice: `${program} exported no 3D elements. Check that the project has elements that are visible in 3D, then retry.`,
  }),
});
