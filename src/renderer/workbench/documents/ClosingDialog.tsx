import { useEffect } from 'react';
import { useStore } from 'zustand';
import { ConfirmActionDialog } from '../../kit/ConfirmActionDialog';
import { fileNameOf } from '../../kit/text';
import { answerClosing, ClosingStore, followClosing } from './closing';

/** Asks for confirmation before closing a tab or the window that has unfinished edits. */
export function ClosingDialog() {
  const { isAsking, question } = useStore(ClosingStore);
  useEffect(followClosing, []);

  return (
    <ConfirmActionDialog
      open={isAsking}
      onOpenChange={(open) => !open && answerClosing(false)}
      title={`Close ${question?.tab ?? 'the window'}?`}
      description={
        question && (
          <>
            {question.work.map(({ src, label }) => (
              <span key={src} className="block">
                {fileNameOf(src)}: {label}.
              </span>
            ))}
            Your changes are kept, and offered again when you next open the document.
          </>
        )
      }
      confirmLabel={question?.tab ? 'Close tab' : 'Close window'}
      onConfirm={() => answerClosing(true)}
    />
  );
}
