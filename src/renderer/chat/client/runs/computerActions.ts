import type { ScreenPointer } from '../runTypes';

/** An action on the desktop, as the service sends it. Its fields depend on its type. */
export type ComputerAction = Readonly<Record<string, unknown>>;

const TYPED_SHOWN = 40;

export function computerActionText(action: ComputerAction): string {
  const at = `(${word(action.x)}, ${word(action.y)})`;
  switch (action.type) {
    case 'click':
      return `${word(action.button) || 'left'} click ${at}`;
    case 'double_click':
      return `double click ${at}`;
    case 'drag': {
      const points = pointsOf(action.path);
      const first = points[0];
      const last = points.at(-1);
      return first && last ? `drag (${first.x}, ${first.y}) → (${last.x}, ${last.y})` : 'drag';
    }
    case 'move':
      return `move ${at}`;
    case 'scroll':
      return `scroll (${word(action.scroll_x)}, ${word(action.scroll_y)}) at ${at}`;
    case 'keypress':
      return `press ${Array.isArray(action.keys) ? action.keys.join('+') : word(action.keys)}`;
    case 'type': {
      const text = word(action.text);
      return `type "${text.slice(0, TYPED_SHOWN)}${text.length > TYPED_SHOWN ? '…' : ''}"`;
    }
    case 'wait':
      return `wait ${word(action.ms) || 1000} ms`;
    default:
      return word(action.type);
  }
}

/** Returns where the action moves the pointer, if it says so. */
export function computerActionPointer(action: ComputerAction): ScreenPointer | undefined {
  switch (action.type) {
    case 'click':
    case 'double_click':
    case 'move':
    case 'scroll': {
      const point = pointOf(action);
      return point && { ...point, type: action.type };
    }
    case 'drag': {
      const path = pointsOf(action.path);
      const last = path.at(-1);
      return last && { ...last, type: action.type, path };
    }
    default:
      return undefined;
  }
}

interface Point {
  readonly x: number;
  readonly y: number;
}

function pointsOf(path: unknown): readonly Point[] {
  return Array.isArray(path) ? path.flatMap((point) => pointOf(point) ?? []) : [];
}

function pointOf(value: unknown): Point | undefined {
  const { x, y } = (value ?? {}) as { readonly x?: unknown; readonly y?: unknown };
  const point = { x: coordinate(x), y: coordinate(y) };
  return Number.isFinite(point.x) && Number.isFinite(point.y) ? point : undefined;
}

/** Reads a coordinate. The service sometimes sends numbers as strings. */
function coordinate(value: unknown): number {
  if (typeof value === 'string') return value.trim() ? Number(value) : Number.NaN;
  return typeof value === 'number' ? value : Number.NaN;
}

function word(value: unknown): string {
  return value === undefined || value === null ? '' : String(value);
}
