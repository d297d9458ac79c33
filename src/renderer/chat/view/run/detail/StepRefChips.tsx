import { Globe } from 'lucide-react';
import { useMemo } from 'react';
import { openFileTab } from '../../../../app/tabs/documents';
import { findFileReferences } from '../../../../app/tabs/findFileReferences';
import { isHttpUrl } from '../../../../app/tabs/tabKinds';
import { FileIcon } from '../../../../kit/fileIcons/FileIcon';
import { contentLanguage } from '../../../../kit/text/contentLanguage';
import { fileNameOf } from '../../../../kit/text/text';
import { useOpenFileOfRun } from '../../markdown/useOpenFileOfRun';
import type { StepDetailProps } from './ToolStepDetail';

/** Shows the files and addresses that a finished step mentions, as buttons that open them. */
export function StepRefChips({ step, chatId }: StepDetailProps) {
  const { status, summary, detail, subagent_id: subagentId } = step;
  const openFileOfRun = useOpenFileOfRun();
  const references = useMemo(
    () => (status === 'running' ? [] : findFileReferences([summary, detail].filter(Boolean).join('\n'))),
    [status, summary, detail],
  );
  if (references.length === 0) return null;
  return (
    <div className="flex flex-wrap gap-1.5">
      {references.map((reference) => (
        <button
          key={reference}
          type="button"
          title={reference}
          className="flex h-6 max-w-65 items-center gap-1.5 rounded-md border bg-raised px-2 text-sm hover:border-line-strong hover:text-ink"
          onClick={() => openFileOfRun(reference, () => openFileTab(reference, { chatId, subagentId }))}
        >
          {isHttpUrl(reference) ? (
            <>
              <Globe aria-hidden="true" className="size-3.5 shrink-0 text-ink-3" />
              <span className="truncate">{reference.replace(/^https?:\/\/(www\.)?/i, '')}</span>
            </>
          ) : (
            <>
              <FileIcon filename={reference} />
              <span {...contentLanguage} className="truncate">
                {fileNameOf(reference)}
              </span>
            </>
          )}
        </button>
      ))}
    </div>
  );
}
