import type { ArchicadToolSpec, CopyMode } from '../../editorTypes';
import { checkOpeningRotate } from '../../edits/openingRules';
import { createTurn } from './turn';

const ROTATIONS = {
  move: { ribbonId: 'edit.rotate', label: 'Rotate' },
  copy: { ribbonId: 'edit.rotateCopy', label: 'Rotate a Copy' },
  multiple: { ribbonId: 'edit.rotateMultiple', label: 'Rotate Multiple Copies' },
} as const;

export function rotateTool(mode: CopyMode = 'move'): ArchicadToolSpec {
  return {
    tool: 'rotate',
    ...ROTATIONS[mode],
    create: (context, spec) =>
      createTurn(context, spec, {
        mode,
        hints: {
          centre: 'Enter Rotation Centerpoint.',
          reference: 'Enter Rotation Arc Start Point.',
          angle: 'Complete Rotation Arc.',
        },
        refuse: (moves) => checkOpeningRotate(moves, mode !== 'move'),
        spec: (rotation, copy) => ({ op: 'ac.rotate', ...rotation, ...(copy && { copy }) }),
        angles: (angle) => [angle],
      }),
  };
}
