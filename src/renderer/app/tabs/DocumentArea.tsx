import { DolvaMark } from '../../kit/logo';
import { shortcutModifierLabel } from '../../kit/platform';

const SHORTCUTS: readonly (readonly [string, string])[] = [
  ['Write to Dolva', 'L'],
  ['New chat', 'N'],
  ['Show or hide the explorer', 'B'],
];

/** The middle of the workbench. */
export function DocumentArea() {
  return (
    <section
      aria-label="Editor"
      className="flex h-full min-w-0 flex-1 flex-col items-center justify-center gap-6 p-6 text-ink-3"
    >
      <DolvaMark size={34} className="opacity-25" />
      <dl className="grid grid-cols-[auto_auto] items-center gap-x-6 gap-y-2 text-sm">
        {SHORTCUTS.map(([action, key]) => (
          <div key={key} className="contents">
            <dt className="text-right">{action}</dt>
            <dd>
              <kbd className="rounded-sm border bg-canvas px-1.5 py-0.5 font-sans text-ink-2 text-xs">
                {shortcutModifierLabel()}
                {key}
              </kbd>
            </dd>
          </div>
        ))}
      </dl>
      <p className="text-center text-sm">Files open in the programs you use for them.</p>
    </section>
  );
}
