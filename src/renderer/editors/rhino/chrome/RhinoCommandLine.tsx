import { type KeyboardEvent, useEffect, useRef, useState } from 'react';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { OpenInAppButton } from '../../../app/files/OpenInAppButton';
import { cn } from '../../../kit/cn';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { Hint } from '../../../kit/controls/Tooltip';
import { narrowText } from '../../../kit/text/text';
import { startsWithSpace } from '../commands/table';
import { useRhino, useRhinoState } from '../editorContext';
import type { RhinoDocState, RhinoHistoryLine } from '../editorTypes';

const NO_NAMES: readonly string[] = [];
/** Matches answers that may go on after a space: feet without inches, "10," without the next coordinate, and "5<". */
const UNFINISHED = /'[^"]*$|[,<]\s*$/;

/** Shows the command history, the current prompt, and a field for commands and values. */
export function RhinoCommandLine() {
  const { commands, runner, bindCommandInput } = useRhino();
  const names = useRhinoState(({ catalog }) => catalog?.commands ?? NO_NAMES);
  const prompt = useRhinoState(promptOf);
  const isRhinoBusy = useRhinoState(({ command }) => command?.active === true);
  const [text, setText] = useState('');
  const completion = completionOf(text, names);

  function submit(): void {
    setText('');
    commands.submit(narrowText(text));
  }

  function onKeyDown(event: KeyboardEvent<HTMLInputElement>): void {
    if (event.nativeEvent.isComposing) return;
    // As in Rhino, the space bar submits an answer or the name of a command. In other texts, it types a space.
    const isEnter = event.key === ' ' && (runner.asks ? !UNFINISHED.test(text) : startsWithSpace(text));
    switch (isEnter ? 'Enter' : event.key) {
      case 'Tab':
        if (!completion || event.shiftKey) return;
        setText(completion);
        break;
      case 'Enter':
        submit();
        // Releases the keyboard, so that keys such as Undo apply to the document. The next letter focuses the
        // field again.
        event.currentTarget.blur();
        break;
      case 'Escape':
        setText('');
        runner.cancel();
        event.currentTarget.blur();
        break;
      default:
        return;
    }
    event.preventDefault();
  }

  /**
   * Types a point for the comma of the number pad, because commas separate coordinates. Unlike `keydown`, this
   * event also reaches the field for the key that has just focused it.
   */
  function onKeyPress(event: KeyboardEvent<HTMLInputElement>): void {
    if (event.code !== 'NumpadDecimal' || event.key !== ',') return;
    event.preventDefault();
    const { currentTarget: field } = event;
    field.setRangeText('.', field.selectionStart ?? 0, field.selectionEnd ?? 0, 'end');
    setText(field.value);
  }

  return (
    <section aria-label="Command line" className="shrink-0 border-b bg-canvas font-mono text-xs">
      <History />
      <div className="flex h-8 items-center gap-2 border-line border-t px-2">
        <Hint content={prompt} side="bottom">
          <span role="status" className="max-w-[60%] shrink-0 truncate text-ink">
            {prompt}:
          </span>
        </Hint>
        <form
          className="relative h-full min-w-0 flex-1"
          onSubmit={(event) => {
            event.preventDefault();
            submit();
          }}
        >
          {completion && (
            <span aria-hidden="true" className="absolute inset-0 flex items-center overflow-hidden">
              <span className="invisible whitespace-pre">{text}</span>
              <span className="text-ink-3">{completion.slice(text.length)}</span>
            </span>
          )}
          <input
            ref={(input) => (input ? bindCommandInput(input) : undefined)}
            aria-label="Command"
            className="relative size-full bg-transparent text-ink outline-none disabled:opacity-50"
            autoComplete="off"
            spellCheck={false}
            disabled={isRhinoBusy}
            value={text}
            onChange={({ target }) => setText(target.value)}
            onKeyDown={onKeyDown}
            onKeyPress={onKeyPress}
          />
        </form>
        {isRhinoBusy && <RunningCommandButtons />}
      </div>
    </section>
  );
}

function promptOf({ command, runner }: RhinoDocState): string {
  if (!command?.active) return runner.prompt || 'Command';
  return command.dialog ? 'Rhino is showing a dialog' : `Rhino: ${command.prompt}`;
}

/** Returns the first Rhino command that starts with the text, or null if there is nothing to complete. */
function completionOf(text: string, names: readonly string[]): string | null {
  if (text === '' || /\s/.test(text)) return null;
  const typed = text.toLowerCase();
  const name = names.find((each) => each.toLowerCase().startsWith(typed));
  return name && name.length > text.length ? name : null;
}

const LINE_LOOKS: Readonly<Record<RhinoHistoryLine['kind'], string>> = {
  input: 'text-ink-2',
  error: 'text-danger',
  output: 'text-ink-3',
};

function History() {
  const history = useRhinoState((state) => state.history);
  const list = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: scrolls down after each new line
  useEffect(() => {
    list.current?.scrollTo({ top: list.current.scrollHeight });
  }, [history]);
  return (
    <div ref={list} role="log" aria-label="Command history" className="h-12 overflow-y-auto px-2">
      {history.map(({ text, kind }, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: lines have no other unique key
        <div key={at} className={cn('selectable h-4 truncate leading-4', LINE_LOOKS[kind])}>
          {text}
        </div>
      ))}
    </div>
  );
}

/** Buttons for a command that is waiting in Rhino's own window. */
function RunningCommandButtons() {
  const { src, store } = useRhino();
  const isLive = useRhinoState(({ tier }) => tier === 'live');
  const hasDialog = useRhinoState(({ command }) => command?.dialog === true);
  if (!isLive) return null;

  async function pressEnter(): Promise<void> {
    const { log } = store.getState();
    try {
      const answer = await dolva.rhino.enter(src);
      if (answer.status !== 'ok') log(answer.message, 'error');
    } catch (error) {
      log(coreErrorMessage(error), 'error');
    }
  }

  return (
    <span className="flex shrink-0 items-center gap-1 font-sans">
      {!hasDialog && (
        <GlassButton size="xs" onClick={() => void pressEnter()}>
          Enter
        </GlassButton>
      )}
      <OpenInAppButton src={src} app="rhino" primary={false} />
    </span>
  );
}
