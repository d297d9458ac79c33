import { toast } from 'sonner';
import { numberOr } from '../../../../../shared/read';
import type { PreviewShape } from '../../../../plans/tools/previewShapes';
import type { RevitDocState, RevitDocStore, RevitToolContext, TextEditState } from '../../editorTypes';
import { activeRevitView, revitViewIdOf, shownRevitElement, storyOf } from '../../store/readers';
import { isSamePlacement, type Place, runRevitPlacement } from '../placement/runRevitPlacement';
import { placementTypeRef, planXY, roundLength } from '../placement/values';
import { annotationSpec } from './annotation';

/** Text notes while the user types them, and how they are sent to Revit. */

export const TEXT_TOOL = 'text';

const DEFAULT_SIZE_MM = 2.5;
const MM_PER_INCH = 25.4;

/**
 * Returns the text height on paper in mm, taken from the name of the type, because Revit doesn't return it
 * separately.
 */
export function textSizeOf(typeName: string | undefined): number {
  const [, size] = /(\d+(?:[.,]\d+)?)\s*mm/i.exec(typeName ?? '') ?? [];
  const [, above, below] = /(\d+)\s*\/\s*(\d+)\s*["″”]/.exec(typeName ?? '') ?? [];
  const millimetres = size ? Number(size.replace(',', '.')) : (Number(above) / Number(below)) * MM_PER_INCH;
  return millimetres > 0 && Number.isFinite(millimetres) ? millimetres : DEFAULT_SIZE_MM;
}

const ALIGNMENTS = ['left', 'center', 'right'] as const;

/** Returns the settings of the text tool, which are kept after the tool has ended. */
const placementOf = ({ placementByTool }: Pick<RevitDocState, 'placementByTool'>) =>
  placementByTool.get(TEXT_TOOL) ?? null;

/** Returns the size and alignment of the note that is being typed. */
export function noteStyle(
  { mode, sizeMm, align }: Pick<TextEditState, 'mode' | 'sizeMm' | 'align'>,
  state: Pick<RevitDocState, 'placementByTool'>,
): { readonly sizeMm: number; readonly align: (typeof ALIGNMENTS)[number] } {
  if (mode === 'edit') return { sizeMm: sizeMm ?? DEFAULT_SIZE_MM, align: align ?? 'left' };
  const placement = placementOf(state);
  return {
    sizeMm: textSizeOf(placement?.type?.name),
    align: ALIGNMENTS[numberOr(placement?.values.align, 0)] ?? 'left',
  };
}

const writtenText = (typed: string): string => typed.trimEnd().replace(/\r\n?/g, '\n');

type Hand = Place & Pick<RevitToolContext, 'store'>;

/** Closes the text field and sends the note to Revit. Returns whether a new note was sent. */
export function commitNote(hand: Hand): boolean {
  const { store, edits } = hand;
  const { textEdit: note, setTextEdit } = store.getState();
  if (!note) return false;
  setTextEdit(null);
  const text = writtenText(note.value);
  if (text === '') return false;
  if (note.mode === 'new') return placeNote(hand, note, text);
  if (note.id !== undefined && text !== writtenText(note.original ?? '')) {
    const original = shownRevitElement(store.getState(), note.id)?.annotation?.text ?? note.original;
    if (writtenText(original ?? '') !== writtenText(note.original ?? '')) {
      toast.error(`Edit Text: this note now says “${original}” in Revit. Enter replaces it, Esc keeps it.`);
      // Deferred until the field has closed, because only a new field takes the focus.
      setTimeout(() => reopenNote(store, { ...note, original }));
      return false;
    }
    void edits.runEdit({ type: 'text', text }, [note.id]).then(({ status }) => {
      if (status === 'refused') reopenNote(store, note);
    });
  }
  return false;
}

/** Places a note in the view where the user began it, even if another view is active now. */
function placeNote(hand: Hand, note: TextEditState, text: string): boolean {
  const { store } = hand;
  const { at, widthMm, viewId, leader, refused } = note;
  const type = placementTypeRef(placementOf(store.getState()));
  const { align } = noteStyle(note, store.getState());
  const arrow: readonly PreviewShape[] = leader ? [{ kind: 'path', points: [leader, at] }] : [];
  const onStory = { story: () => storyOf(store.getState().plan, note.story) ?? null };
  const drawn = annotationSpec(
    onStory,
    { tool: TEXT_TOOL },
    { id: viewId },
    {
      label: 'Create Text',
      kind: 'Text',
      category: 'OST_TextNotes',
      expected: { annotation: { text } },
      data: {
        point: planXY(at),
        text,
        ...(type && { type }),
        ...(widthMm !== null && { width_mm: roundLength(widthMm) }),
        ...(align !== 'left' && { align }),
        ...(leader && { leader: { to: planXY(leader) } }),
      },
      ghost: [{ kind: 'label', at, text }, ...arrow],
    },
  );
  if (!drawn) return false;
  const spec = refused && isSamePlacement(refused, drawn) ? refused : drawn;
  runRevitPlacement(hand, spec, (_, { status }) => {
    // Only rejected notes are reopened. If the response got lost, the note may exist, and the message about
    // it offers to check.
    if (status === 'refused') reopenNote(store, { ...note, refused: spec });
  });
  return true;
}

/** Shows the text of a note again, as soon as no other tool or note is in use. */
function reopenNote(store: RevitDocStore, note: TextEditState): void {
  const isInFront = () => {
    const state = store.getState();
    return revitViewIdOf(state, activeRevitView(state)) === note.viewId;
  };
  const isFree = () => {
    const { phase, plan, tool, textEdit } = store.getState();
    if (phase !== 'ready' || textEdit || !storyOf(plan, note.story)) return false;
    return tool === null || (tool === TEXT_TOOL && isInFront());
  };
  let isOpen = false;
  const openIfFree = () => {
    if (isOpen || !isFree()) return;
    isOpen = true;
    stop();
    if (!isInFront()) store.getState().openView(note.view);
    store.getState().setTextEdit(note);
  };
  // Deferred, because the state has no tool for a moment while one tool replaces another.
  const stop = store.subscribe(() => queueMicrotask(openIfFree));
  openIfFree();
}
