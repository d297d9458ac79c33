import './styles.css';
import type { ReactNode } from 'react';
import { createRoot } from 'react-dom/client';
import { ignoreAnswersOfAgent } from './app/computerUse/userOnly';
import { followUpdateState } from './app/updates/UpdateStore';
import { pauseWhenIdle } from './kit/idle';
import { FileDialogs } from './picker/FileDialogs';
import { AppRoot } from './workbench/AppRoot';
import { listenMenuCommands } from './workbench/menuCommands';
import { PageErrorBoundary } from './workbench/PageErrorBoundary';

// Registered first, so that no other listener sees an ignored click.
ignoreAnswersOfAgent();
followUpdateState();
listenMenuCommands();
pauseWhenIdle();
// A file dropped beside a drop target would otherwise take the page's place.
for (const type of ['dragover', 'drop'] as const) {
  window.addEventListener(type, (event) => {
    if (!event.defaultPrevented && event.dataTransfer) event.dataTransfer.dropEffect = 'none';
    event.preventDefault();
  });
}
// When the page moves another element under the pointer, the browser first sends only this event, and refuses a
// drop that follows immediately unless the event was cancelled.
window.addEventListener('dragenter', (event) => event.preventDefault());

mount(
  document.getElementById('root'),
  <PageErrorBoundary>
    <AppRoot />
  </PageErrorBoundary>,
);
// On their own: the core may wait for a dialog's answer while the app's tree has failed.
mount(document.getElementById('dialogs'), <FileDialogs />);

function mount(element: HTMLElement | null, content: ReactNode): void {
  if (!element) throw new Error('The page has lost its root element.');
  createRoot(element).render(content);
}
