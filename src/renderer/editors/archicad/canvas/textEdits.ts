import type { PlanElement, PlanPoint } from '../../../../shared/cad/plan';
import { pointDistance } from '../../../../shared/geometry/rings';
import type { PlanScene } from '../../../plans/planTypes';
import type { ArchicadEditor, EditSpecOf, InPlaceText, TextChanges } from '../editorTypes';
import { elementHotspots } from '../geometry/hotspots';
import { activeDatabaseId } from '../store/readers';
import { reopenText } from '../tools/drafting/reopenText';
import { paperMillimetre, pointOnElementText, selectedIn, shownElements } from './selectionHandles';

const USUAL_HEIGHT_MM = 2.5;

/** Returns the selected text at a point, or null near its nodes, which move the text. */
export function textAt(
  { store }: ArchicadEditor,
  scene: PlanScene,
  point: PlanPoint,
  tolerance: number,
): PlanElement | null {
  const state = store.getState();
  const scale = paperMillimetre(state);
  const isWritten = ({ text, label }: PlanElement) => text ?? (label && label.labelClass !== 'Symbol');
  const element = selectedIn(state, scene).find(
    (each) => isWritten(each) && pointOnElementText(each, point, scale, scene),
  );
  if (!element) return null;
  const { nodes } = elementHotspots(element, shownElements(state), undefined, scale);
  return nodes.some((node) => pointDistance(node, point) <= tolerance) ? null : element;
}

/** Opens a text element for editing on the plan. */
export function editText({ store, edits }: ArchicadEditor, element: PlanElement): void {
  const { text, label, guid } = element;
  const block = text ?? label;
  if (!block) return;
  const { style = {}, runs = 1 } = block;
  const { bold, italic, underline, font, justification } = style;
  const initial = {
    text: block.text.replace(/\r\n?/g, '\n'),
    bold: bold === true,
    italic: italic === true,
    underline: underline === true,
    heightMm: style.height ?? text?.height ?? USUAL_HEIGHT_MM,
  };
  // Stored now, because another view may be active when the user finishes.
  const databaseId = activeDatabaseId(store.getState());
  const { activeViewId } = store.getState();
  const open = (written: string, before: TextChanges) => {
    // Others may change the text while it is open, and their text must not be overwritten unseen.
    const { openInPlaceText, live } = store.getState();
    const onCommit = commit(before, live?.revision);
    openInPlaceText({ ...inPlaceText, ...before, text: written, onCommit });
  };
  const commit =
    (before: TextChanges, revision: string | null | undefined) =>
    (typed: string, more: TextChanges): void => {
      const changes = { ...before, ...more };
      const spec = textEditSpec(element, initial, typed, changes);
      if (!spec) return;
      if (runs > 1) {
        store.getState().setCanvasNotice('This text has several styles: the Archicad plugin gives it one.');
      }
      const sent = edits.runEdit({ ...spec, isKept: true }, [guid], databaseId, revision);
      void reopenText(store, activeViewId, sent, () => open(typed, changes));
    };
  const inPlaceText: Omit<InPlaceText, 'onCommit'> = {
    ...initial,
    at: block.position,
    anchor: style.anchor ?? (text ? 'LeftTop' : 'LeftMiddle'),
    angle: style.angle ?? text?.angle ?? 0,
    ...(font !== undefined && { font }),
    ...(justification !== undefined && { justification }),
    prompt: 'Type Text.',
    onCancel() {},
  };
  open(initial.text, {});
}

/** Returns null if nothing has changed or the text would be empty. */
export function textEditSpec(
  { label }: Pick<PlanElement, 'label'>,
  initial: Required<TextChanges> & { readonly text: string },
  text: string,
  { bold, italic, underline, heightMm }: TextChanges,
): EditSpecOf<'modify'> | null {
  if (text.trim() === '') return null;
  const style = {
    ...(bold !== undefined && bold !== initial.bold && { bold }),
    ...(italic !== undefined && italic !== initial.italic && { italic }),
    ...(underline !== undefined && underline !== initial.underline && { underline }),
    ...(heightMm !== undefined &&
      heightMm > 0 &&
      Math.abs(heightMm - initial.heightMm) > 1e-6 && { height: heightMm }),
  };
  const fields = { ...(text !== initial.text && { text }), ...(Object.keys(style).length > 0 && { style }) };
  if (Object.keys(fields).length === 0) return null;
  return label
    ? { op: 'modify', fields: { Label: fields }, label: 'Edit Label' }
    : { op: 'modify', fields: { Text: fields }, label: 'Edit Text' };
}
