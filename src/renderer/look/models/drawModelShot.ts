import { ifcGuidToUuid } from '../../../shared/cad/ifcGuid';
import type { LookShot, ShotElement, ShotResult } from '../../../shared/records/look';
import { countsByType } from '../numbers';
import { drawShotOverlay } from '../shot/drawShotOverlay';
import { chooseTags, type ElementTag, untaggedNote, visibleElements } from '../shot/pickedElements';
import { shotCanvas } from '../shot/shotCanvas';
import { frameShot } from './framing';
import { type LookModel, releasePart } from './LookModel';
import { styleShot } from './layers';
import { openStudio, type StudioScene } from './Studio';
import { SectionCaps } from './sectionCaps';
import { selectElements } from './selection';

const TAG_THRESHOLD = { part: 0.0006, pixels: 4 };
const GHOST_LINES = 0.3;
const MAX_TYPES = 25;

/** Draws a shot of a model, and finds out which elements are visible in it. */
export async function drawModelShot(
  model: LookModel,
  shot: LookShot,
  number: number,
  width: number,
  height: number,
): Promise<ShotResult> {
  const notes: string[] = [];
  const { style = 'shaded' } = shot;
  const selection = selectElements(model, shot, notes);
  const { focus, focusMissing, shown, rest } = selection;
  const noLines = style === 'wireframe' ? null : await model.buildShotEdges();
  if (noLines !== null) notes.push(`outlines are off: ${noLines}`);
  const framing = frameShot(model, shot, selection, { width, height }, notes);
  const { camera, cameraInfo, planes, cut, northUp, metresPerPixel } = framing;
  const title = focus.size > 0 ? `${framing.title} · ${focus.size} in focus` : framing.title;

  const studio = openStudio();
  const { layers, legend, capColourOf } = styleShot(model, style, selection, studio);
  const drawn = layers.map((layer) => ({ ...layer, parts: model.partsOf(layer.shapes, layer.material) }));
  const shapes = [...shown.flatMap((place) => model.elements[place]?.shape ?? []), ...rest];
  const isXray = style === 'xray';
  const capped = isXray ? shown.filter((place) => focus.has(place)) : shown;
  const caps =
    planes.length > 0 && style !== 'wireframe'
      ? new SectionCaps(model, capped, planes, camera, capColourOf, studio)
      : null;
  if (caps?.isPartial) notes.push('only the first 2000 cut elements are filled');
  const scene: StudioScene = {
    parts: drawn.flatMap(({ parts }) => parts),
    lines: style === 'wireframe' ? null : model.linesOf(shapes, isXray ? GHOST_LINES : undefined),
    caps,
    planes,
    camera,
  };
  try {
    const { canvas, context } = shotCanvas(width, height, 'No 2D canvas to draw the picture on');
    context.drawImage(studio.draw(scene, width, height), 0, 0);
    const solid = drawn.flatMap(({ isGhost, parts }) => (isGhost ? [] : parts));
    const image = studio.pick({ ...scene, parts: solid }, model.elements.length, width, height);

    const visible = visibleElements(image);
    const tags = chooseTags(image, visible, focus, shot, TAG_THRESHOLD);
    notes.push(...untaggedNote(visible.length, tags.length, shot));
    const seen = new Set(visible.map(({ element }) => element));
    const unseen = [...focus].filter((place) => !seen.has(place));
    if (unseen.length > 0) {
      notes.push(
        'some focus elements are hidden behind others here: try another camera, a cut or style "xray"',
      );
    }
    drawShotOverlay(context, {
      title: `${number}. ${title}`,
      tags,
      ...(northUp && { north: model.model.north ?? 0 }),
      legend,
      ...(metresPerPixel && { metresPerPixel }),
    });
    return {
      shot: number,
      view: shot.view,
      title,
      width,
      height,
      camera: cameraInfo,
      ...(cut && { cut }),
      // Before the elements, because the agent's model only gets the beginning of a long result.
      ...(notes.length > 0 && { notes }),
      elements: tags.map((tag) => describeElement(model, tag)),
      visible_elements: visible.length,
      visible_by_type: countsByType(
        visible.flatMap(({ element }) => model.elements[element] ?? []),
        MAX_TYPES,
      ),
      hidden_by_filter: selection.hiddenByFilter,
      ...(focusMissing.length > 0 && { focus_missing: focusMissing }),
      ...(unseen.length > 0 && {
        focus_not_visible: unseen.flatMap((place) => model.elements[place]?.id ?? []),
      }),
      ...(legend.length > 0 && { legend }),
      png: canvas.toDataURL('image/png'),
    };
  } finally {
    caps?.dispose();
    for (const part of drawn.flatMap(({ parts }) => parts)) releasePart(part);
  }
}

function describeElement(
  { elements, source }: LookModel,
  { tag, element: place, share, at, focus }: ElementTag,
): ShotElement {
  const { id = '', name, type, storey } = elements[place] ?? {};
  const guid = source.prepared.app === 'archicad' && id.length === 22 ? ifcGuidToUuid(id) : null;
  return {
    tag,
    id,
    ...(name && { name }),
    ...(type && { type }),
    ...(storey && { level: storey }),
    ...(guid && { guid }),
    share,
    at,
    ...(focus && { focus }),
  };
}
