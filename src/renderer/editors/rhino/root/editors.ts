import { toast } from 'sonner';
import { Notice, Owner, type Stop } from '../../../../shared/lifecycle';
import type { DocumentTab } from '../../../app/tabs/EditorTabsStore';
import type { ReadonlyStore } from '../../../kit/readonlyStore';
import { releaseDrawing } from '../../../models/disposeObjectTree';
import { mainElements } from '../../../models/elements/mainElements';
import { mountedHandle, tabEditors } from '../../kit/tabEditors';
import type { RhinoViewportEngine, SavedViews } from '../canvas/RhinoViewportEngine';
import { rhinoViewCPlanes } from '../canvas/viewPresets';
import { createCommands } from '../commands/createCommands';
import { RhinoCommandRunner } from '../commands/RhinoCommandRunner';
import type { RhinoCommandContext, RhinoEditor, RhinoSceneRefs } from '../editorTypes';
import { createRhinoEdits } from '../edits/createRhinoEdits';
import type { DrawnModel } from '../scene/DrawnModel';
import { identityFrame, isSameUnit } from '../scene/frame';
import { queuedLines } from '../scene/queuedLines';
import { SnapFinder } from '../snaps/RhinoSnapFinder';
import { createRhinoDocStore } from '../store/createRhinoDocStore';
import { isSelectableInRhino, rhinoVisibilityFilter } from '../store/visibility';
import { type FollowedDocument, followDocument } from './followDocument';
import { mirrorSelection } from './mirrorSelection';
import { type OpenedInRhino, openInRhino } from './openInRhino';

export interface RhinoTabEditor extends RhinoEditor, Pick<FollowedDocument, 'load' | 'reload'> {
  readonly opened: ReadonlyStore<OpenedInRhino>;
  /** Returns the drawn document, or null until it can be drawn. */
  drawn(): DrawnModel | null;
  /** Draws the document in the given views. The returned function detaches them. */
  bindEngine(engine: RhinoViewportEngine): Stop;
  /** Returns the camera positions from the last time the tab was shown. */
  savedViews(): SavedViews | null;
  /** Selects the objects for which the tab was opened, once per request. */
  selectWanted(data: DocumentTab['data']): void;
  focusCommandInput(): void;
  /** Does what Enter does in the command line: submits its text, answers the running command or repeats the last. */
  pressEnter(): void;
  readonly end: Stop;
}

const NOTHING: RhinoSceneRefs = { layered: null, wires: null, frame: identityFrame };

