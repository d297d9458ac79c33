import { type KeyboardEvent, type SyntheticEvent, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { cn } from '../../../kit/cn';
import { numberIn, readTyped } from '../../../kit/text/typedNumber';
import { useArchicad, useArchicadSelector } from '../editorContext';
import type { InPlaceText, TextChanges } from '../editorTypes';
import { infoUnits } from '../fields/units';
import { paperMillimetre } from './selectionHandles';

const MIN_SIZE_PX = 4;

/** Text field on the plan, shown where the text will be, in its size and direction. */
export function InPlaceTextEditor() {
  const record = useArchicadSelector((state) => state.inPlaceText);
  const key = useRef(0);
  const last = useRef(record);
  if (record !== last.current) {
    last.current = record;
    key.current++;
  }
  return record && <TextEditor key={key.current} record={record} />;
}

/** Keeps events of the text field from the drawing below. */
const stop = (event: SyntheticEvent) => event.stopPropagation();

type Style = 'bold' | 'italic' | 'underline';

const STYLES: readonly (readonly [Style, letter: string, title: string])[] = [
  ['bold', 'B', 'Bold'],
  ['italic', 'I', 'Italic'],
  ['underline', 'U', 'Underline'],
];

function TextEditor({ record }: { readonly record: InPlaceText }) {
  const { store, canvas, drawn } = useArchicad();
  const [text, setText] = useState(record.text);
  const [styles, setStyles] = useState({
    bold: record.bold === true,
    italic: record.italic === true,
    underline: record.underline === true,
  });
  const [heightMm, setHeightMm] = useState(record.heightMm);
  const root = useRef<HTMLDivElement>(null);
  const box = useRef<HTMLDivElement>(null);
  const tools = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLTextAreaElement>(null);
  const isDone = useRef(false);

  function close(commits: boolean): void {
    if (isDone.current) return;
    isDone.current = true;
    const changes: TextChanges = {
      ...Object.fromEntries(
        STYLES.flatMap(([style]) =>
          styles[style] === (record[style] === true) ? [] : [[style, styles[style]]],
        ),
      ),
      ...(Math.abs(heightMm - record.heightMm) > 1e-9 && { heightMm }),
    };
    if (commits) record.onCommit(text, changes);
    else record.onCancel();
    store.getState().closeInPlaceText(record);
  }
  const closeNow = useRef(close);
  closeNow.current = close;

  useEffect(() => {
    const { current } = field;
    current?.focus();
    current?.setSelectionRange(current.value.length, current.value.length);
    const over = new AbortController();
    const { signal } = over;
    let isLeft = false;
    const isOutside = ({ target }: Event) => !(target instanceof Node && root.current?.contains(target));
    const leave = (event: Event) => {
      isLeft = isOutside(event);
    };
    // Runs after the release, so that the whole click still finds an open text and does nothing else.
    const end = () => isLeft && setTimeout(() => closeNow.current(true));
    window.addEventListener('pointerdown', leave, { signal, capture: true });
    window.addEventListener('pointerup', end, { signal, capture: true });
    window.addEventListener('pointercancel', end, { signal, capture: true });
    // This event comes before the page unloads, while there is still time to send the text.
    window.addEventListener('beforeunload', () => closeNow.current(true), { signal });
    return () => {
      over.abort();
      // The user switched to another tab: the typed text is kept.
      closeNow.current(true);
    };
  }, []);

  // Runs after every render, since most changes affect the size, and whenever the plan is moved or zoomed.
  useLayoutEffect(() => {
    const place = () => {
      const view = canvas();
      if (!view || !box.current || !tools.current) return;
      const [x, y] = view.planToScreen(record.at);
      const size = heightMm * view.view().scale * paperMillimetre(store.getState());
      const { style } = box.current;
      style.fontSize = `${Math.max(MIN_SIZE_PX, size)}px`;
      style.transform = `translate(${x}px, ${y}px) rotate(${-record.angle}rad) translate(${shiftOf(record.anchor)})`;
      const area = root.current?.getBoundingClientRect();
      if (!area) return;
      const { left, top, bottom } = box.current.getBoundingClientRect();
      const { offsetWidth, offsetHeight } = tools.current;
      const toolsLeft = Math.max(2, Math.min(left - area.left, area.width - offsetWidth - 2));
      const above = top - area.top - offsetHeight - 6;
      const toolsTop = above >= 2 ? above : Math.max(2, bottom - area.top + 6);
      tools.current.style.transform = `translate(${toolsLeft}px, ${toolsTop}px)`;
    };
    place();
    return drawn.on(place);
  });

  const onKeyDown = (event: KeyboardEvent) => {
    event.stopPropagation();
    if (event.nativeEvent.isComposing) return;
    const isCommit = event.key === 'Enter' && (event.ctrlKey || event.metaKey);
    if (event.key !== 'Escape' && !isCommit) return;
    event.preventDefault();
    close(isCommit);
  };
  const textClass = cn(
    'block min-w-[0.6em] whitespace-pre leading-[1.2]',
    styles.bold ? 'font-bold' : 'font-normal',
    styles.italic && 'italic',
    styles.underline && 'underline',
    ALIGNMENTS[record.justification ?? ''],
  );
  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the handlers only stop events.
    <div
      ref={root}
      // Clipped, because the browser would otherwise scroll to the end of a long text.
      className="pointer-events-none absolute inset-0 overflow-clip *:pointer-events-auto"
      onKeyDown={onKeyDown}
      onPointerDown={stop}
      onDoubleClick={stop}
    >
      <div
        ref={box}
        style={{ fontFamily: record.font ? `"${record.font}", Arial, sans-serif` : 'Arial, sans-serif' }}
        className="absolute top-0 left-0 origin-top-left bg-(--ac-field)/85 outline-1 outline-(--ac-accent) outline-dashed"
      >
        {/* This invisible copy of the text gives the field its size. */}
        <span aria-hidden="true" className={cn(textClass, 'invisible')}>
          {text}
          {'\u200b'}
        </span>
        <textarea
          ref={field}
          aria-label="Text"
          spellCheck={false}
          className={cn(
            textClass,
            'absolute inset-0 size-full resize-none overflow-hidden bg-transparent p-0 outline-none',
          )}
          value={text}
          onChange={({ target }) => setText(target.value)}
        />
      </div>
      <div
        ref={tools}
        role="toolbar"
        aria-label="Text format"
        className="absolute top-0 left-0 flex h-7 items-center gap-0.5 rounded-[6px] border border-(--ac-edge) bg-(--ac-raised) px-1 text-sm shadow-md"
      >
        {STYLES.map(([style, letter, title]) => (
          <button
            key={style}
            type="button"
            title={title}
            aria-label={title}
            aria-pressed={styles[style]}
            className={cn(
              'size-5 rounded-sm hover:bg-(--ac-hover) aria-pressed:bg-(--ac-selected)',
              { bold: 'font-bold', italic: 'italic', underline: 'underline' }[style],
            )}
            onPointerDown={(event) => event.preventDefault()}
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => setStyles((now) => ({ ...now, [style]: !now[style] }))}
          >
            {letter}
          </button>
        ))}
        <span className="mx-1 h-4 w-px bg-(--ac-edge)" />
        <PaperSize value={heightMm} onChange={setHeightMm} onDone={() => field.current?.focus()} /> mm
      </div>
    </div>
  );
}

