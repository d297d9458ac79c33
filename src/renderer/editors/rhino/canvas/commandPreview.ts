import { BufferGeometry, Float32BufferAttribute, LineBasicMaterial, LineSegments } from 'three';
import type { RhinoPoint } from '../../../../shared/cad/rhino/document';
import type { RhinoFrame, RhinoRunnerState } from '../editorTypes';
import { rhinoToViewer } from '../scene/frame';

export const previewLines = (): LineSegments<BufferGeometry, LineBasicMaterial> => {
  const material = new LineBasicMaterial({ color: '#ff5a1f', depthTest: false, transparent: true });
  const lines = new LineSegments(new BufferGeometry(), material);
  lines.renderOrder = 9;
  lines.frustumCulled = false;
  return lines;
};

/**
 * Returns lines that preview a click at the point, including a line from the last point. Empty without a
 * point.
 */
export function previewGeometry(
  { preview, base }: Pick<RhinoRunnerState, 'preview' | 'base'>,
  point: RhinoPoint | null,
  frame: RhinoFrame,
): BufferGeometry {
  const lines = point ? [...(preview?.(point) ?? []), ...(base ? [[base, point]] : [])] : [];
  const positions = lines.flatMap((line) => {
    const points = line.map((each) => rhinoToViewer(frame, each).toArray());
    return points.slice(1).flatMap((end, at) => [...(points[at] ?? end), ...end]);
  });
  return new BufferGeometry().setAttribute('position', new Float32BufferAttribute(positions, 3));
}
