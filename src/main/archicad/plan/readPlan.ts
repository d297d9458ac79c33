import type { PlanDocument, PlanStory } from '../../../shared/cad/plan';
import { numberOr } from '../../../shared/read';
import { floorPlanGuids } from '../bridge';
import { readPlanAttributes } from './attributes';
import { ignoreFailure, type PlanCommandClient, planCommandClient } from './client';
import { addHotspotSymbol, attachDrawingPrimitives } from './drawings';
import { readElementMaterials } from './elementMaterials';
import { measurePlanElements, type PlanRecord, readPlanElements, type UnresolvedParts } from './elements';
import { completeElementTypes, readElementTypes } from './elementTypes';
import { withFloorPlanWindow } from './floorPlanWindow';
import { readStories } from './stories';
import { listViewDatabases } from './views';

export interface PlanRequest {
  readonly port: number;
  /** Path of the project's file. */
  readonly source: string;
  readonly projectName: string;
  /** Whether Dolva's own add-on is loaded. It provides more data than the add-on that it is based on. */
  readonly hasPlugin: boolean;
  readonly report: (message: string) => void;
  readonly signal?: AbortSignal;
}

/** Reads the plan of a whole project. The caller must hold the port's lock. */
export async function readArchicadPlan(request: PlanRequest): Promise<PlanDocument> {
  const { port, source, projectName, hasPlugin, report, signal } = request;
  const client = planCommandClient(port, signal);
  const warnings: string[] = [];

  report('Reading stories…');
  const { stories, activeStory } = await readStories(client);
  const { scale, reading } = await withFloorPlanWindow(client, activeStory, warnings, async () => {
    report('Listing elements…');
    const guids = await floorPlanGuids(port);
    const types = await readElementTypes(client, guids);
    await completeElementTypes(client, guids, types);
    return {
      scale: await drawingScale(client),
      reading: await readPlanElements(client, guids, types, {
        polygons: true,
        warnings,
        report,
        primitives: hasPlugin,
        dolvaDetails: hasPlugin,
      }),
    };
  });
  const { elements, polygonGuids, undrawnTypes, unresolvedParts } = reading;
  const missingParts = missingPartsWarning(unresolvedParts);
  if (missingParts) warnings.push(missingParts);
  if (lacksCuts(elements.values())) {
    warnings.push(
      'Archicad returned no floor-plan polygons: walls and columns are drawn from their extents. Open the floor plan in Archicad and reload.',
    );
  }

  report('Measuring elements…');
  await measurePlanElements(client, elements, warnings);
  report('Reading attributes…');
  const attributes = await readPlanAttributes(client, warnings);
  if (polygonGuids.length > 0) {
    await readElementMaterials(client, elements, polygonGuids, attributes, warnings);
  }
  if (hasPlugin) {
    report("Reading Archicad's drawing…");
    await attachDrawingPrimitives(client, elements, warnings, report);
  }
  for (const record of elements.values()) addHotspotSymbol(record, scale);
  const databases = hasPlugin ? await listViewDatabases(port) : null;
  return {
    version: 1,
    source,
    projectName,
    createdAt: new Date().toISOString(),
    app: 'archicad',
    stories: stories.map((story): PlanStory => (scale ? { ...story, viewScale: scale } : story)),
    activeStory,
    ...attributes,
    elements: [...elements.values()],
    undrawnTypes,
    warnings,
    ...(databases && { databases }),
  };
}

async function drawingScale(client: PlanCommandClient): Promise<number | undefined> {
  let scale = 0;
  await ignoreFailure(async () => {
    scale = numberOr((await client.tapir('GetCurrentWindowDrawingScale')).scale, 0);
  });
  return scale > 0 ? scale : undefined;
}

const CUT_TYPES = new Set(['Wall', 'Column', 'Beam', 'Shell', 'Morph', 'CurtainWall', 'Stair']);

function lacksCuts(elements: Iterable<PlanRecord>): boolean {
  let hasCutType = false;
  for (const { type, cut } of elements) {
    if (!CUT_TYPES.has(type)) continue;
    if (cut) return false;
    hasCutType = true;
  }
  return hasCutType;
}

const MAX_PART_NAMES = 3;

function missingPartsWarning({ byType, names }: UnresolvedParts): string | null {
  if (byType.size === 0) return null;
  const byCount = (counts: ReadonlyMap<string, number>) => [...counts].sort(([, a], [, b]) => b - a);
  const types = byCount(byType).map(
    ([type, count]) => `${count.toLocaleString('en-US')} ${type.toLowerCase()}${count === 1 ? '' : 's'}`,
  );
  const listed = byCount(names)
    .slice(0, MAX_PART_NAMES)
    .map(([name]) => `“${name}”`);
  const further = names.size - listed.length;
  const more = further > 0 ? ` and ${further} more` : '';
  return `Archicad cannot find the library parts of ${types.join(', ')} (${listed.join(', ')}${more}): Archicad draws them as dots, and so does this plan; they have no 3D shape either. Load the library they come from in Archicad (File › Libraries and Objects › Library Manager), then reload.`;
}
