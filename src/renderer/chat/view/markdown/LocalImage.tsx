import { useEffect, useState } from 'react';
import { useStore } from 'zustand';
import { openFileTab } from '../../../app/tabs/documents';
import { EditorTabsStore, fileVersionOf } from '../../../app/tabs/EditorTabsStore';
import { isOnKnownComputer, resolveReference } from '../../../app/tabs/fileSearch';
import { useViewerContext } from '../../../app/tabs/viewer';

export interface LocalImageProps {
  readonly path: string;
  readonly alt?: string;
  /** Folder of the text that contains the image. */
  readonly baseDir?: string;
}

/** Shows an image from disk, or its text if it can't be shown. */
export function LocalImage({ path, alt, baseDir }: LocalImageProps) {
  const [picture, setPicture] = useState<{ readonly path: string; readonly address: string } | null>(null);
  const tab = useViewerContext();
  const version = useStore(EditorTabsStore, (state) => (tab ? fileVersionOf(tab, state) : 0));
  // biome-ignore lint/correctness/useExhaustiveDependencies: a report and its images often change together.
  useEffect(() => {
    if (!isOnKnownComputer(path, baseDir)) return;
    let wanted = true;
    // The agent may refer to an image by only a part of its path.
    resolveReference(path)
      .then(({ path: found, isGuess }) => (isGuess ? null : dolva.fs.readImageDataUrl(found)))
      .then((address) => {
        if (wanted && address) setPicture({ path, address });
      })
      .catch(() => undefined);
    return () => {
      wanted = false;
    };
  }, [path, baseDir, version]);

  if (picture?.path !== path) return <span className="text-ink-3">{alt || path}</span>;
  return (
    <button
      type="button"
      title={path}
      className="cursor-zoom-in rounded-md"
      onClick={() => openFileTab(path, alt ? { title: alt } : {})}
    >
      <img src={picture.address} alt={alt ?? ''} />
    </button>
  );
}
