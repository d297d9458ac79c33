import type { HelperElement } from '../../../os/accessibility/helperRecords';
import type { AppCapture } from '../../../os/computer/apps/appWindows';
import { labelOf } from '../../../os/computer/apps/expectedLabel';
import type { FrameSize } from '../../../os/computer/apps/frame';

/** Words that describe coordinates and clicks on a platform. */
export interface AppWords {
  readonly unit: string;
  readonly press: string;
}

export function appWords(platform: NodeJS.Platform): AppWords {
  return platform === 'win32'
    ? { unit: 'pixel', press: 'a UI Automation press (Invoke, Toggle, Select or ExpandCollapse)' }
    : { unit: 'point', press: 'AXPress' };
}

/** Returns one line for each control, such as `[3] AXButton 'Save' (812,44 64×28)`. */
function controlTreeText(elements: readonly HelperElement[]): string {
  if (elements.length === 0) return '(no actionable controls)';
  return elements
    .map((element) => {
      const { index, role, ...area } = element;
      const label = labelOf(element);
      const quoted = label && ` '${label.replaceAll("'", "\\'")}'`;
      const [x, y, width, height] = [area.x, area.y, area.width, area.height].map(Math.round);
      return `[${index}] ${role}${quoted} (${x},${y} ${width}×${height})`;
    })
    .join('\n');
}

export function coordinateSpaceText({ width, height }: FrameSize, scale: number, { unit }: AppWords): string {
  const scaled = (length: number) => Math.max(1, Math.round(length * scale));
  return [
    `Click coordinates are window ${unit}s in the ${width}×${height} frame, not image pixels.`,
    `scale ${scale} means the screenshot image is ${scaled(width)}×${scaled(height)} (${Math.round(scale * 100)}% of the frame).`,
    `A point read on that image at (px, py) is (px/${scale}, py/${scale}) in the frame.`,
  ].join(' ');
}

/** Returns the description of a screenshot for the agent. */
export function captureOutput({ windowId, frame, scale, elements, treeError }: AppCapture, words: AppWords) {
  return {
    window_id: windowId,
    frame,
    scale,
    coordinate_space: coordinateSpaceText(frame, scale, words),
    elements,
    tree: controlTreeText(elements),
    ...(treeError !== undefined && { tree_error: treeError }),
  };
}
