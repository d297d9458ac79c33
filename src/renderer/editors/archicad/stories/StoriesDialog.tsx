import { type KeyboardEvent, useRef, useState } from 'react';
import { toast } from 'sonner';
import { type ArchicadStory, storyTitle } from '../../../../shared/cad/archicad/answers/stories';
import { cn } from '../../../kit/cn';
import { Dialog, DialogDescription } from '../../../kit/dialogs/Dialog';
import { isAccepted } from '../../kit/edits/outcome';
import { missingResponseText, useResponse } from '../../kit/useResponse';
import { ArchicadDialog, DialogButton, DialogFooter, DialogTitleBar } from '../chrome/dialogKit';
import { useDiscardQuestion } from '../dialogs/kit/ProjectDialog';
import { useProjectEdits } from '../dialogs/kit/useProjectEdits';
import { useArchicad } from '../editorContext';
import { keepsDraft, NumberField, TextField } from '../fields/fields';
import {
  deletionQuestion,
  readStories,
  removedStories,
  STORY_LIMIT_TEXT,
  type Stories,
  storiesDiffer,
  storyEdits,
  writtenStories,
} from './stories';

export interface StoriesDialogProps {
  /** Index of the story that is selected first, for example to be deleted. */
  readonly story?: number | null;
}

export function StoriesDialog({ story = null }: StoriesDialogProps) {
  const { src, store } = useArchicad();
  const { isSending, send } = useProjectEdits();
  const [before, setBefore] = useState<Stories | null>(null);
  const [stories, setStories] = useState<Stories>([]);
  const { value: read, isMissing } = useResponse(src, () => readStories(src));
  const [isTyping, setIsTyping] = useState(false);
  const [selected, setSelected] = useState(story);
  if (read !== before) {
    setBefore(read);
    setStories(read ?? []);
  }

  const { closeDialog: close } = store.getState();
  const isChanged = before !== null && storiesDiffer(before, stories);
  const confirmDiscard = useDiscardQuestion((isChanged || isTyping) && !isSending);
  /** Whether the last edited field has accepted its text. */
  const isValid = useRef(true);

  /** Returns false if the change is refused. */
  function change(edit: (stories: Stories) => Stories): boolean {
    const next = edit(stories);
    const flat = next.find(({ height }) => height <= 0);
    if (flat) {
      toast.message(`The height of ${storyTitle(flat)} must be above zero`, {
        id: 'typed',
      });
      return false;
    }
    setStories(next);
    isValid.current = true;
    return true;
  }

  function apply(): void {
    if (!before || isSending) return;
    // OK is also enabled while the user types, so it is possible that nothing has changed.
    if (!isChanged) {
      close();
      return;
    }
    const removed = removedStories(before, stories, store.getState().plan?.elements ?? []);
    const op = {
      op: 'ac.stories' as const,
      stories: writtenStories(stories),
      before: writtenStories(before),
      ...(removed.length > 0 && { allowDelete: removed.map(({ index }) => index) }),
    };
    const question = removed.length > 0 && { question: deletionQuestion(removed) };
    send(
      { ops: [op], label: 'Change the stories', ...question },
      (outcome) => isAccepted(outcome) && close(),
    );
  }

  const applyNow = useRef(apply);
  applyNow.current = apply;
  function onKeyDown({ key, target, nativeEvent }: KeyboardEvent): void {
    const isField = target instanceof HTMLInputElement && target.type === 'text';
    if (key !== 'Enter' || !isField || nativeEvent.isComposing) return;
    isValid.current = !target.matches('[data-draft]');
    // Waits until the field has accepted its text. If the field refused it, the dialog stays open for a
    // correction.
    setTimeout(() => isValid.current && applyNow.current());
  }

  const top = stories.at(-1)?.index;
  const bottom = stories[0]?.index;
  const isEnd = selected !== null && (selected === top || selected === bottom);
  const hintFor = (place: string) => `Select the ${place} (${STORY_LIMIT_TEXT})`;
  return (
    <Dialog open onOpenChange={() => confirmDiscard(close)}>
      <ArchicadDialog
        className="sm:max-w-[600px]"
        onEscapeKeyDown={keepsDraft}
        onKeyDownCapture={onKeyDown}
        onInput={() => setIsTyping(true)}
        onBlur={() => setIsTyping(false)}
      >
        <DialogTitleBar title="Story Settings" />
        <DialogDescription className="px-3 pt-3 text-(--ac-text-2) text-sm">
          A new height moves the stories above it. {STORY_LIMIT_TEXT}.
        </DialogDescription>
        <div
          inert={isSending}
          className="m-3 max-h-[322px] overflow-y-auto rounded-[6px] border border-(--ac-edge)"
        >
          <table className="w-full border-collapse text-sm">
            <thead className="sticky top-0 z-10 bg-(--ac-band) text-(--ac-text-2) text-xs">
              <tr className="h-[22px] text-left *:px-2 *:font-medium">
                <th className="w-10 text-right">No.</th>
                <th>Name</th>
                <th className="text-right">Elevation (mm)</th>
                <th className="text-right">Height (mm)</th>
                <th className="text-center">On Sections</th>
              </tr>
            </thead>
            <tbody>
              {stories.toReversed().map((story) => (
                <StoryRow
                  key={story.index}
                  story={story}
                  isTop={story.index === top}
                  isSelected={story.index === selected}
                  isTabStop={story.index === (selected ?? top)}
                  onSelect={() => setSelected(story.index)}
                  onChange={change}
                />
              ))}
            </tbody>
          </table>
          {stories.length === 0 && (
            <p className="px-3 py-4 text-center text-(--ac-text-2)">
              {isMissing ? missingResponseText('Archicad') : 'Reading Archicad…'}
            </p>
          )}
        </div>
        <DialogFooter>
          <DialogButton
            disabled={selected === null || selected !== top}
            title={selected === null || selected !== top ? hintFor('top story') : undefined}
            className="disabled:pointer-events-auto"
            onClick={() => setStories(storyEdits.insertAbove)}
          >
            Insert Above
          </DialogButton>
          <DialogButton
            disabled={selected === null || selected !== bottom}
            title={selected === null || selected !== bottom ? hintFor('bottom story') : undefined}
            className="disabled:pointer-events-auto"
            onClick={() => setStories(storyEdits.insertBelow)}
          >
            Insert Below
          </DialogButton>
          <DialogButton
            disabled={!isEnd || stories.length < 2}
            title={isEnd ? undefined : hintFor('top or bottom story')}
            className="mr-auto disabled:pointer-events-auto"
            onClick={() => {
              if (selected !== null) setStories((now) => storyEdits.remove(now, selected));
              setSelected(null);
            }}
          >
            Delete
          </DialogButton>
          {isSending && <span className="text-(--ac-text-2)">Sending to Archicad…</span>}
          <DialogButton onClick={close}>{isSending ? 'Close' : 'Cancel'}</DialogButton>
          <DialogButton primary disabled={isSending || (!isChanged && !isTyping)} onClick={apply}>
            OK
          </DialogButton>
        </DialogFooter>
      </ArchicadDialog>
    </Dialog>
  );
}

