import { isRecord } from '../../../../shared/isRecord';
import type { AppPress } from '../../../os/computer/apps/appWindows';
import { ToolError } from '../../../os/toolError';
import type { ToolPayload } from '../toolCall';
import { numberArg, scaleArg } from './appCalls';
import type { AppWords } from './appTexts';

/** Two opposite corners, in coordinates of the window's frame. */
export type Region = readonly [x1: number, y1: number, x2: number, y2: number];

export type BatchAction =
  | { readonly type: 'click'; readonly press: AppPress }
  /** Without a scale, the screenshot uses the last one. */
  | { readonly type: 'screenshot'; readonly scale: number | undefined }
  | { readonly type: 'zoom'; readonly region: Region };

const MAX_ACTIONS = 12;

/**
 * Validates all actions before the first one runs, so that an invalid action can't interrupt a batch halfway.
 */
export function parseAppBatch(actions: unknown, { unit }: AppWords): readonly BatchAction[] {
  if (!Array.isArray(actions) || actions.length === 0) {
    throw failure('app_batch requires a non-empty "actions" array');
  }
  if (actions.length > MAX_ACTIONS) throw failure(`app_batch accepts at most ${MAX_ACTIONS} actions`);
  return actions.map((action, index) => parseAction(action, index, unit));
}

function parseAction(action: unknown, index: number, unit: string): BatchAction {
  if (!isRecord(action)) throw failure(`app_batch actions[${index}] must be an object`);
  const type = typeof action.type === 'string' ? action.type.trim() : '';
  switch (type) {
    case 'click':
      return { type, press: pressOf(action, unit) };
    case 'screenshot':
      return { type, scale: scaleArg(action) };
    case 'zoom':
      return { type, region: regionOf(action, unit) };
    default:
      throw failure(
        `not_supported: app_batch action "${type || 'unknown'}". Use click, screenshot, or zoom.`,
      );
  }
}

function pressOf(action: ToolPayload, unit: string): AppPress {
  const elementIndex = numberArg(action.element_index ?? action.elementIndex);
  const x = numberArg(action.x);
  const y = numberArg(action.y);
  if (elementIndex === undefined && (x === undefined || y === undefined)) {
    throw failure(`click requires element_index or x and y in window-frame ${unit}s`);
  }
  const expected = [action.expected, action.label].find((text) => typeof text === 'string');
  return { elementIndex, x, y, expected };
}

function regionOf({ region, box, zoom, x1, y1, x2, y2 }: ToolPayload, unit: string): Region {
  for (const corners of [region, box, zoom, [x1, y1, x2, y2]]) {
    const [left, top, right, bottom] = Array.isArray(corners) ? corners.map(numberArg) : [];
    if (left === undefined || top === undefined || right === undefined || bottom === undefined) continue;
    return [left, top, right, bottom];
  }
  throw failure(`zoom requires region [x1, y1, x2, y2] in window-frame ${unit}s`);
}

function failure(message: string): ToolError {
  return new ToolError('exec_failed', message);
}
