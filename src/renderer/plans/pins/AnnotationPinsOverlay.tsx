import { MessageCircle } from 'lucide-react';
import { type RefObject, useEffect, useLayoutEffect, useReducer, useRef, useState } from 'react';
import { flushSync } from 'react-dom';
import { useStore } from 'zustand';
import type { Stop } from '../../../shared/lifecycle';
import { cn } from '../../kit/cn';
import { Hint } from '../../kit/controls/Tooltip';
import type { ScreenBox } from '../planTypes';
import { AnnotationNoteBox } from './AnnotationNoteBox';
import type { AnnotationPin, AnnotationPinStore } from './annotations';
import { type CoveredEdges, notePosition, pinPosition, type Size } from './placement';

export interface AnnotationPinsOverlayProps {
  readonly store: AnnotationPinStore;
  /** The open chat. Only its pins are shown. */
  readonly chatId: string | null;
  readonly modelPath: string;
  /** Adds a listener that is called whenever the view has moved. */
  subscribe(listener: () => void): Stop;
  /** Returns the area of elements in the view, or null if they are not visible. */
  boundsOf(guids: readonly string[]): ScreenBox | null;
  readonly selected: readonly string[];
  /** Whether a pin belongs to what the view shows. */
  visible(pin: AnnotationPin): boolean;
  /** Adds an annotation for the selected elements. Returns whether it was accepted. */
  onAdd(note: string): boolean | Promise<boolean>;
  onClearSelection(): void;
  readonly autoFocus?: boolean;
  /** Space that toolbars and notices cover at the edges of the view. The note field avoids it. */
  readonly taken?: CoveredEdges;
}

/** Shows the pins of the next message over a view of a model, and a field for a note on the selection. */
export function AnnotationPinsOverlay(props: AnnotationPinsOverlayProps) {
  const { store, chatId, modelPath, subscribe, boundsOf, selected, visible } = props;
  const { pins, editingId, setEditingPin } = useStore(store);
  const layer = useRef<HTMLDivElement>(null);
  const size = useSizeOf(layer);
  useViewChanges(subscribe);
  useEffect(() => {
    if (selected.length > 0) setEditingPin(null);
  }, [selected.length, setEditingPin]);

  const own = pins.filter((pin) => pin.chatId === chatId && pin.modelPath === modelPath);
  const placed = own.filter(visible).flatMap((pin) => {
    const box = boundsOf(pin.guids);
    return box ? [{ pin, box }] : [];
  });
  const selectionBox = selected.length > 0 ? boundsOf(selected) : null;
  return (
    <div ref={layer} className="pointer-events-none absolute inset-0 overflow-hidden">
      {placed.map(({ pin, box }) => (
        <AnnotationPinMarker
          key={pin.id}
          pin={pin}
          box={box}
          size={size}
          isEditing={pin.id === editingId}
          onPress={() => {
            props.onClearSelection();
            setEditingPin(pin.id);
          }}
        />
      ))}
      {selectionBox && <SelectionOutline box={selectionBox} isDashed={false} />}
      <Note {...props} size={size} editing={own.find(({ id }) => id === editingId)} />
    </div>
  );
}

interface NoteProps extends AnnotationPinsOverlayProps {
  readonly size: Size;
  readonly editing: AnnotationPin | undefined;
}

/** Shows the note field for the edited pin, or else for the selection. */
function Note({
  store,
  size,
  editing,
  selected,
  boundsOf,
  onAdd,
  onClearSelection,
  autoFocus = true,
  taken,
}: NoteProps) {
  // Drafts by pin id, kept so that a note isn't lost when the selection changes.
  const drafts = useRef(new Map<string, string>());
  const [sent, countSent] = useReducer((count: number) => count + 1, 0);
  const guids = editing?.guids ?? selected;
  if (guids.length === 0) return null;

  const { setEditingPin, saveAnnotationNote, removeAnnotationPin } = store.getState();
  const key = editing?.id ?? 'new';
  const submit = async (note: string) => {
    if (editing) saveAnnotationNote(editing.id, note);
    else if (!(await onAdd(note))) return;
    drafts.current.delete(key);
    countSent();
  };
  return (
    <AnnotationNoteBox
      key={`${key} ${sent}`}
      style={notePosition(boundsOf(guids), size, taken)}
      isEditing={editing !== undefined}
      count={guids.length}
      text={drafts.current.get(key) ?? editing?.note ?? ''}
      takesFocus={autoFocus || editing !== undefined}
      onText={(text) => drafts.current.set(key, text)}
      onSubmit={(note) => void submit(note)}
      onRemove={() => editing && removeAnnotationPin(editing.id)}
      onDismiss={() => {
        drafts.current.delete(key);
        if (editing) setEditingPin(null);
        else onClearSelection();
      }}
    />
  );
}

interface MarkerProps {
  readonly pin: AnnotationPin;
  readonly box: ScreenBox;
  readonly size: Size;
  readonly isEditing: boolean;
  onPress(): void;
}

function AnnotationPinMarker({ pin: { note }, box, size, isEditing, onPress }: MarkerProps) {
  const { x, y } = pinPosition(box, size);
  return (
    <>
      <SelectionOutline box={box} isDashed />
      <Hint content={note}>
        <button
          type="button"
          aria-label={`Annotation: ${note}. Change or remove it.`}
          style={{ left: x - 14, top: y - 14 }}
          className={cn(
            'pointer-events-auto absolute flex size-7 items-center justify-center rounded-full bg-accent text-on-accent shadow-md transition-transform',
            isEditing && 'scale-110',
          )}
          onPointerDown={(event) => event.stopPropagation()}
          onClick={onPress}
        >
          <MessageCircle className="size-4" />
        </button>
      </Hint>
    </>
  );
}

function SelectionOutline({ box, isDashed }: { readonly box: ScreenBox; readonly isDashed: boolean }) {
  const { x0, y0, x1, y1 } = box;
  return (
    <div
      style={{ left: x0 - 4, top: y0 - 4, width: x1 - x0 + 8, height: y1 - y0 + 8 }}
      className={cn('absolute rounded-[4px] border border-accent', isDashed && 'border-dashed')}
    />
  );
}

/** Renders again in the same frame in which the view moves. Pins would lag behind the plan otherwise. */
function useViewChanges(subscribe: AnnotationPinsOverlayProps['subscribe']): void {
  const [, redraw] = useReducer((count: number) => count + 1, 0);
  useEffect(() => {
    let isWaiting = false;
    let isCurrent = true;
    const stop = subscribe(() => {
      if (isWaiting) return;
      isWaiting = true;
      // Deferred, because the view may move while React is rendering.
      queueMicrotask(() => {
        isWaiting = false;
        if (isCurrent) flushSync(redraw);
      });
    });
    return () => {
      isCurrent = false;
      stop();
    };
  }, [subscribe]);
}

function useSizeOf(element: RefObject<HTMLElement | null>): Size {
  const [size, setSize] = useState<Size>({ width: 0, height: 0 });
  useLayoutEffect(() => {
    const { current } = element;
    if (!current) return;
    const measure = () => setSize({ width: current.clientWidth, height: current.clientHeight });
    measure();
    const observer = new ResizeObserver(measure);
    observer.observe(current);
    return () => observer.disconnect();
  }, [element]);
  return size;
}
