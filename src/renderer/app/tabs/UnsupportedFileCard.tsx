import { FolderOpen } from 'lucide-react';
import { GlassButton } from '../../kit/controls/GlassButton';
import { ViewerFrame } from '../../kit/controls/toolbar';
import { FileIcon } from '../../kit/fileIcons/FileIcon';
import { contentLanguage } from '../../kit/text/contentLanguage';
import { fileNameOf, formatBytes } from '../../kit/text/text';
import { OpenInAppButton } from '../files/OpenInAppButton';
import { showInFolder } from '../files/showInFolder';
import type { DocumentTab } from './EditorTabsStore';
import { localPathOf } from './EditorTabsStore';
import { pathExtension } from './tabKinds';

export interface UnsupportedFileCardProps {
  readonly tab: DocumentTab;
  readonly reason?: string;
  /** File size in bytes. */
  readonly size?: number;
  readonly missing?: boolean;
}

/** Shows details of a file without a preview, and buttons to open it elsewhere. */
export function UnsupportedFileCard({ tab, reason, size, missing = false }: UnsupportedFileCardProps) {
  const path = localPathOf(tab);
  const name = tab.src ? fileNameOf(tab.src) : tab.title;
  const extension = pathExtension(tab.src ?? '');
  const details = [extension.toUpperCase(), formatBytes(size)].filter((detail) => detail !== '');
  return (
    <ViewerFrame className="items-center justify-center gap-4 p-6 text-center">
      <FileIcon filename={name} className="size-12" />
      <div className="max-w-90">
        <p {...contentLanguage} className="truncate font-medium text-md" title={name}>
          {name}
        </p>
        {details.length > 0 && <p className="mt-0.5 text-ink-3 text-sm">{details.join(' · ')}</p>}
        <p className="mt-2 text-balance text-ink-2">
          {reason ?? (extension ? `No preview for .${extension} files.` : 'No preview for this file.')}
        </p>
      </div>
      {path !== null && !missing && (
        <div className="flex gap-2">
          <OpenInAppButton src={path} />
          <GlassButton size="xs" onClick={() => showInFolder(path)}>
            <FolderOpen aria-hidden="true" /> Show in folder
          </GlassButton>
        </div>
      )}
    </ViewerFrame>
  );
}