const ALIGNMENTS: Readonly<Record<string, string>> = {
  Center: 'text-center',
  Right: 'text-right',
  Full: 'text-justify',
};

/** Returns the offset of the text from its anchor, in percent of the text's own size. */
function shiftOf(anchor: string): string {
  const x = anchor.includes('Left') ? 0 : anchor.includes('Right') ? -100 : -50;
  const y = anchor.includes('Top') ? 0 : anchor.includes('Bottom') ? -100 : -50;
  return `${x}%, ${y}%`;
}

interface PaperSizeProps {
  readonly value: number;
  onChange(value: number): void;
  onDone(): void;
}

/** Number field for the text size. The text resizes while the user types. */
function PaperSize({ value, onChange, onDone }: PaperSizeProps) {
  const shown = infoUnits.num.toText(Math.round(value * 100) / 100);
  const [typed, setTyped] = useState<string | null>(null);
  return (
    <input
      type="text"
      inputMode="decimal"
      aria-label="Size on paper (mm)"
      title="Size on paper (mm)"
      className="field h-5 w-11 rounded-[5px] px-1 text-right tabular-nums"
      value={typed ?? shown}
      onChange={({ target }) => {
        setTyped(target.value);
        const size = numberIn(target.value);
        if (size !== null && size > 0) onChange(size);
      }}
      onBlur={() => {
        if (typed !== null) readTyped('number', typed);
        setTyped(null);
      }}
      onKeyDown={(event) => {
        if (event.key !== 'Enter' || event.ctrlKey || event.metaKey) return;
        // Without this, Enter would also insert a line break into the text.
        event.preventDefault();
        onDone();
      }}
    />
  );
}
