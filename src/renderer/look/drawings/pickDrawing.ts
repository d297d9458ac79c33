import { fillRuleOf, traceRings } from '../../plans/draw/screen';
import type { PlanHit, PlanView } from '../../plans/planTypes';
import { PICK_SCALE, type PickImage, pickSize } from '../shot/pickedElements';
import { shotCanvas } from '../shot/shotCanvas';

/** Spreads the numbers of elements over all colours: the blends at their edges then stand for none. */
const ID_HASH = 10368889;
const COLOURS = 2 ** 24;
const LINE = 1.5;

/** Finds out which element each pixel shows. The elements are told by their GUIDs, in the order of the result. */
export function pickDrawing(
  hits: readonly PlanHit[],
  { scale, ox, oy }: PlanView,
  width: number,
  height: number,
): PickImage & { readonly guids: readonly string[] } {
  const size = { width: pickSize(width), height: pickSize(height) };
  const { context } = shotCanvas(size.width, size.height, 'No 2D canvas for the element pass');
  const view = { scale: scale * PICK_SCALE, ox: ox * PICK_SCALE, oy: oy * PICK_SCALE };
  const guids = [...new Set(hits.map(({ element }) => element))];
  const codes = new Map(guids.map((guid, place) => [guid, ((place + 1) * ID_HASH) % COLOURS]));
  const places = new Map([...codes.values()].map((code, place) => [code, place]));

  context.fillStyle = '#000000';
  context.fillRect(0, 0, size.width, size.height);
  context.lineWidth = LINE;
  context.lineJoin = 'round';
  // What is small lies on top, where it can be seen.
  for (const hit of [...hits].sort((one, other) => other.area - one.area)) {
    const colour = `#${(codes.get(hit.element) ?? 0).toString(16).padStart(6, '0')}`;
    traceRings(
      context,
      view,
      hit.rings.filter((ring) => ring.length > 1),
    );
    context.fillStyle = colour;
    context.strokeStyle = colour;
    context.fill(fillRuleOf(hit));
    context.stroke();
  }

  const { data } = context.getImageData(0, 0, size.width, size.height);
  const elements = new Int32Array(size.width * size.height);
  for (let at = 0; at < elements.length; at += 1) {
    const [red = 0, green = 0, blue = 0] = [data[at * 4], data[at * 4 + 1], data[at * 4 + 2]];
    elements[at] = places.get((red << 16) | (green << 8) | blue) ?? -1;
  }
  return { ...size, elements, guids };
}
