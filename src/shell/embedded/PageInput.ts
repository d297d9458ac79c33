import type { DropInput, KeyInput, PointerInput, WheelInput } from '../../shared/webViewWire';
import type { StandardEdit } from '../shell';
import { keyParams } from './keys';
import type { PageSessions } from './PageSessions';

const EDIT_COMMANDS: Readonly<Record<StandardEdit, string>> = {
  undo: 'undo',
  redo: 'redo',
  cut: 'cut',
  copy: 'copy',
  paste: 'paste',
  'select-all': 'selectAll',
};

/** Forwards the user's input to the web page. */
export class PageInput {
  /** Zoom factor of the page. */
  zoom = 1;

  constructor(
    private readonly sessions: PageSessions,
    private readonly platform: NodeJS.Platform,
  ) {}

  pointer({ x, y, ...rest }: PointerInput): void {
    this.sessions.tell('Input.dispatchMouseEvent', { ...rest, ...this.#place(x, y) });
  }

  wheel({ x, y, ...rest }: WheelInput): void {
    this.sessions.tell('Input.dispatchMouseEvent', { type: 'mouseWheel', ...rest, ...this.#place(x, y) });
  }

  drop({ x, y, paths, modifiers }: DropInput): void {
    const data = { items: [], files: [...paths], dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
      this.sessions.tell('Input.dispatchDragEvent', { type, data, modifiers, ...this.#place(x, y) });
    }
  }

  key(input: KeyInput): void {
    this.sessions.tell('Input.dispatchKeyEvent', keyParams(input, this.platform));
  }

  compose(text: string): void {
    const end = text.length;
    this.sessions.tell('Input.imeSetComposition', { text, selectionStart: end, selectionEnd: end });
  }

  write(text: string): void {
    this.sessions.tell('Input.insertText', { text });
  }

  edit(role: StandardEdit): void {
    this.sessions.tell('Input.dispatchKeyEvent', { type: 'rawKeyDown', commands: [EDIT_COMMANDS[role]] });
  }

  #place(x: number, y: number) {
    return { x: x / this.zoom, y: y / this.zoom };
  }
}
