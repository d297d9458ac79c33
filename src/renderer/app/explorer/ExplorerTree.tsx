import { useEffect } from 'react';
import { useStore } from 'zustand';
import { ExplorerToolbar } from './ExplorerToolbar';
import { ExplorerStore } from './state/ExplorerStore';
import { watchExplorerChanges } from './state/watchExplorerChanges';
import { FileTree } from './tree/FileTree';

export interface ExplorerTreeProps {
  readonly rootPath: string;
  readonly rootName: string;
  onOpenFile(path: string): void;
}

/** The open folder with its toolbar and its files. */
export function ExplorerTree({ rootPath, rootName, onOpenFile }: ExplorerTreeProps) {
  const rootMissing = useStore(ExplorerStore, (state) => state.rootMissing);

  useEffect(watchExplorerChanges, []);
  useEffect(() => ExplorerStore.getState().init(rootPath), [rootPath]);

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <ExplorerToolbar rootName={rootName} rootPath={rootPath} />
      {rootMissing && (
        <p role="alert" className="mx-2 mb-1 rounded-md bg-warning-soft px-2 py-1 text-sm text-warning">
          This folder was moved or deleted.
        </p>
      )}
      <FileTree rootPath={rootPath} onOpenFile={onOpenFile} />
    </div>
  );
}
