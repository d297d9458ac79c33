import { ArrowUp, Check, Trash2 } from 'lucide-react';
import {
  type CSSProperties,
  type KeyboardEvent,
  type SyntheticEvent,
  useEffect,
  useRef,
  useState,
} from 'react';
import { GlassButton } from '../../kit/controls/GlassButton';
import { Hint } from '../../kit/controls/Tooltip';
import { MAX_ITEMS } from './annotations';

export interface AnnotationNoteBoxProps {
  readonly style: CSSProperties;
  readonly isEditing: boolean;
  /** Number of elements that the note is about. */
  readonly count: number;
  readonly text: string;
  readonly takesFocus: boolean;
  onText(text: string): void;
  onSubmit(text: string): void;
  onDismiss(): void;
  onRemove(): void;
}

/** Keeps events from the view below. */
const stop = (event: SyntheticEvent) => event.stopPropagation();

export function AnnotationNoteBox(props: AnnotationNoteBoxProps) {
  const { isEditing, count, takesFocus, onText, onSubmit, onDismiss, onRemove } = props;
  const [text, setText] = useState(props.text);
  const field = useRef<HTMLInputElement>(null);
  const wanted = text.trim();

  // Focuses the field only when the box opens. A later change must not take the focus from another field.
  const focusesAtFirst = useRef(takesFocus);
  useEffect(() => {
    if (focusesAtFirst.current) field.current?.focus();
  }, []);

  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation();
    if (event.nativeEvent.isComposing) return;
    if (event.key === 'Enter' && event.target === field.current && wanted) onSubmit(wanted);
    if (event.key === 'Escape') onDismiss();
  };
  const first = count > MAX_ITEMS ? `the first ${MAX_ITEMS} of ` : '';
  const about =
    count === 1 ? 'the selected element' : `${first}the ${count.toLocaleString('en-US')} selected elements`;
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the handlers only stop events
    <div
      style={props.style}
      className="pop pointer-events-auto absolute flex h-10 items-center gap-1 rounded-xl border border-line bg-raised pr-1 pl-3 text-ink shadow-md"
      onKeyDown={onKeyDown}
      onKeyUp={stop}
      onPointerDown={stop}
      onPointerMove={stop}
      onPointerUp={stop}
    >
      <input
        ref={field}
        value={text}
        placeholder="Describe a change or ask a question…"
        aria-label={`Note for ${about}`}
        className="min-w-0 flex-1 bg-transparent outline-none placeholder:text-ink-3"
        onChange={(event) => {
          setText(event.target.value);
          onText(event.target.value);
        }}
      />
      {isEditing && (
        <Hint content="Remove this annotation">
          <GlassButton size="icon" variant="ghost" aria-label="Remove this annotation" onClick={onRemove}>
            <Trash2 />
          </GlassButton>
        </Hint>
      )}
      <Hint content={isEditing ? 'Save the note' : 'Add the annotation to the message box. Nothing is sent.'}>
        <GlassButton
          size="icon"
          variant="primary"
          disabled={!wanted}
          aria-label={isEditing ? 'Save the note' : 'Add the annotation'}
          onClick={() => onSubmit(wanted)}
        >
          {isEditing ? <Check /> : <ArrowUp />}
        </GlassButton>
      </Hint>
    </div>
  );
}
