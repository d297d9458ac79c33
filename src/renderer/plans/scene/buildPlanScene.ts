import type { PlanDocument, PlanElement, PlanPoint, PlanStory, ViewDrawing } from '../../../shared/cad/plan';
import { MergedOutlines } from '../../../shared/geometry/mergedOutlineEdges';
import type {
  ElementLookup,
  MillimetreFactor,
  PlanBucket,
  PlanClass,
  PlanDrawable,
  PlanScene,
  PlanStyleMaps,
  SceneFilter,
  Segment,
} from '../planTypes';
import { annotationDrawables } from './annotationDrawables';
import { cachedDrawing } from './cachedDrawing';
import { planClassOf } from './classify';
import type { ElementDrawing } from './ElementDrawing';
import { elementDrawables } from './elementDrawables';
import { missingPartDot, missingPartPoint, openingGap, openingSymbol, openingSymbolLines } from './openings';
import { planStyleMaps } from './planStyleMaps';
import { primitiveDrawables } from './primitiveDrawables';
import { type DrawLevel, MARGIN, ONE_LEVEL, SceneBuilder } from './SceneBuilder';
import { BLACK } from './styles';

const FALLBACK_STORY: PlanStory = { index: 0, name: 'Story', level: 0, height: 3 };
const FALLBACK_SCALE = 100;
/** Maximum number of edges per drawable, because each drawable is prepared for drawing in one step. */
const MAX_EDGES = 2000;

/** Draw levels for elements without a level of their own. */
const DRAW_LEVEL_DEFAULTS: Readonly<Record<PlanBucket, number>> = {
  zones: 6,
  below: 7,
  cutFills: 7,
  cutLines: 7,
  openings: 7,
  overhead: 7,
  regions: 9,
  annotations: 9,
  stamps: 9,
};

/** Builds the floor plan of a story. A `scale` above 0 replaces that of the story: 100 means 1:100. */
export function buildPlanScene(
  document: PlanDocument,
  storyIndex: number,
  maps: PlanStyleMaps,
  filter: SceneFilter = {},
  scale = 0,
): PlanScene {
  const story = storyOf(document, storyIndex, maps);
  const mmToMetres = paperScale(story, scale);
  const ready = Object.keys(filter).length === 0 ? readyScenes.get(document) : undefined;
  if (ready?.maps === maps && ready.scene.story === story && ready.mmToMetres === mmToMetres) {
    return ready.scene;
  }
  const plan = new StoryPlan(document, story, maps, filter, mmToMetres);
  for (const _ of plan.draw());
  return plan.finish();
}

interface ReadyScene {
  readonly maps: PlanStyleMaps;
  readonly mmToMetres: MillimetreFactor;
  readonly scene: PlanScene;
}

const readyScenes = new WeakMap<PlanDocument, ReadyScene>();

/** Builds a story in steps. Afterwards, `buildPlanScene` returns the finished scene immediately. */
export function* planSceneSteps(document: PlanDocument, storyIndex: number): Generator<void, PlanScene> {
  const maps = planStyleMaps(document);
  const story = storyOf(document, storyIndex, maps);
  const mmToMetres = paperScale(story);
  const plan = new StoryPlan(document, story, maps, {}, mmToMetres);
  yield* plan.draw();
  const scene = plan.finish();
  readyScenes.set(document, { maps, mmToMetres, scene });
  return scene;
}

function storyOf({ stories }: PlanDocument, index: number, { storyByIndex }: PlanStyleMaps): PlanStory {
  return storyByIndex.get(index) ?? stories[0] ?? FALLBACK_STORY;
}

const paperScale = ({ viewScale = 0 }: PlanStory, scale = 0): MillimetreFactor =>
  ([scale, viewScale].find((known) => known > 0) ?? FALLBACK_SCALE) / 1000;

/** Kinds of views that are sheets of paper. Their coordinates are metres on the sheet. */
export const SHEET_KINDS: readonly string[] = ['Layout', 'MasterLayout'];

