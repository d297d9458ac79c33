import type { CSSProperties } from 'react';
import type { RhinoPanels } from '../../../../shared/cad/rhino/panels';

export interface RhinoSafeFrameOverlayProps {
  readonly settings: RhinoPanels['safe_frame'];
  /** Width of the view in pixels. */
  readonly width: number;
  readonly height: number;
}

/** Lines that divide the frame into four columns and three rows. */
const FIELDS = [
  'linear-gradient(to right, #2f6fdb4d 1px, transparent 1px) 0 0 / 25% 100%',
  'linear-gradient(to bottom, #2f6fdb4d 1px, transparent 1px) 0 0 / 100% 33.333%',
].join(', ');

/** Shows which part of a view a rendered image contains, and the safe areas for action and titles. */
export function RhinoSafeFrameOverlay({ settings, width, height }: RhinoSafeFrameOverlayProps) {
  const frameHeight = Math.min(height, (width * 3) / 4);
  const area = (across: number, down: number): CSSProperties => {
    const w = ((frameHeight * 4) / 3) * across;
    const h = frameHeight * down;
    return { left: (width - w) / 2, top: (height - h) / 2, width: w, height: h };
  };
  const { live, action, action_x, action_y, title, title_x, title_y, fields } = settings;
  return (
    <div aria-hidden="true" className="pointer-events-none absolute inset-0 z-10 *:absolute">
      {live && <div className="border border-[#d9534f]" style={area(1, 1)} />}
      {action && <div className="border border-[#2f6fdb] border-dashed" style={area(action_x, action_y)} />}
      {title && <div className="border border-[#2fa36b] border-dashed" style={area(title_x, title_y)} />}
      {fields && <div style={{ ...area(1, 1), background: FIELDS }} />}
    </div>
  );
}
