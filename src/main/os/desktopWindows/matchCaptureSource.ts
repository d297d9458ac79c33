import type { CaptureSource } from '../../../shell/shell';
import type { WindowInfo } from './windowInfo';

/**
 * Returns the capture source that belongs to a window, or null. The system provides only names of sources,
 * not their programs. No image is better than one of another window, so empty names, which every text
 * contains, match nothing.
 */
export function matchCaptureSource(
  sources: readonly CaptureSource[],
  window: Pick<WindowInfo, 'app' | 'title'>,
): CaptureSource | null {
  const title = comparable(window.title);
  const app = comparable(window.app);
  const rules: readonly ((name: string) => boolean)[] = title
    ? [
        (name) => name === title,
        (name) => name.includes(title) || title.includes(name),
        (name) => name === app,
      ]
    : [(name) => name === app, (name) => app !== '' && name.includes(app)];
  const named = sources.filter(({ name }) => comparable(name) !== '');
  for (const rule of rules) {
    const match = named.find(({ name }) => rule(comparable(name)));
    if (match) return match;
  }
  return null;
}

function comparable(text: string): string {
  return text.trim().toLowerCase();
}