interface StoryRowProps {
  readonly story: ArchicadStory;
  readonly isTop: boolean;
  readonly isSelected: boolean;
  /**
   * Whether the Tab key stops at the fields. A focused row is selected, so on the way to the buttons, Tab must not
   * pass through other rows.
   */
  readonly isTabStop: boolean;
  onSelect(): void;
  onChange(change: (stories: Stories) => Stories): boolean;
}

/** Moves the focus to the row above or below, to the field in the same column if it is enabled. */
function moveToNextRow(event: KeyboardEvent<HTMLTableRowElement>): void {
  const { key, target, currentTarget: row } = event;
  const next =
    key === 'ArrowUp' ? row.previousElementSibling : key === 'ArrowDown' ? row.nextElementSibling : null;
  if (!next || !(target instanceof HTMLElement)) return;
  const column = target.closest('td')?.cellIndex ?? 0;
  const field =
    next.children[column]?.querySelector<HTMLInputElement>('input:enabled') ?? next.querySelector('input');
  event.preventDefault();
  field?.focus();
  field?.select();
}

function StoryRow({ story, isTop, isSelected, isTabStop, onSelect, onChange }: StoryRowProps) {
  const { index, name, level, height, dispOnSections } = story;
  const change = <Value,>(edit: (stories: Stories, index: number, value: Value) => Stories, value: Value) =>
    onChange((stories) => edit(stories, index, value));
  const label = storyTitle(story);
  const tabIndex = isTabStop ? 0 : -1;
  return (
    <tr
      aria-selected={isSelected}
      className={cn('h-7 border-(--ac-separator) border-t *:px-2', isSelected && 'bg-(--ac-selected)')}
      onClick={onSelect}
      onFocus={onSelect}
      onKeyDown={moveToNextRow}
    >
      <td className="text-right text-(--ac-text-3) tabular-nums">{index}</td>
      <td>
        <TextField
          aria-label={`Name of ${label}`}
          tabIndex={tabIndex}
          width={180}
          allowEmpty={false}
          value={name || null}
          placeholder={label}
          onCommit={(text) => change(storyEdits.name, text)}
        />
      </td>
      <td className="text-right">
        <NumberField
          aria-label={`Elevation of ${label}`}
          tabIndex={tabIndex}
          width={90}
          value={level}
          onCommit={(metres) => change(storyEdits.level, metres)}
        />
      </td>
      <td className="text-right">
        <NumberField
          aria-label={`Height of ${label}`}
          tabIndex={tabIndex}
          width={90}
          value={height}
          disabled={isTop}
          {...(isTop && { title: 'The top story has no story above it to measure to' })}
          onCommit={(metres) => change(storyEdits.height, metres)}
        />
      </td>
      <td className="text-center">
        <input
          type="checkbox"
          aria-label={`${label} on sections`}
          tabIndex={tabIndex}
          className="mx-auto block accent-(--ac-accent)"
          checked={dispOnSections}
          onChange={({ target }) => change(storyEdits.onSections, target.checked)}
        />
      </td>
    </tr>
  );
}
