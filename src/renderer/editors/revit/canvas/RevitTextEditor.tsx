import { type KeyboardEvent, useEffect, useLayoutEffect, useRef } from 'react';
import { cn } from '../../../kit/cn';
import { useRevit, useRevitEditor } from '../editorContext';
import type { TextEditState } from '../editorTypes';
import { activeRevitView, revitViewIdOf, revitViewInfo } from '../store/readers';
import { commitNote, noteStyle, TEXT_TOOL } from '../tools/annotations/textNotes';

// Sizes in pixels.
const MIN_SIZE = 11;
const MIN_WIDTH = 60;
const DEFAULT_WIDTH = 140;
const GAP = 6;
/** Height in pixels of the view control bar and the notes at the lower edge of the view. */
const LOWER_EDGE = 44;

const FIELDS = 'input, textarea';

const nothing = () => {};
/** Used if no tool is running that could record the placement. */
const NOWHERE = { creates: nothing, placed: nothing, publish: nothing, redraw: nothing };

/** Field for typing a text note, shown on the plan at the position and size of the note. */
export function RevitTextEditor() {
  const { store, edits } = useRevitEditor();
  const root = useRef<HTMLDivElement>(null);
  const note = useRevit((state) => state.textEdit);
  const viewId = useRevit((state) => revitViewIdOf(state, activeRevitView(state)));
  const isReady = useRevit(({ phase }) => phase === 'ready');
  const isShown = note?.viewId === viewId;
  useEffect(() => {
    // If the view changes, the text tool commits its note. A reopened note may have no tool, so it is
    // committed here.
    if (isReady && !isShown) commitNote({ store, edits, ...NOWHERE });
  }, [store, edits, isReady, isShown]);
  return (
    // Clipped, because the browser would otherwise scroll to the end of a long text.
    <div ref={root} tabIndex={-1} className="pointer-events-none absolute inset-0 overflow-clip outline-none">
      {note && isReady && isShown && (
        <NoteField
          key={`${note.id} ${note.at.x} ${note.at.y}`}
          note={note}
          // Keeps the focus in the editor, so that the next keys are not lost.
          onClosed={() => root.current?.focus({ preventScroll: true })}
        />
      )}
    </div>
  );
}

interface NoteFieldProps {
  readonly note: TextEditState;
  onClosed(): void;
}

