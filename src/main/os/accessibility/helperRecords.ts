import type { Rectangle } from '../../../shell/shell';
import { type HelperAnswer, numberOf, recordsOf, textOf } from './helperAnswer';

export interface HelperWindow extends Rectangle {
  /** The system's own number of the window. */
  readonly id: number;
  /** The name of the app that owns it. */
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
  /** Empty when the app has none. */
  readonly bundleId: string;
  readonly name: string;
  /** 0 when it does not run. */
  readonly pid: number;
  readonly windows: readonly HelperWindow[];
}

export interface ControlTree {
  readonly frame: Rectangle;
  readonly elements: readonly HelperElement[];
}

export interface PressResult {
  /** What was done to the control. */
  readonly pressed: string;
  readonly role: string;
  readonly title: string;
  readonly index: number;
  readonly focused: boolean;
  readonly windowId: number;
}

/** What Windows lets one process do to another. */
export interface ProcessIntegrity {
  readonly pid: number;
  readonly exists: boolean;
  readonly integrity: string;
  readonly self: string;
  readonly elevatedSelf: boolean;
  /** The process runs as administrator, and we may neither read nor press its controls. */
  readonly blocked: boolean;
}

/** What works on Windows right now. */
export interface HelperProbe {
  /** UI Automation reaches other apps. */
  readonly uia: boolean;
  /** "ok" or "no-window" when captures work. */
  readonly capture: string;
  readonly captureError: string;
  readonly inputDesktop: boolean;
  readonly elevatedSelf: boolean;
}

export function rectangleOf({ x, y, width, height }: HelperAnswer): Rectangle {
  return { x: numberOf(x), y: numberOf(y), width: numberOf(width), height: numberOf(height) };
}

export function windowsOf(value: unknown): readonly HelperWindow[] {
  return recordsOf(value)
    .map((item) => ({
      id: numberOf(item.id),
      owner: textOf(item.owner),
      pid: numberOf(item.pid),
      title: textOf(item.title),
      ...rectangleOf(item),
    }))
    .filter(({ id }) => id > 0);
}

export function elementsOf(value: unknown): readonly HelperElement[] {
  return recordsOf(value).map((item) => ({
    index: numberOf(item.index),
    role: textOf(item.role),
    title: textOf(item.title),
    description: textOf(item.description),
    ...rectangleOf(item),
  }));
}