/** Builds the drawing of a view that is not a floor plan, such as a section, a worksheet or a layout. */
export function buildViewScene(view: ViewDrawing, maps: PlanStyleMaps, filter: SceneFilter = {}): PlanScene {
  const { kind, name, scale, bounds } = view;
  const mmToMetres = scale / 1000;
  // Pen weights and margins are made for floor plans. A layout is a hundred times smaller, so they are scaled
  // down.
  const size = (scale || FALLBACK_SCALE) / FALLBACK_SCALE;
  const styles = {
    ...maps,
    penWeight: (...pen: Parameters<typeof maps.penWeight>) => maps.penWeight(...pen) * size,
  };
  const scene = new SceneBuilder();
  for (const element of view.elements) {
    const { primitives } = element;
    if (isFiltered(element, filter) || !primitives?.length) continue;
    const drawing = cachedDrawing(element, maps, ['view', mmToMetres], (into) =>
      primitiveDrawables(into, element, primitives, mmToMetres, styles),
    );
    scene.add(drawing);
  }
  const frame = bounds && { minX: bounds.xMin, minY: bounds.yMin, maxX: bounds.xMax, maxY: bounds.yMax };
  return scene.build(
    { index: -1, name, level: 0, height: 0, viewScale: scale },
    { frame: frame ?? undefined, isSheet: SHEET_KINDS.includes(kind), margin: MARGIN * size },
  );
}

function isFiltered({ guid }: PlanElement, { hidden, isolated }: SceneFilter): boolean {
  return hidden?.has(guid) === true || isolated?.has(guid) === false;
}

/** Builds the floor plan of one story. */
class StoryPlan {
  readonly #story: PlanStory;
  readonly #maps: PlanStyleMaps;
  readonly #filter: SceneFilter;
  readonly #mmToMetres: MillimetreFactor;
  readonly #isRevit: boolean;
  /** In drawing order. */
  readonly #elements: readonly PlanElement[];
  readonly #byGuid: ElementLookup;
  /** Elements that have a tag on this story. */
  readonly #tagged: ReadonlySet<string>;
  readonly #classes = new Map<string, PlanClass>();
  readonly #scene = new SceneBuilder();
  readonly #outlines = new MergedOutlines();