function NoteField({ note, onClosed }: NoteFieldProps) {
  const { store, edits, tools, canvas, drawn } = useRevitEditor();
  const placement = useRevit((state) => state.placement);
  const box = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const help = useRef<HTMLParagraphElement>(null);
  const { mode, at, widthMm, value } = note;
  const isNew = mode === 'new';
  const { sizeMm, align } = noteStyle(note, store.getState());

  const noteTool = () => (isNew && tools.active()?.spec.tool === TEXT_TOOL ? tools : null);
  function commit(): void {
    const tool = noteTool();
    if (tool) tool.command('place.commitText');
    else commitNote({ store, edits, ...NOWHERE });
  }
  function cancel(): void {
    const tool = noteTool();
    if (tool) tool.command('place.cancelText');
    else store.getState().setTextEdit(null);
  }

  useEffect(() => {
    const timer = setTimeout(() => {
      field.current?.focus({ preventScroll: true });
      // The text of a reopened note is not selected, so that it isn't overwritten by accident.
      const { value: now, original = '' } = store.getState().textEdit ?? {};
      if (now === original) field.current?.select();
    });
    return () => clearTimeout(timer);
  }, [store]);
  // Returns the focus to the field after the user has changed a setting, such as the alignment.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the effect depends on the settings of the note.
  useEffect(() => {
    if (!document.activeElement?.matches(FIELDS)) field.current?.focus({ preventScroll: true });
  }, [placement]);

  // Runs after every render and after every frame of the plan, because both can change the position or size.
  useLayoutEffect(() => {
    const place = () => {
      const plan = canvas();
      const pane = box.current?.parentElement;
      if (!plan || !pane || !box.current || !field.current || !help.current) return;
      const state = store.getState();
      const { scale } = revitViewInfo(state, activeRevitView(state));
      const millimetre = (scale * plan.view().scale) / 1000;
      const [x, y] = plan.planToScreen(at);
      box.current.style.transform = `translate(${x}px, ${y}px) translate(${-100 * asideOf(note, align)}%)`;
      const { style } = field.current;
      style.fontSize = `${Math.max(MIN_SIZE, sizeMm * millimetre)}px`;
      if (widthMm !== null) style.width = `${Math.max(MIN_WIDTH, widthMm * millimetre)}px`;
      else {
        // At the edge of the view, the field scrolls, so that the cursor stays visible.
        const room = Math.max(MIN_WIDTH, pane.clientWidth - x - GAP);
        style.minWidth = `${Math.min(DEFAULT_WIDTH, room)}px`;
        style.maxWidth = align === 'left' ? `${room}px` : '';
      }
      placeHelp(help.current, box.current, pane);
      for (const element of [box.current, help.current]) element.style.opacity = '1';
    };
    place();
    return drawn.on(place);
  });

  const onKeyDown = (event: KeyboardEvent) => {
    if (event.nativeEvent.isComposing) return;
    const isCommit = event.key === 'Enter' && !event.shiftKey;
    if (event.key !== 'Escape' && !isCommit) return;
    event.preventDefault();
    event.stopPropagation();
    if (isCommit) commit();
    else cancel();
    onClosed();
  };
  return (
    <>
      <div ref={box} className="pointer-events-auto absolute top-0 left-0 opacity-0">
        <textarea
          ref={field}
          aria-label={isNew ? 'New text note' : 'Edit text note'}
          placeholder={isNew ? 'Type the text' : undefined}
          spellCheck
          wrap={widthMm === null ? 'off' : 'soft'}
          rows={value.split('\n').length}
          className={cn(
            'field-sizing-content block resize-none overflow-hidden rounded-xs bg-surface p-0 text-ink leading-[1.25]',
            'outline-2 outline-accent outline-offset-2 placeholder:text-ink-3',
            { left: 'text-left', center: 'text-center', right: 'text-right' }[align],
          )}
          style={{ fontFamily: 'Arial, Helvetica, sans-serif' }}
          value={value}
          onChange={({ target }) => store.getState().updateTextEdit({ value: target.value })}
          onKeyDown={onKeyDown}
          // A new note stays open, because its settings are outside of the field.
          onBlur={() => !isNew && commit()}
        />
      </div>
      <p
        ref={help}
        className="absolute top-0 left-0 whitespace-nowrap rounded-sm bg-raised px-1.5 py-0.5 text-ink-2 text-xs opacity-0 shadow-sm"
      >
        Enter places · Shift+Enter new line · Esc cancels
      </p>
    </>
  );
}

/** Places the help below the text, or above it near the lower edge of the view. */
function placeHelp(help: HTMLElement, box: HTMLElement, pane: HTMLElement): void {
  const area = pane.getBoundingClientRect();
  const { left, top, bottom } = box.getBoundingClientRect();
  const { offsetWidth: width, offsetHeight: height } = help;
  const x = Math.max(GAP, Math.min(left - area.left, area.width - width - GAP));
  const isLow = bottom + GAP + height > area.bottom - LOWER_EDGE;
  const y = (isLow ? top - GAP - height : bottom + GAP) - area.top;
  help.style.transform = `translate(${x}px, ${y}px)`;
}

/**
 * Returns the share of the note's width to the left of its point. For new notes with line wrapping, the point
 * is the upper left corner.
 */
function asideOf({ mode, widthMm }: TextEditState, align: 'left' | 'center' | 'right'): number {
  if (mode === 'new' && widthMm !== null) return 0;
  return { left: 0, center: 0.5, right: 1 }[align];
}