function createRhinoEditor(src: string): RhinoTabEditor {
  const owner = new Owner(`Rhino viewer of ${src}`);
  const store = createRhinoDocStore(src);
  const state = () => store.getState();
  const edits = createRhinoEdits(store);
  owner.own(edits.end);
  const plane = () => rhinoViewCPlanes[state().activeView];
  const runner = new RhinoCommandRunner(
    (next) => state().setRunner(next),
    () => state().catalog?.unit_scale_m,
    plane,
  );
  owner.own(() => runner.cancel());
  const snaps = new SnapFinder(async (ids) => {
    const answer = await dolva.rhino.snaps(src, ids);
    return answer.status === 'ok' ? (answer.result.objects ?? []) : [];
  });

  const sceneChanged = new Notice();
  const engineChanged = new Notice();
  let engine: RhinoViewportEngine | null = null;
  let savedViews: SavedViews | null = null;
  const input = mountedHandle<HTMLInputElement>();
  let wanted: DocumentTab['data'];
  /**
   * Frame of the model to which the cameras were last fitted. A reloaded model with the same frame keeps the
   * cameras.
   */
  let fitted: string | null = null;

  function zoomTo(ids?: Iterable<string>): void {
    const drawn = document.drawn();
    if (!drawn || !engine) return;
    const box = drawn.wires.box(ids);
    if (ids) engine.fit(box);
    else {
      const faces = drawn.layered.visibleBox();
      engine.fitAll(faces ? box.union(faces) : box);
    }
  }

  /** Shows a newly opened model without objects that lie far from the rest. */
  function zoomToMain({ layered, wires }: DrawnModel): void {
    const surfaces = layered.elements.filter(({ visible }) => visible);
    engine?.fitAll(mainElements([...surfaces, ...wires.shown]).box);
  }

  function show(): void {
    const drawn = document.drawn();
    if (drawn) {
      const isShown = rhinoVisibilityFilter(state());
      drawn.layered.setFilter(({ id }) => isShown(id));
      drawn.wires.setFilter(isShown);
      drawn.wires.setQueuedLines(queuedLines(state().pending, drawn.wires.wires, drawn.frame));
      highlight(drawn);
    }
    engine?.requestRender();
  }

  function highlight({ layered, wires }: DrawnModel): void {
    const { selected, hovered } = state();
    layered.setHighlight(selected, hovered);
    wires.setHighlight(selected, hovered);
  }

  function draw(): void {
    const drawn = document.drawn();
    // Filters are applied before the cameras are fitted, because only visible objects count.
    show();
    if (engine) {
      engine.models.clear();
      engine.wires.clear();
      if (drawn) {
        engine.models.add(drawn.layered.root);
        engine.wires.add(drawn.wires.root);
        const place = JSON.stringify(drawn.frame);
        engine.frame = drawn.frame;
        if (fitted !== place) zoomToMain(drawn);
        fitted = place;
      }
      engine.invalidateLook();
    }
    sceneChanged.emit();
  }

  const opened = openInRhino(src);
  const document = followDocument(store, snaps, draw);
  owner.own(document.end);
  owner.own(
    store.subscribe((next, before) => {
      const changes = (
        ['tier', 'objects', 'catalog', 'localHiddenLayers', 'optimisticHidden', 'pending'] as const
      ).some((key) => next[key] !== before[key]);
      // Marks the document as open. If the user closes Rhino later, the "Opening" message must not reappear.
      if (next.tier === 'live' && before.tier !== 'live') opened.getState().markOpen();
      // The points that the user has picked so far are in the old unit.
      const [unit, unitBefore] = [next, before].map(({ catalog }) => catalog?.unit_scale_m);
      if (runner.running && unit && unitBefore && !isSameUnit(unit, unitBefore)) {
        runner.cancel();
        toast.message('The unit of the model has changed in Rhino. Start the command again.');
      }
      if (changes) show();
      else if (next.selected !== before.selected || next.hovered !== before.hovered) {
        const drawn = document.drawn();
        if (drawn) highlight(drawn);
        if (next.selected === before.selected) engine?.requestHint();
        else engine?.requestRender();
      }
    }),
  );

  const { select, end: endMirroring } = mirrorSelection(store);
  owner.own(endMirroring);

  const context: RhinoCommandContext = {
    runner,
    select,
    edit: edits.run,
    now: edits.now,
    undo: () => (runner.asks ? runner.inOrder(() => runner.undo()) : edits.undo()),
    undoEdit: edits.undo,
    redo: () => (runner.asks ? undefined : edits.redo()),
    save: edits.save,
    plane,
    selection: () => [...state().selected],
    linesOf: (ids) => document.drawn()?.linesOf(ids) ?? [],
    zoomExtents: () => zoomTo(),
    zoomSelected: () => zoomTo(state().selected),
    selectAll: () => select([...state().objects.keys()].filter(rhinoVisibilityFilter(state()))),
  };

  return {
    src,
    store,
    edits,
    runner,
    context,
    snaps,
    sceneChanged,
    engineChanged,
    commands: createCommands(store, context),
    load: document.load,
    reload: document.reload,
    opened,
    scene: () => document.drawn() ?? NOTHING,
    engine: () => engine,
    drawn: document.drawn,
    savedViews: () => savedViews,
    bindEngine(shown) {
      engine = shown;
      draw();
      engineChanged.emit();
      return () => {
        savedViews = shown.savedViews;
        // The next views use a different renderer, so the resources of this one are released.
        const drawn = document.drawn();
        if (drawn) for (const { root } of [drawn.layered, drawn.wires]) releaseDrawing(root);
        engine = null;
        engineChanged.emit();
      };
    },
    selectWanted(data) {
      if (data === wanted) return;
      wanted = data;
      const ids: readonly unknown[] = Array.isArray(data?.select) ? data.select : [];
      const known = ids.filter((id) => typeof id === 'string').filter(isSelectableInRhino(state()));
      if (known.length > 0) state().setSelected(known);
    },
    focusCommandInput: () => input.now()?.focus(),
    pressEnter: () => input.now()?.form?.requestSubmit(),
    bindCommandInput: input.bind,
    end: owner.end,
  };
}

export const rhinoEditors = tabEditors(createRhinoEditor);
