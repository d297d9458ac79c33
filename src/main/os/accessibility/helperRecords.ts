import { numberOr, recordsOf, textOr } from '../../../shared/read';
import type { Rectangle } from '../../../shell/shell';
import type { HelperAnswer } from './helperAnswer';

export interface HelperWindow extends Rectangle {
  /** Id of the window in the operating system. */
  readonly id: number;
  /** Name of the app that owns the window. */
  readonly owner: string;
  readonly pid: number;
  readonly title: string;
}

/** A control that can be pressed. */
export interface HelperElement extends Rectangle {
  readonly index: number;
  readonly role: string;
  readonly title: string;
  readonly description: string;
}

export interface ResolvedApp {
  /** Empty if the app has none. */
  readonly bundleId: string;
  readonly name: string;
  /** 0 if the app isn't running. */
  readonly pid: number;
  readonly windows: readonly HelperWindow[];
}

export interface ControlTree {
  readonly frame: Rectangle;
  readonly elements: readonly HelperElement[];
}

export interface PressResult {
  /** Action performed on the control, such as "Invoke". */
  readonly pressed: string;
  readonly role: string;
  readonly title: string;
  readonly index: number;
  readonly focused: boolean;
  readonly windowId: number;
}

/** Rights of a process on Windows, compared with our own. */
export interface ProcessIntegrity {
  readonly pid: number;
  readonly exists: boolean;
  readonly integrity: string;
  readonly self: string;
  readonly elevatedSelf: boolean;
  /** Whether the process runs as administrator, so that we can neither read nor press its controls. */
  readonly blocked: boolean;
}

/** Capabilities that are currently available on Windows. */
export interface HelperProbe {
  /** Whether UI Automation can access other apps. */
  readonly uia: boolean;
  /** "ok" or "no-window" if captures work. */
  readonly capture: string;
  readonly captureError: string;
  readonly inputDesktop: boolean;
  readonly elevatedSelf: boolean;
}

export function rectangleOf({ x, y, width, height }: HelperAnswer): Rectangle {
  return { x: numberOr(x, 0), y: numberOr(y, 0), width: numberOr(width, 0), height: numberOr(height, 0) };
}

export function windowsOf(value: unknown): readonly HelperWindow[] {
  return recordsOf(value)
    .map((item) => ({
      id: numberOr(item.id, 0),
      owner: textOr(item.owner, ''),
      pid: numberOr(item.pid, 0),
      title: textOr(item.title, ''),
      ...rectangleOf(item),
    }))
    .filter(({ id }) => id > 0);
}

export function elementsOf(value: unknown): readonly HelperElement[] {
  return recordsOf(value).map((item) => ({
    index: numberOr(item.index, 0),
    role: textOr(item.role, ''),
    title: textOr(item.title, ''),
    description: textOr(item.description, ''),
    ...rectangleOf(item),
  }));
}
