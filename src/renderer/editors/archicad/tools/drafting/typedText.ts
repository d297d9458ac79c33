import type { PlanPoint, PlanRing } from '../../../../../shared/cad/plan';
import { filledText, flag, number } from '../../../../../shared/read';
import type { PreviewShape } from '../../../../plans/tools/previewShapes';
import type { ArchicadToolContext, CreateResult, InPlaceText, TextChanges } from '../../editorTypes';
import { JUSTIFICATIONS } from '../../fields/choices';
import { drawingScale } from '../../store/readers';
import { activePlace, type DrawingPlace } from '../creating/placeElements';
import { paperSizeSetting, toolSetting } from '../settings/toolSettings';
import { reopenText } from './reopenText';

type Fields = Readonly<Record<string, unknown>>;

const USUAL_HEIGHT_MM = 2.5;

/** For settings with a default in Archicad that can't be read. */
export const unknownDefault = () => undefined;

export const TEXT_HEIGHT_SETTING = paperSizeSetting('textHeight', 'Font Size (mm)');

export const TEXT_STYLE_SETTINGS = [
  toolSetting('bool', 'bold', 'Bold', { info: true }),
  toolSetting('bool', 'italic', 'Italic', { info: true }),
  toolSetting('bool', 'underline', 'Underline', { info: true }),
  toolSetting('bool', 'strikeout', 'Strikethrough', { info: true }),
  toolSetting('select', 'justification', 'Alignment', {
    info: true,
    fromDefaults: unknownDefault,
    options: () => JUSTIFICATIONS,
  }),
];

/** Returns the style of a text. Changes made while typing take precedence over the tool's settings. */
export function textStylePayload(
  values: Fields,
  changes: TextChanges,
  more: Fields,
): { readonly style?: Fields } {
  const style = {
    fontName: filledText(values.fontName),
    bold: changes.bold ?? flag(values.bold),
    italic: changes.italic ?? flag(values.italic),
    underline: changes.underline ?? flag(values.underline),
    effectStrikeout: flag(values.strikeout),
    justification: filledText(values.justification),
    penIndex: number(values.penIndex),
    ...more,
  };
  return Object.values(style).some((value) => value !== undefined) ? { style } : {};
}

/** Converts a length on paper in mm to metres in the plan. */
export const onPaper = ({ store }: ArchicadToolContext, mm: number): number =>
  (mm * drawingScale(store.getState())) / 1000;

/** A text that the user types on the plan. Its tool needs to know whether the text is still open. */
export class TypedText {
  #record: InPlaceText | null = null;
  #isShown = false;

  constructor(private readonly context: ArchicadToolContext) {}

  get isOpen(): boolean {
    if (!this.#record) return false;
    return !this.#isShown || this.context.store.getState().inPlaceText === this.#record;
  }

  /** Prepares the text field, which `show` then opens. `onText` is not called for an empty text. */
  type(
    at: PlanPoint,
    anchor: 'LeftTop' | 'LeftMiddle',
    onText: (
      text: string,
      changes: TextChanges,
      heightMm: number,
      place: DrawingPlace | null,
    ) => Promise<CreateResult>,
    written: { readonly text: string; readonly changes: TextChanges } = { text: '', changes: {} },
  ): void {
    const { store } = this.context;
    // Stored now, because another view may be active when the user finishes.
    const place = activePlace(this.context);
    const { activeViewId } = store.getState();
    const values = this.context.values();
    const heightMm = number(values.textHeight) ?? USUAL_HEIGHT_MM;
    const font = filledText(values.fontName);
    const justification = filledText(values.justification);
    const close = () => {
      const wasOpen = this.#record === record;
      if (wasOpen) this.#record = null;
      return wasOpen;
    };
    // Without this, the tool would seem busy until the pointer moves, and Undo would wait.
    const showClosed = () => {
      this.context.publish();
      this.context.redraw();
    };
    const record: InPlaceText = {
      at,
      anchor,
      heightMm,
      text: written.text,
      prompt: 'Type Text.',
      angle: anchor === 'LeftTop' ? (number(values.angle) ?? 0) : 0,
      bold: values.bold === true,
      italic: values.italic === true,
      underline: values.underline === true,
      ...(font !== undefined && { font }),
      ...(justification !== undefined && { justification }),
      ...written.changes,
      onCommit: (text, more) => {
        const changes = { ...written.changes, ...more };
        if (close() && text.trim() !== '') {
          const created = onText(text, changes, changes.heightMm ?? heightMm, place);
          const sent = created.then(({ outcome }) => outcome);
          void reopenText(store, activeViewId, sent, () => {
            this.type(at, anchor, onText, { text, changes });
            this.show();
          });
        }
        showClosed();
      },
      onCancel: () => {
        close();
        showClosed();
      },
    };
    this.#record = record;
    this.#isShown = false;
  }

  /** Opens the text field. Called on release, because the press would take the focus away again. */
  show(): void {
    if (!this.#record || this.#isShown) return;
    this.#isShown = true;
    this.context.store.getState().openInPlaceText(this.#record);
  }

  cancel(): void {
    this.leave();
    this.#record = null;
  }

  /** Closes the text field. As with a click beside it, the typed text is kept. */
  leave(): void {
    if (this.#record) this.context.store.getState().closeInPlaceText(this.#record);
  }

  /** Returns shapes of approximately the same size as the text. */
  ghost(
    at: PlanPoint,
    anchor: 'LeftTop' | 'LeftMiddle',
    text: string,
    heightMm: number,
  ): readonly PreviewShape[] {
    const height = onPaper(this.context, heightMm);
    const lines = text.split(/\r\n?|\n/);
    const right = at.x + Math.max(1, ...lines.map(({ length }) => length)) * height * 0.6;
    const totalHeight = lines.length * height * 1.2;
    const top = anchor === 'LeftTop' ? at.y : at.y + totalHeight / 2;
    const ring: PlanRing = [
      { x: at.x, y: top },
      { x: right, y: top },
      { x: right, y: top - totalHeight },
      { x: at.x, y: top - totalHeight },
    ];
    return [
      { kind: 'path', points: ring, closed: true, dash: true },
      { kind: 'label', at: { x: (at.x + right) / 2, y: top - totalHeight / 2 }, text },
    ];
  }
}
