import { CircleAlert } from 'lucide-react';
import type { ReactNode } from 'react';
import { useStore } from 'zustand';
import { FolderStore, type OpenFolder } from '../app/folders/FolderStore';
import { GlassButton } from '../kit/controls/GlassButton';
import { closeProject } from './documents/closing';

/** Says what is wrong with the open folder, and offers what the user can do about it. */
export function FolderBanner() {
  const folder = useStore(FolderStore, (state) => state.folder);
  if (folder?.status === 'missing') return <MissingFolderBanner {...folder} />;
  if (folder?.status !== 'error') return null;
  return (
    <Banner text={folder.error ?? 'This folder could not be linked to its project.'}>
      <GlassButton size="xs" variant="primary" onClick={() => void FolderStore.getState().bind()}>
        Retry
      </GlassButton>
    </Banner>
  );
}

function MissingFolderBanner(folder: OpenFolder) {
  const { locate } = FolderStore.getState();
  return (
    <Banner text={`“${folder.name}” was moved or deleted, so its files are not available.`}>
      <GlassButton size="xs" variant="primary" onClick={() => void locate(folder)}>
        Locate…
      </GlassButton>
      <GlassButton size="xs" onClick={() => void closeProject()}>
        Close project
      </GlassButton>
    </Banner>
  );
}

function Banner({ text, children }: { readonly text: string; readonly children: ReactNode }) {
  return (
    <div role="alert" className="flex shrink-0 items-center gap-2 border-t bg-warning-soft px-3 py-1.5">
      <CircleAlert aria-hidden="true" className="size-4 shrink-0 text-warning" />
      <p className="selectable min-w-0 flex-1 truncate" title={text}>
        {text}
      </p>
      {children}
    </div>
  );
}
