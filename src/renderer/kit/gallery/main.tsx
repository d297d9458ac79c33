import '../../styles.css';
import { type ComponentType, StrictMode, useEffect, useState } from 'react';
import { createRoot } from 'react-dom/client';
import { fakeDolva } from '../../dev/fakeDolva';

/** What a `*.gallery.tsx` file shows: named pieces, each as a component of its own. */
export type GalleryPieces = Readonly<Record<string, ComponentType>>;

// The pieces run without a core; one that needs answers gives them itself.
globalThis.dolva ??= fakeDolva().api;

const files = import.meta.glob<{ default: GalleryPieces }>('../../**/*.gallery.tsx');
const address = new URLSearchParams(location.search);
const only = address.get('only');
const theme = address.get('theme');
document.documentElement.classList.toggle('dark', theme === 'dark');

function Gallery() {
  const [loaded, setLoaded] = useState<readonly (readonly [string, GalleryPieces])[]>([]);
  useEffect(() => {
    const wanted = Object.entries(files).filter(([path]) => only === null || path.includes(only));
    void Promise.all(wanted.map(async ([path, load]) => [path, (await load()).default] as const)).then(
      setLoaded,
    );
  }, []);
  return (
    <main data-gallery={loaded.length > 0 ? 'ready' : 'loading'} className="p-8">
      {loaded.map(([path, pieces]) =>
        Object.entries(pieces).map(([name, Piece]) => (
          <section key={`${path} ${name}`} className="mb-10">
            <h2 className="mb-3 text-sm font-medium opacity-60">{name}</h2>
            <Piece />
          </section>
        )),
      )}
    </main>
  );
}

const root = document.getElementById('root');
if (root) {
  createRoot(root).render(
    <StrictMode>
      <Gallery />
    </StrictMode>,
  );
}
