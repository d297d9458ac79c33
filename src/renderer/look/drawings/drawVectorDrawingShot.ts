import type { PlanElement } from '../../../shared/cad/plan';
import { roundTo } from '../../../shared/geometry/roundTo';
import type { LegendEntry, LookShot, ShotElement, ShotResult } from '../../../shared/records/look';
import { LIGHT_PAPER } from '../../plans/draw/colours';
import { drawPlanScene } from '../../plans/draw/drawPlanScene';
import { fillElements } from '../../plans/draw/highlights';
import { type DrawingSurface, wholeCanvas } from '../../plans/draw/screen';
import type { PlanScene } from '../../plans/planTypes';
import { countsByType } from '../numbers';
import { drawShotOverlay } from '../shot/drawShotOverlay';
import {
  chooseTags,
  coversText,
  type ElementTag,
  untaggedNote,
  visibleElements,
} from '../shot/pickedElements';
import { shotCanvas } from '../shot/shotCanvas';
import { typeColours } from '../shot/typeColours';
import { fullName } from './chooseDrawing';
import { drawingFrame } from './drawingFrame';
import { kindLabel } from './listDrawings';
import type { DrawingEntry, DrawingSet } from './loadDrawingSet';
import { matchDrawingElements } from './matchDrawingElements';
import { type OpenDrawing, openDrawingSource } from './openDrawingSource';
import { pickDrawing } from './pickDrawing';

const TAG_THRESHOLD = { part: 0.0004, pixels: 3 };
const MAX_TYPES = 25;
const MAX_TEXT_LENGTH = 60;
const FOCUS_FILL = 'rgba(232,89,12,0.30)';
const FOCUS_LINE = 'rgb(232,89,12)';
/** Alpha value, appended to a hex colour to make it transparent. */
const THIN = '55';

/** Draws a shot of a plan or another drawing, and finds out which elements are visible in it. */
export async function drawVectorDrawingShot(
  set: DrawingSet,
  entry: DrawingEntry,
  shot: LookShot,
  number: number,
  width: number,
  height: number,
  refresh: boolean,
  notes: string[],
): Promise<ShotResult> {
  const drawing = await openDrawingSource(set, entry, refresh, notes);
  const { elements, inModelUnits, northUp, isLayered } = drawing;
  const { scene, focus, focusMissing, hiddenByFilter } = filterScene(drawing, shot, notes);
  const { style = 'shaded', zoom = 1 } = shot;
  if (style !== 'shaded' && style !== 'by_type') {
    notes.push(`style ${style} is for 3D shots; drawings are drawn as the app draws them`);
  }
  const { view, area } = drawingFrame(scene, elements, shot, focus, { width, height }, notes);

  const { canvas, context } = shotCanvas(width, height, 'No 2D canvas to draw on');
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, width, height);
  const surface = wholeCanvas(context, view, 1, LIGHT_PAPER);
  drawPlanScene(surface, scene, { selected: new Set() });
  const legend = style === 'by_type' ? [...fillTypes(surface, scene, drawing)] : [];
  if (focus.size > 0) {
    fillElements(surface, scene, focus, FOCUS_FILL, FOCUS_LINE);
    if (legend.length > 0) legend.push({ type: 'in focus', color: FOCUS_LINE });
  }

  const image = pickDrawing(scene, view, width, height, isLayered);
  const { guids } = image;
  const visible = visibleElements(image);
  const inFocus = new Set([...guids.keys()].filter((place) => focus.has(guids[place] ?? '')));
  const tags = chooseTags(image, visible, inFocus, shot, TAG_THRESHOLD);
  const seen = new Set(visible.map(({ element }) => guids[element]));
  const unseen = [...focus].filter((guid) => !seen.has(guid));
  if (unseen.length > 0) notes.push('some focus elements are outside this frame or covered by others');
  notes.push(...untaggedNote(visible.length, tags.length, shot));
  if (!inModelUnits) notes.push('a layout is drawn in paper units: no scale bar');

  const title = [
    `${kindLabel(entry.kind)} · ${fullName(entry)}`,
    ...(zoom === 1 ? [] : [`zoom ${zoom}`]),
    ...(focus.size > 0 ? [`${focus.size} in focus`] : []),
  ].join(' · ');
  const metresPerPixel = inModelUnits ? 1 / view.scale : 0;
  drawShotOverlay(context, {
    title: `${number}. ${title}`,
    tags,
    isCovering: (at) => coversText(image, at),
    ...(northUp && { north: 0 }),
    metresPerPixel,
    legend,
  });
  const { id, kind, name } = entry;
  return {
    shot: number,
    view: 'drawing',
    title,
    width,
    height,
    drawing: { id, kind, name },
    frame: {
      area: [area.minX, area.minY, area.maxX, area.maxY].map((side) => roundTo(side, 3)),
      units: 'm',
      ...(metresPerPixel > 0 && { metres_per_pixel: roundTo(metresPerPixel, 4) }),
    },
    // Before the elements, because the agent's model only gets the beginning of a long result.
    ...(notes.length > 0 && { notes }),
    elements: tags.map((tag) => describeElement(guids[tag.element] ?? '', tag, drawing)),
    visible_elements: visible.length,
    visible_by_type: countsByType(
      visible.map(({ element }) => elements.get(guids[element] ?? '') ?? {}),
      MAX_TYPES,
    ),
    hidden_by_filter: hiddenByFilter,
    ...(focusMissing.length > 0 && { focus_missing: focusMissing }),
    ...(unseen.length > 0 && { focus_not_visible: unseen }),
    ...(legend.length > 0 && { legend }),
    png: canvas.toDataURL('image/png'),
  };
}

