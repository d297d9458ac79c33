import type { PlanConnector } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import type { SnapCandidate } from '../../../../plans/snap/snapTypes';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import { drawPreviewShapes, type PreviewShape } from '../../../../plans/tools/previewShapes';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type { RevitTool, RevitToolContext, RevitToolSpec } from '../../editorTypes';
import { revitCreateOp } from '../../edits/placementOps';
import { revitCurrentLevel } from '../placement/plan';
import { revitModelSpec, runRevitPlacement } from '../placement/runRevitPlacement';
import { settingsOf } from '../placement/settingsOf';
import { startOnLevel } from '../placement/startRevitPlacement';
import { identityParameters } from '../placement/values';
import { revitMepTable } from './runKinds';
import { isOpenEnd, type OpenEnd, openEndsAt, SAME_PLACE } from './runTarget';

const MAX_ENDS = 4;
const PICKED = 0.12;
const HOVERED = 0.16;
/** Distances in metres of the labels: above each end, and below all of them. */
const ABOVE = 0.35;
const BELOW = 0.4;

const toolFor = (mep: NonNullable<RevitToolSpec['mep']>, tool: string, label: string): RevitToolSpec => ({
  ribbonId: `sys.${tool}Fitting`,
  tool: 'fitting',
  label: `${label} Fitting`,
  phase: 4,
  mep,
  views: ['plan', 'ceiling'],
  creates: true,
  settings: settingsOf('fitting', { elements: 'Fittings' }),
  create: (context, spec) => createFitting(context, spec, label.toLowerCase()),
});

export const fittingTools = {
  duct: toolFor('Duct', 'duct', 'Duct'),
  pipe: toolFor('Pipe', 'pipe', 'Pipe'),
  cableTray: toolFor('CableTray', 'cableTray', 'Cable Tray'),
  conduit: toolFor('Conduit', 'conduit', 'Conduit'),
};

type FittingShape = 'elbow' | 'union' | 'transition' | 'tee' | 'cross';

/** Returns the type of fitting for these connectors, or null for fewer than two. */
export function fittingShapeOf(connectors: readonly PlanConnector[]): FittingShape | null {
  const [first, second] = connectors;
  if (connectors.length !== 2 || !first || !second) {
    return ({ 3: 'tee', 4: 'cross' } as const)[connectors.length] ?? null;
  }
  const cosine = (first.dir ?? []).reduce((sum, part, at) => sum + part * (second.dir?.[at] ?? 0), 0);
  if (Math.abs(cosine + 1) > 0.02) return 'elbow';
  return sizeOf(first) === sizeOf(second) ? 'union' : 'transition';
}

function sizeOf({ radius, width = 0, height = 0 }: PlanConnector): string {
  const millimetres = (metres: number) => Math.round(metres * 1000);
  return radius ? `r${millimetres(2 * radius)}` : `${millimetres(width)}x${millimetres(height)}`;
}

