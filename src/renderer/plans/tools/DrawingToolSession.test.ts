import { toast } from 'sonner';
import { afterEach, beforeEach, expect, type MockInstance, test, vi } from 'vitest';
import type { PlanPoint } from '../../../shared/cad/plan';
import { buildSnapIndex } from '../snap/SnapIndex';
import { planPointer } from '../testing/planPointer';
import { DrawingToolSession } from './DrawingToolSession';
import type { DrawingTool, ToolContext, ToolPointer, ToolSpec, ToolUiState } from './toolTypes';
import { typedValue } from './typedLength';

interface EditorState {
  readonly tool: string | null;
}

/** Draws lines: the first press fixes a point, and each further press adds a line. */
class LineTool implements DrawingTool<EditorState> {
  readonly points: PlanPoint[] = [];
  last: ToolPointer | null = null;
  readonly keys: string[] = [];
  refusal: string | undefined;
  disposed = false;

  constructor(
    readonly spec: ToolSpec<EditorState>,
    readonly context: ToolContext,
  ) {}

  start = () => this.refusal;
  down(pointer: ToolPointer) {
    this.points.push(pointer.point);
    if (this.points.length === 1) return;
    this.context.creates();
    this.context.placed([`line ${this.points.length - 1}`]);
  }
  move(pointer: ToolPointer) {
    this.last = pointer;
  }
  up() {}
  escape() {
    if (this.points.length === 0) return 'exit' as const;
    this.points.length = 0;
    return 'consumed' as const;
  }
  key(event: KeyboardEvent) {
    this.keys.push(event.key);
    return false;
  }
  anchor = () => this.points.at(-1) ?? null;
  overlay() {}
  ui = () => ({ hint: this.points.length ? 'Next point' : 'First point' });
  dispose() {
    this.disposed = true;
  }
  commitTyped(metres: number) {
    const from = this.anchor();
    if (!this.last || !from) return false;
    this.points.push({ x: from.x + metres, y: from.y });
    return true;
  }
}

const index = buildSnapIndex(
  {
    elements: [
      {
        guid: 'line',
        type: 'Line',
        id: '',
        story: 0,
        layer: 0,
        drawIndex: 0,
        line: { begin: { x: 5, y: 5 }, end: { x: 9, y: 5 }, pen: 1 },
      },
    ],
  },
  0,
);

class Editor {
  state: EditorState = { tool: null };
  tool: LineTool | null = null;
  refusal: string | undefined;
  ui: ToolUiState[] = [];
  selected: readonly string[] = [];
  readonly setTool = vi.fn((tool: string | null) => this.change({ tool }));
  #listener: ((state: EditorState, previous: EditorState) => void) | null = null;

  readonly spec: ToolSpec<EditorState> = {
    tool: 'line',
    ribbonId: 'draw.line',
    label: 'Line',
    create: (context, spec) => {
      this.tool = new LineTool(spec, context);
      this.tool.refusal = this.refusal;
      return this.tool;
    },
  };

  readonly session = new DrawingToolSession<EditorState>({
    story: () => ({ index: 0, name: 'Ground floor', level: 0, height: 3 }),
    snaps: () => index,
    snapPrefs: () => ({ off: false, kinds: { alignment: false, angle: false }, angleStep: 0 }),
    canStart: () => true,
    makeTool: (spec, context) => spec.create(context, spec),
    publishUi: (ui) => this.ui.push(ui),
    setTool: this.setTool,
    toolRunning: ({ tool }) => tool !== null,
    setLastPlaced: () => {},
    selectPlaced: (guids) => {
      this.selected = guids;
    },
    subscribe: (listener) => {
      this.#listener = listener;
      return () => {
        this.#listener = null;
      };
    },
  });

  change(state: EditorState) {
    const previous = this.state;
    this.state = state;
    this.#listener?.(state, previous);
  }

  type(...keys: string[]) {
    // The session reads only the `key` of these events.
    return keys.map((key) => this.session.onKey({ key } as KeyboardEvent));
  }

  click(x: number, y: number) {
    this.session.handlers.down(pointerAt(x, y));
    this.session.handlers.up(pointerAt(x, y));
  }
}

const withShift = (x: number, y: number) => ({ ...pointerAt(x, y), shift: true });

/** Returns a pointer event at 20 pixels per metre, the default scale without a canvas. */
const pointerAt = (x: number, y: number) => planPointer(x, y, 20);

let editor: Editor;
let notices: MockInstance<typeof toast.message>;
beforeEach(() => {
  notices = vi.spyOn(toast, 'message');
  editor = new Editor();
  editor.session.start(editor.spec);
});
afterEach(() => editor.session.dispose());

test('a tool receives the snapped point, and Tab selects the next candidate until the pointer moves', () => {
  const { move } = editor.session.handlers;
  move(pointerAt(5.1, 5.1));
  expect(editor.tool?.last).toMatchObject({ point: { x: 5, y: 5 }, raw: { x: 5.1, y: 5.1 } });
  expect(editor.ui.at(-1)).toMatchObject({ id: 'line', snapLabel: 'Endpoint' });
  expect(editor.type('Tab')).toEqual([true]);
  expect(editor.tool?.last?.point).toEqual({ x: 5.1, y: 5 });
  move(pointerAt(5.1, 5.4));
  expect(editor.tool?.last?.point).toEqual({ x: 5, y: 5 });
});

test('a snap override applies to a single pick', () => {
  editor.session.snapOverride('off');
  editor.click(5.1, 5);
  editor.click(5.1, 5);
  expect(editor.tool?.points).toEqual([
    { x: 5.1, y: 5 },
    { x: 5, y: 5 },
  ]);
});