/** Applies the filters of a shot. Returns the resulting scene and the elements in focus. */
function filterScene({ buildScene, elements }: OpenDrawing, shot: LookShot, notes: string[]) {
  const fullScene = buildScene();
  const drawn = [...new Set(fullScene.hits.map(({ element }) => element))].flatMap(
    (guid) => elements.get(guid) ?? [],
  );
  const { found: focus, unmatched: focusMissing } = matchDrawingElements(drawn, shot.focus ?? []);
  const match = (label: 'show_only' | 'hide') => {
    const entries = shot[label];
    if (!entries) return undefined;
    const { found, unmatched } = matchDrawingElements(drawn, entries);
    if (unmatched.length > 0) notes.push(`${label}: nothing matched ${unmatched.join(', ')}`);
    return found;
  };
  const only = match('show_only');
  const isolated = only && new Set([...only, ...focus]);
  const hide = match('hide');
  const hidden = hide && new Set([...hide].filter((guid) => !focus.has(guid)));
  const hiddenElements = drawn.filter(({ guid }) => isolated?.has(guid) === false || hidden?.has(guid));
  const scene =
    isolated || hidden ? buildScene({ ...(isolated && { isolated }), ...(hidden && { hidden }) }) : fullScene;
  return { scene, focus, focusMissing, hiddenByFilter: hiddenElements.length };
}

function fillTypes(
  surface: DrawingSurface,
  scene: PlanScene,
  { elements }: OpenDrawing,
): readonly LegendEntry[] {
  const guids = [...new Set(scene.hits.map(({ element }) => element))];
  const typeOf = (guid: string) => elements.get(guid)?.type;
  const { colourOf, legend } = typeColours(guids.map((guid) => ({ type: typeOf(guid) })));
  for (const colour of new Set(guids.map((guid) => colourOf(typeOf(guid))))) {
    const group = new Set(guids.filter((guid) => colourOf(typeOf(guid)) === colour));
    fillElements(surface, scene, group, colour + THIN, colour);
  }
  return legend;
}

function describeElement(
  guid: string,
  { tag, share, at, focus }: ElementTag,
  { elements, storyNames }: OpenDrawing,
): ShotElement {
  const element = elements.get(guid);
  const name = element && nameOf(element);
  const level = element && storyNames.get(element.story);
  return {
    tag,
    id: guid,
    ...(name && { name }),
    ...(element?.type && { type: element.type }),
    ...(level && { level }),
    share,
    at,
    ...(focus && { focus }),
  };
}

function nameOf({ zone, text, label, annotation, id }: PlanElement): string {
  const room = zone && [zone.number, zone.name].filter((part) => part).join(' ');
  if (zone) return room || '';
  const written = text?.text || label?.text || annotation?.text;
  if (!written) return id;
  return written.length > MAX_TEXT_LENGTH ? `${written.slice(0, MAX_TEXT_LENGTH)}…` : written;
}
