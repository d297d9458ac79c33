import { Component, type ReactNode, useEffect, useState } from 'react';
import { ErrorState } from '../loading/states';
import type { GalleryFile, GalleryPieces } from './files';

type Loaded = readonly { readonly file: GalleryFile; readonly pieces: GalleryPieces | Error }[];

/** Shows the pieces of gallery files below each other. A broken piece doesn't affect the others. */
export function Pieces({ files }: { readonly files: readonly GalleryFile[] }) {
  const [loaded, setLoaded] = useState<Loaded | null>(null);

  useEffect(() => {
    let current = true;
    const loads = files.map(async (file) => {
      const pieces = await file.load().then(
        (module) => module.default,
        (error: unknown) => {
          console.error(error);
          return error instanceof Error ? error : new Error(String(error));
        },
      );
      return { file, pieces };
    });
    void Promise.all(loads).then((all) => current && setLoaded(all));
    return () => {
      current = false;
    };
  }, [files]);

  // The screenshot tool and the tests wait for this attribute.
  return (
    <main data-gallery={loaded ? 'ready' : 'loading'} className="min-w-0 flex-1 p-8">
      {loaded?.map(({ file, pieces }) =>
        pieces instanceof Error ? (
          <ErrorState key={file.name} title={`${file.name} does not load`}>
            {pieces.message}
          </ErrorState>
        ) : (
          Object.entries(pieces).map(([name, Piece]) => (
            <section key={`${file.name} ${name}`} aria-label={name} className="mb-10">
              <h2 className="mb-3 text-ink-3 text-sm">{name}</h2>
              <PieceBoundary>
                <Piece />
              </PieceBoundary>
            </section>
          ))
        ),
      )}
    </main>
  );
}

interface BoundaryState {
  readonly error: Error | null;
}

class PieceBoundary extends Component<{ readonly children: ReactNode }, BoundaryState> {
  override state: BoundaryState = { error: null };

  static getDerivedStateFromError(error: Error): BoundaryState {
    return { error };
  }

  override render() {
    const { error } = this.state;
    return error ? <ErrorState title="This piece fails">{error.message}</ErrorState> : this.props.children;
  }
}