/** Connects open ends with a fitting that suits them. */
function createFitting(context: RevitToolContext<'fitting'>, spec: RevitToolSpec, noun: string): RevitTool {
  const kind = revitMepTable[spec.mep ?? 'Duct'];
  let picks: readonly OpenEnd[] = [];
  let hover: OpenEnd | null = null;
  let sent = 0;

  const isSame = (one: OpenEnd, other: OpenEnd) =>
    one.element === other.element && one.connector.index === other.connector.index;
  const isPicked = (end: OpenEnd) => picks.some((pick) => isSame(pick, end));
  const shape = () => fittingShapeOf(picks.map(({ connector }) => connector));

  const endOf = ({ connector, element }: Pick<SnapCandidate, 'connector' | 'element'>): OpenEnd | null =>
    connector && element && isOpenEnd(context, kind, { connector, element }) ? { element, connector } : null;
  const endUnder = ({ snap }: ToolPointer) => snap && endOf(snap);

  /**
   * Whether the end is already picked while another open end at the same place is not. The next click there
   * picks the other one.
   */
  const isCovered = (end: OpenEnd): boolean =>
    isPicked(end) && openEndsAt(context, kind, end.connector).some((other) => !isPicked(other));

  function commit(): void {
    const placement = context.placement();
    if (picks.length < 2 || !placement || !revitCurrentLevel(context)) return;
    const connectors = picks.map(({ element, connector: { index } }) => ({
      element_id: Number(element),
      connector: index,
    }));
    const data = { connectors, ...identityParameters(placement) };
    const op = revitCreateOp('Fitting', data, { class: 'FamilyInstance' }, 1);
    const made = shape();
    const label = `Create ${spec.label}${made ? ` (${made})` : ''}`;
    const ghost = picks.map(({ connector }) => marker(connector, PICKED));
    const dependsOn = [...new Set(picks.map(({ element }) => element))];
    sent++;
    picks = [];
    hover = null;
    runRevitPlacement(
      context,
      revitModelSpec(context, { label, tool: 'fitting', ops: [op], ghost, dependsOn }),
    );
  }

  function previewShapes(): readonly PreviewShape[] {
    const shapes: PreviewShape[] = [];
    for (const { connector } of picks) {
      const above = { x: connector.x, y: connector.y + ABOVE };
      // Ends at the same place share one label.
      const numbers = picks.flatMap((pick, at) => {
        if (pointDistance(pick.connector, connector) > SAME_PLACE) return [];
        return [picks.length === 3 && at === 2 ? '3 (branch)' : String(at + 1)];
      });
      shapes.push(marker(connector, PICKED), { kind: 'label', at: above, text: numbers.join(', ') });
    }
    if (hover && !isPicked(hover)) shapes.push(marker(hover.connector, HOVERED));
    const made = shape();
    if (!made) return shapes;
    const middle = (axis: 'x' | 'y') =>
      picks.reduce((sum, { connector }) => sum + connector[axis], 0) / picks.length;
    const below = { x: middle('x'), y: middle('y') - BELOW };
    return [
      ...shapes,
      { kind: 'label', at: below, text: made.replace(/^./, (letter) => letter.toUpperCase()) },
    ];
  }

  function hint(): string {
    if (picks.length === 0) return `Pick an open ${noun} end to connect.`;
    if (picks.length === 1) return 'Pick the second end.';
    const made = shape();
    const more = picks.length === 2 ? 'a tee (the third pick is the branch)' : 'a cross';
    return `${picks.length} ends picked: Enter makes ${made === 'elbow' ? 'an' : 'a'} ${made}; pick another for ${more}.`;
  }

  return {
    ...PLAIN_TOOL,
    spec,
    start: () => startOnLevel(context, spec),
    down(pointer) {
      const end = endUnder(pointer);
      hover = end;
      if (!end) return;
      picks = isPicked(end) ? picks.filter((pick) => !isSame(pick, end)) : [...picks, end];
      if (picks.length === MAX_ENDS) commit();
    },
    move(pointer) {
      hover = endUnder(pointer);
    },
    escape() {
      if (picks.length === 0) return 'exit';
      picks = [];
      return 'consumed';
    },
    key(event) {
      if ((event.key !== 'Enter' && event.key !== ' ') || picks.length < 2) return false;
      commit();
      return true;
    },
    anchor: () => picks.at(-1)?.connector ?? null,
    snapFilter(candidate) {
      const end = endOf(candidate);
      return end !== null && !isCovered(end);
    },
    overlay(surface) {
      drawPreviewShapes(surface, previewShapes(), 'place');
    },
    ui: () => ({ phase: `pick${picks.length + 1}`, hint: hint(), chain: sent }),
    command(id) {
      if (id === 'place.finish') commit();
    },
  };
}

const marker = ({ x, y }: PlanConnector, r: number): PreviewShape => ({
  kind: 'circle',
  center: { x, y },
  r,
});