test('a length can be typed after the first point, and an invalid one can be corrected', () => {
  editor.type('3');
  expect(editor.tool?.keys).toEqual(['3']);
  editor.click(0, 0);
  editor.type('m', '3', '.', '5', 'm');
  expect(editor.tool?.keys).toEqual(['3', 'm']);
  expect(editor.ui.at(-1)?.typed).toBe('3.5m');
  editor.type('c', 'Enter');
  expect(notices).toHaveBeenLastCalledWith(`"3.5mc" is not a length (3000, 3.5m, 350cm or 11'6")`, {
    id: 'typed',
  });
  editor.type('Backspace');
  editor.session.handlers.move(pointerAt(0, 7));
  // The preview ends at the typed length, as Enter will.
  expect(editor.tool?.last?.point).toEqual({ x: 0, y: 3.5 });
  editor.type('Enter');
  expect(editor.tool?.points).toHaveLength(2);
});

test('Shift locks the direction of a real movement or a click, not while it is held for digits', () => {
  editor.click(0, 0);
  const { move, down } = editor.session.handlers;
  move(pointerAt(3, 1));
  move(withShift(3.1, 1));
  expect(editor.tool?.last).toMatchObject({ point: { x: 3.1, y: 1 }, shift: false });
  move(withShift(3.3, 1));
  expect(editor.tool?.last).toMatchObject({ point: { x: 3.3, y: 0 }, shift: true });
  move(pointerAt(3.3, 1));
  down(withShift(3.3, 1));
  expect(editor.tool?.points.at(-1)).toMatchObject({ x: 3.3, y: 0 });
});

test('a click discards an invalid length, and sets the direction of a valid one', () => {
  editor.click(0, 0);
  editor.type('.');
  editor.click(2, 0);
  expect(editor.tool?.points).toEqual([
    { x: 0, y: 0 },
    { x: 2, y: 0 },
  ]);
  expect(editor.ui.at(-1)?.typed).toBeNull();
  expect(editor.type("'", '-')).toEqual([false, false]);
  editor.type('1', 'm');
  editor.click(9, 0);
  expect(editor.tool?.points.at(-1)).toEqual({ x: 3, y: 0 });
});

test('a click after an incomplete or unclear length draws nothing', () => {
  editor.click(0, 0);
  editor.type('3', '0', '0', '0', ';', '4', '5');
  editor.click(2, 0);
  expect(editor.tool?.points).toHaveLength(1);
  expect(notices).toHaveBeenLastCalledWith(expect.stringContaining('"3000;45" is not a length'), {
    id: 'typed',
  });
  expect(editor.ui.at(-1)?.typed).toBe('3000;45');
});

test('a double click creates one element, unless a key was pressed in between', () => {
  // Tools that place single elements have no anchor.
  Object.assign(editor.tool ?? {}, { anchor: () => null });
  editor.click(0, 0);
  editor.click(0, 0);
  expect(editor.tool?.points).toHaveLength(2);
  editor.click(0, 0);
  expect(editor.tool?.points).toHaveLength(2);
  editor.type(' ');
  editor.click(0, 0);
  expect(editor.tool?.points).toHaveLength(3);
  editor.click(1, 0);
  expect(editor.tool?.points).toHaveLength(4);
});

test('Escape discards the typed text, then the points, and then ends the tool and selects what it has placed', () => {
  editor.click(0, 0);
  editor.session.handlers.move(pointerAt(1, 0));
  editor.type('2', 'm', 'Enter');
  editor.click(3, 3);
  editor.type('7');
  editor.session.escape();
  expect(editor.ui.at(-1)).toMatchObject({ typed: null, hint: 'Next point' });
  editor.session.escape();
  expect(editor.tool?.points).toEqual([]);
  editor.session.escape();
  expect(editor.tool?.disposed).toBe(true);
  expect(editor.state.tool).toBeNull();
  expect(editor.selected).toEqual(['line 2']);
  expect(editor.type('3')).toEqual([false]);
});

test('elements that arrive after the next tool has started are not selected with its own', () => {
  const first = editor.tool;
  editor.session.start(editor.spec);
  first?.context.placed(['late']);
  editor.click(0, 0);
  editor.click(1, 0);
  editor.session.finish();
  expect(editor.selected).toEqual(['line 1']);
});

test('a tool ended by the editor is disposed of without further effects', () => {
  editor.click(0, 0);
  editor.click(1, 0);
  editor.setTool.mockClear();
  editor.change({ tool: null });
  expect(editor.tool?.disposed).toBe(true);
  expect(editor.session.active()).toBeNull();
  expect(editor.setTool).not.toHaveBeenCalled();
  expect(editor.selected).toEqual([]);
});

test("a tool that can't start shows the reason and doesn't run", () => {
  const first = editor.tool;
  editor.refusal = 'Open a floor plan first.';
  editor.session.start(editor.spec);
  expect(first?.disposed).toBe(true);
  expect(notices).toHaveBeenCalledWith('Open a floor plan first.');
  expect(editor.session.active()).toBeNull();
  expect(editor.state.tool).toBeNull();
});

test.each([
  ['3000', 3],
  ['3.5m', 3.5],
  ['350 cm', 3.5],
  ['1,5m', 1.5],
  [`11'6"`, 3.5052],
  [`3' 6"`, 1.0668],
  [`3'-6"`, 1.0668],
  ['3 ft 6 in', 1.0668],
  ['6in', 0.1524],
  [`3'`, 0.9144],
  ['-6in', null],
  ['-200', null],
  ['0', null],
  [`11'6`, null],
  ['5.', null],
  ['.5m', null],
  ['', null],
])('%s is parsed as a length', (typed, metres) => {
  expect(typedValue('length', typed)).toEqual(metres === null ? null : expect.closeTo(metres, 9));
});
