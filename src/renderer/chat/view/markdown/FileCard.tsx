import { openFileTab } from '../../../app/tabs/documents';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { FileIcon } from '../../../kit/fileIcons/FileIcon';
import { contentLanguage } from '../../../kit/text/contentLanguage';
import { fileNameOf } from '../../../kit/text/text';
import { useOpenFileOfRun } from './useOpenFileOfRun';

export interface FileCardProps {
  readonly path: string;
  readonly name?: string;
}

/** Shows a file that the agent has created, with a button that opens it. */
export function FileCard({ path, name }: FileCardProps) {
  const openFileOfRun = useOpenFileOfRun();
  const fileName = fileNameOf(path);
  const title = name?.trim() || fileName;
  return (
    <div className="my-2 flex items-center gap-2.5 rounded-lg border border-line bg-raised py-2 pr-2 pl-3 shadow-sm">
      <FileIcon filename={fileName} className="size-6" />
      <div className="min-w-0 flex-1 leading-5">
        <div {...contentLanguage} className="truncate font-medium text-base">
          {title}
        </div>
        <div {...contentLanguage} className="truncate text-ink-3 text-sm" title={path}>
          {title === fileName ? path : fileName}
        </div>
      </div>
      <GlassButton
        size="xs"
        aria-label={`Open ${title}`}
        onClick={() => openFileOfRun(path, () => openFileTab(path, { title }))}
      >
        Open
      </GlassButton>
    </div>
  );
}