  constructor(
    { app, elements }: PlanDocument,
    story: PlanStory,
    maps: PlanStyleMaps,
    filter: SceneFilter,
    mmToMetres: MillimetreFactor,
  ) {
    this.#story = story;
    this.#maps = maps;
    this.#filter = filter;
    this.#mmToMetres = mmToMetres;
    this.#isRevit = app === 'revit';
    this.#elements = [...elements].sort((a, b) => a.drawIndex - b.drawIndex);
    this.#byGuid = lookupFor(elements, story);
    this.#tagged = new Set(
      elements.flatMap(({ annotation, story: home }) =>
        annotation?.kind === 'tag' && home === story.index ? (annotation.tagged ?? []) : [],
      ),
    );
  }

  *draw(): Generator<void> {
    const showsZoneDots = !this.#isRevit && this.#elements.some(({ missingPart }) => missingPart);
    for (const element of this.#elements) {
      if (element.opening || this.#isSuppressed(element) || isFiltered(element, this.#filter)) continue;
      const planClass = planClassOf(element, this.#story);
      if (!planClass) continue;
      this.#classes.set(element.guid, planClass);
      this.#addElement(element, planClass);
      if (showsZoneDots) this.#addZoneDot(element);
      yield;
    }
    // Drawn last, because an opening is visible only if its wall is cut.
    for (const element of this.#elements) {
      const { opening, layer } = element;
      if (!opening || this.#maps.hiddenLayers.has(layer) || isFiltered(element, this.#filter)) continue;
      this.#addOpening(element, this.#byGuid.get(opening.owner ?? ''));
      yield;
    }
    this.#addOutlines();
    yield;
  }

  finish(): PlanScene {
    return this.#scene.build(this.#story);
  }

  #isSuppressed({ layer, hiddenInView }: PlanElement): boolean {
    return this.#maps.hiddenLayers.has(layer) || (hiddenInView === true && !this.#filter.showHiddenInView);
  }

  #isAtHome(element: PlanElement): boolean {
    return element.story === this.#story.index;
  }

  #addElement(element: PlanElement, planClass: PlanClass): void {
    const { missingPart, object, box, primitives, annotation } = element;
    const maps = this.#maps;
    const mmToMetres = this.#mmToMetres;
    const isAtHome = this.#isAtHome(element);
    const tagged = this.#tagged.has(element.guid);
    this.#add(element, [planClass, mmToMetres, isAtHome, tagged], (into) => {
      const place = missingPart && (object?.origin ?? (box && centreOf(box)));
      if (place) missingPartDot(into, place, maps.penColor(object?.pen), 'below', mmToMetres);
      else if (primitives?.length && isAtHome)
        primitiveDrawables(into, element, primitives, mmToMetres, maps);
      else if (annotation) annotationDrawables(into, element, annotation, mmToMetres, maps);
      else elementDrawables(into, element, { planClass, maps, mmToMetres, tagged });
    });
  }

  /** Adds a dot to a zone whose stamp uses a missing library part. Otherwise nothing would show the zone. */
  #addZoneDot(element: PlanElement): void {
    const { guid, zone, primitives } = element;
    if (!zone || !this.#isAtHome(element) || !primitives?.length) return;
    if (primitives.some(({ k }) => k === 'text')) return;
    const level = this.#levelOf(element);
    this.#scene.on(level('zones')).zones.push({ kind: 'dot', element: guid, at: zone.stamp, color: BLACK });
  }

  #addOpening(element: PlanElement, owner: PlanElement | undefined): void {
    const { primitives, symbol, planRep, missingPart } = element;
    const isAtHome = this.#isAtHome(element);
    // A wall can extend through several stories, each with its own openings.
    if (!isAtHome && planClassOf(element, this.#story) !== 'cut') return;
    const isInCut = owner !== undefined && this.#classOfOwner(owner) === 'cut';
    const maps = this.#maps;
    const mmToMetres = this.#mmToMetres;
    if (symbol?.length) {
      if (!isInCut && (owner || !planRep)) return;
      this.#add(element, ['symbol'], (into) => openingSymbolLines(into, element, maps));
      return;
    }
    if (!isInCut) return;
    this.#add(element, [owner, mmToMetres, isAtHome], (into) => {
      const place = missingPart && missingPartPoint(element, owner);
      if (place) missingPartDot(into, place, [0.35, 0.35, 0.35], 'openings', mmToMetres);
      else if (primitives?.length && isAtHome) {
        primitiveDrawables(into, element, primitives, mmToMetres, maps);
        openingGap(into, element, owner);
      } else openingSymbol(into, element, owner, maps);
    });
  }

  /**
   * Returns the plan class of the wall that contains an opening, or null if the opening must not be drawn. A
   * wall hidden by the filter keeps its doors; a wall on a hidden layer, or hidden in the view, doesn't.
   */
  #classOfOwner(owner: PlanElement): PlanClass | null {
    const ownerClass = this.#classes.get(owner.guid);
    if (ownerClass) return ownerClass;
    const isLeftOut = isFiltered(owner, this.#filter) && !this.#isSuppressed(owner);
    return isLeftOut ? planClassOf(owner, this.#story) : null;
  }

  #add(element: PlanElement, dependencies: readonly unknown[], draw: (into: ElementDrawing) => void): void {
    const drawing = cachedDrawing(element, this.#maps, dependencies, draw);
    this.#scene.add(drawing, this.#levelOf(element));
    const level = element.drawIndex;
    for (const { ring, group } of drawing.cuts) {
      this.#outlines.add({ ring, group, level, element: element.guid });
    }
  }

  /**
   * Returns the draw level of an element. Revit plans have no draw levels. An opening is drawn at least on
   * the level of its wall.
   */
  #levelOf({ drawIndex, opening }: PlanElement): DrawLevel {
    if (this.#isRevit) return ONE_LEVEL;
    const ofOwner = opening?.owner ? (this.#byGuid.get(opening.owner)?.drawIndex ?? 0) : 0;
    const level = Math.max(drawIndex, ofOwner);
    return (bucket) => level || DRAW_LEVEL_DEFAULTS[bucket];
  }

  #addOutlines(): void {
    const levels = new Map<number, Segment[]>();
    for (const edge of this.#outlines.edges()) {
      const level = this.#isRevit ? 0 : edge.level || DRAW_LEVEL_DEFAULTS.cutLines;
      const edges = levels.get(level) ?? [];
      if (edges.length === 0) levels.set(level, edges);
      edges.push(edge);
    }
    for (const [level, all] of levels) {
      const outlines: PlanDrawable[] = [];
      for (let from = 0; from < all.length; from += MAX_EDGES) {
        const edges = all.slice(from, from + MAX_EDGES);
        outlines.push({ kind: 'edges', element: '', edges, color: BLACK, weight: 0.35 });
      }
      const { cutLines } = this.#scene.on(level);
      if (this.#isRevit) cutLines.push(...outlines);
      else cutLines.unshift(...outlines);
    }
  }
}

/** Maps GUIDs to elements. For an element with copies on several stories, the copy on this story is used. */
function lookupFor(elements: readonly PlanElement[], story: PlanStory): ElementLookup {
  const byGuid = new Map<string, PlanElement>();
  for (const element of elements) {
    if (!byGuid.has(element.guid) || element.story === story.index) byGuid.set(element.guid, element);
  }
  return byGuid;
}

function centreOf({ xMin, yMin, xMax, yMax }: NonNullable<PlanElement['box']>): PlanPoint {
  return { x: (xMin + xMax) / 2, y: (yMin + yMax) / 2 };
}
