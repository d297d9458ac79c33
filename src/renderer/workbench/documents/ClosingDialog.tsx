import { useEffect } from 'react';
import { useStore } from 'zustand';
import type { UnfinishedWork } from '../../app/tabs/unfinishedWork';
import { ConfirmActionDialog } from '../../kit/dialogs/ConfirmActionDialog';
import { fileNameOf } from '../../kit/text/text';
import { answerClosing, type ClosingQuestion, ClosingStore, followClosing } from './closing';

/** Tells what happens to unfinished work if the user closes the tab or the window. */
const FATES: readonly (readonly [fate: UnfinishedWork['fate'], sentence: string])[] = [
  ['kept', 'Your changes are kept, and offered again when you next open the document.'],
  ['unsent', 'If you close now, this may be lost.'],
  ['stopped', 'If you close now, this stops, and you have to start it again.'],
];

/** Maximum number of lines for each fate. */
const MAX_LINES = 6;
/** Maximum number of characters of a command. */
const COMMAND_LENGTH = 80;

/** Asks for confirmation before closing a tab, the project or the window that has unfinished work. */
export function ClosingDialog() {
  const { isAsking, question } = useStore(ClosingStore);
  useEffect(followClosing, []);
  const { title, confirmLabel } = wordingOf(question);

  return (
    <ConfirmActionDialog
      open={isAsking}
      onOpenChange={(open) => !open && answerClosing(false)}
      title={title}
      description={question && <Consequences {...question} />}
      confirmLabel={confirmLabel}
      onConfirm={() => answerClosing(true)}
    />
  );
}

function wordingOf(question: ClosingQuestion | null) {
  if (question?.closes === 'app') return { title: 'Quit Dolva?', confirmLabel: 'Quit' };
  if (question?.closes === 'project') return { title: 'Close the project?', confirmLabel: 'Close project' };
  if (!question || question.closes === 'window') {
    return { title: 'Close the window?', confirmLabel: 'Close window' };
  }
  return { title: `Close ${question.closes.tab}?`, confirmLabel: 'Close tab' };
}

function Consequences({ work, backgroundJobs, downloads }: ClosingQuestion) {
  const all = [...work, ...downloads.map(downloadWork)];
  const groups = FATES.map(([fate, sentence]) => {
    const lines = all
      .filter((each) => each.fate === fate)
      .map(({ src, label }) => `${src === null ? '' : `${fileNameOf(src)}: `}${label}.`);
    return { lines, sentence };
  });
  const jobs = backgroundJobs.map((command) =>
    command.length > COMMAND_LENGTH ? `${command.slice(0, COMMAND_LENGTH)}…` : command,
  );
  const ending = 'Dolva runs this in the background. If you close now, it ends.';
  return [...groups, { lines: jobs, sentence: ending }]
    .filter(({ lines }) => lines.length > 0)
    .map(({ lines, sentence }) => (
      <span key={sentence} className="mt-2 block first:mt-0">
        {shortened([...new Set(lines)]).map((line) => (
          <span key={line} className="block break-words">
            {line}
          </span>
        ))}
        {sentence}
      </span>
    ));
}

const downloadWork = (name: string): UnfinishedWork => ({
  src: null,
  label: `${name} is still being downloaded`,
  fate: 'stopped',
});

function shortened(lines: readonly string[]): readonly string[] {
  if (lines.length <= MAX_LINES) return lines;
  return [...lines.slice(0, MAX_LINES - 1), `… and ${lines.length - MAX_LINES + 1} more.`];
}
