import type { PlanPrimitive } from '../../../shared/cad/plan';
import { primitiveBounds } from '../../../shared/cad/primitiveBounds';
import { ArchicadBridgeError, elementsOf } from '../bridge';
import { askInBatches, countedProgress, ignoreFailure, type PlanCommandClient } from './client';
import type { PlanRecord } from './elements';
import { DRAWN_BY_ARCHICAD } from './elementTypes';
import { convertDrawingPrimitives } from './primitives';

const AT_ONCE = 100;
/** Radius of a hotspot's symbol in mm on paper. */
const HOTSPOT_RADIUS_MM = 0.5;
const USUAL_SCALE = 100;

/** Returns Archicad's own drawing of elements, keyed by GUID, or null if the add-on doesn't support this. */
async function readDrawingPrimitives(
  client: PlanCommandClient,
  guids: readonly string[],
  onProgress: (done: number) => void = () => {},
): Promise<ReadonlyMap<string, readonly PlanPrimitive[]> | null> {
  const found = new Map<string, readonly PlanPrimitive[]>();
  let done = 0;
  const ask = async (batch: readonly string[]) => {
    const { drawingPrimitivesOfElements } = await client.tapir('GetDrawingPrimitivesOfElements', {
      elements: elementsOf(batch),
      includePictureData: false,
    });
    done += batch.length;
    onProgress(done);
    return drawingPrimitivesOfElements;
  };
  try {
    await askInBatches(guids, AT_ONCE, ask, (guid, answer) => {
      const primitives = convertDrawingPrimitives(answer?.primitives);
      if (primitives.length > 0) found.set(guid, primitives);
    });
  } catch (error) {
    if (!(error instanceof ArchicadBridgeError) || error.code !== 'not_registered') throw error;
    if (done === 0) return null;
  }
  return found;
}

export async function attachDrawingPrimitives(
  client: PlanCommandClient,
  elements: ReadonlyMap<string, PlanRecord>,
  warnings: string[],
  report: (message: string) => void = () => {},
): Promise<void> {
  const records = [...elements.values()].filter(({ type }) => DRAWN_BY_ARCHICAD.has(type));
  if (records.length === 0) return;
  await ignoreFailure(
    async () => {
      const found = await readDrawingPrimitives(
        client,
        records.map(({ guid }) => guid),
        (done) => report(countedProgress("Reading Archicad's drawing", done, records.length)),
      );
      if (found) for (const record of records) record.primitives = found.get(record.guid);
    },
    (message) => warnings.push(`Archicad's own drawing of symbols is unavailable: ${message}`),
    { mayTakeLong: true },
  );
}

/**
 * Draws a hotspot as a dot in a circle whose size on paper is constant. Archicad itself shows a cross on the
 * screen.
 */
export function addHotspotSymbol(record: PlanRecord, scale: number | undefined): void {
  if (!record.hotspot) return;
  const { position } = record.hotspot;
  const r = ((scale || USUAL_SCALE) * HOTSPOT_RADIUS_MM) / 1000;
  const primitives: readonly PlanPrimitive[] = [
    { k: 'point', at: position, pen: 1 },
    { k: 'arc', o: position, r, b0: 0, b1: 2 * Math.PI, ratio: 1, angle: 0, whole: true, pen: 1 },
  ];
  record.primitives = primitives;
  record.box = primitiveBounds(primitives);
}
