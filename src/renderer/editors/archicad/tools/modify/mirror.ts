import type { PlanPoint } from '../../../../../shared/cad/plan';
import { pointDistance } from '../../../../../shared/geometry/rings';
import { drawRubberBand } from '../../../../plans/draw/overlays';
import { dragVector } from '../../../../plans/tools/dragVector';
import { PLAIN_TOOL } from '../../../../plans/tools/plainTool';
import type { ToolPointer } from '../../../../plans/tools/toolTypes';
import type { ArchicadTool, ArchicadToolContext, ArchicadToolSpec } from '../../editorTypes';
import { checkOpeningMirror } from '../../edits/openingRules';
import { mirrorPoint, roundCoord } from '../../geometry/points';
import { drawGhost, holdSelection, MIN_DISTANCE } from './heldSelection';

const MIRRORS = {
  move: { ribbonId: 'edit.mirror', label: 'Mirror' },
  copy: { ribbonId: 'edit.mirrorCopy', label: 'Mirror a Copy' },
} as const;

export function mirrorTool(mode: keyof typeof MIRRORS = 'move'): ArchicadToolSpec {
  return {
    tool: 'mirror',
    ...MIRRORS[mode],
    create: (context, spec) => createMirror(context, spec, mode),
  };
}

/** Creates the tool that mirrors the selection over a line between two clicks. */
function createMirror(
  context: ArchicadToolContext,
  spec: ArchicadToolSpec,
  mode: keyof typeof MIRRORS,
): ArchicadTool {
  const { edits } = context;
  const held = holdSelection(context);
  let from: PlanPoint | null = null;
  let to: PlanPoint | null = null;
  let alt = false;

  const isCopy = () => mode === 'copy' || alt;

  function follow({ point, shift, alt: isHeld }: ToolPointer): void {
    alt = isHeld;
    if (!from) return;
    const direction = dragVector(from, point, shift);
    to = { x: from.x + direction.x, y: from.y + direction.y };
  }

  /** Returns null while both points are the same. */
  function axis() {
    if (!from || !to || pointDistance(from, to) < MIN_DISTANCE) return null;
    return [
      [roundCoord(from.x), roundCoord(from.y)],
      [roundCoord(to.x), roundCoord(to.y)],
    ] as const;
  }

  function refusal(over: ReturnType<typeof axis>): string | null {
    return checkOpeningMirror(held.openingMoves(), over, isCopy());
  }

  return {
    ...PLAIN_TOOL,
    spec,
    start: () => (mode === 'copy' ? refusal(null) : null) ?? undefined,
    down(pointer) {
      follow(pointer);
      if (!from) {
        [from, to] = [pointer.point, pointer.point];
        return;
      }
      const over = axis();
      if (over && refusal(over)) return;
      const copy = isCopy();
      context.exit();
      if (over) void edits.runEdit({ op: 'ac.mirror', axis: over, ...(copy && { copy }) }, held.ids);
    },
    move: follow,
    escape() {
      if (!from) return 'exit';
      from = null;
      return 'consumed';
    },
    anchor: () => from,
    overlay(surface, scene) {
      const a = from;
      const b = to;
      if (!a || !b || !axis()) return;
      drawGhost(surface, scene, context, held.ids, (point) => mirrorPoint(point, a, b));
      drawRubberBand(surface, a, b, '');
    },
    ui() {
      if (!from) return { phase: 'start', hint: `${spec.label}: click the first point of the mirror axis` };
      const option = mode === 'copy' ? '' : ' · Option = mirror a copy';
      return {
        phase: 'end',
        hint: `Click the second point of the mirror axis · Shift = orthogonal${option} · Esc steps back`,
        warning: refusal(axis()),
      };
    },
    onStoreChange: held.onStoreChange,
  };
}
