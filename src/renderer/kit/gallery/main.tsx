import '../../styles.css';
import { StrictMode, useEffect, useMemo, useState, useSyncExternalStore } from 'react';
import { createRoot } from 'react-dom/client';
import { type FakeDolva, fakeDolva } from '../../dev/fakeDolva';
import { TooltipProvider } from '../controls/Tooltip';
import { AppToaster } from '../notices/Toaster';
import { GALLERY_FILES } from './files';
import { Pieces } from './Pieces';
import { type GalleryTheme, Sidebar } from './Sidebar';

// The gallery has no core. This replacement only pretends to maximize the window, and a piece that needs
// other responses provides them itself.
let maximized = false;
const core: FakeDolva = fakeDolva({
  window: {
    isMaximized: async () => maximized,
    maximize() {
      maximized = !maximized;
      core.push('window.onMaximizedChanged', maximized);
    },
  },
});
globalThis.dolva ??= core.api;

const address = new URLSearchParams(location.search);
/** The query `?only=` shows only the files whose name contains its value, for screenshots and tests. */
const only = address.get('only');

function followHash(changed: () => void) {
  window.addEventListener('hashchange', changed);
  return () => window.removeEventListener('hashchange', changed);
}

function Gallery() {
  const [theme, setTheme] = useState<GalleryTheme>(address.get('theme') === 'dark' ? 'dark' : 'light');
  const hash = useSyncExternalStore(followHash, () => decodeURIComponent(location.hash.slice(1)));
  const selected = GALLERY_FILES.find((file) => file.name === (hash || 'kit/tokens'));
  const files = useMemo(() => {
    if (only !== null) return GALLERY_FILES.filter((file) => file.name.includes(only));
    return selected ? [selected] : [];
  }, [selected]);

  useEffect(() => {
    document.documentElement.classList.toggle('dark', theme === 'dark');
  }, [theme]);

  return (
    <TooltipProvider>
      <div className="flex">
        {only === null && (
          <Sidebar files={GALLERY_FILES} selected={selected?.name} theme={theme} onTheme={setTheme} />
        )}
        <Pieces key={selected?.name} files={files} />
      </div>
      <AppToaster theme={theme} />
    </TooltipProvider>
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
