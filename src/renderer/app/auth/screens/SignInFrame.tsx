import { Settings } from 'lucide-react';
import type { ReactNode } from 'react';
import { chordText } from '../../../kit/commands/command';
import { PAGE_KEYS } from '../../../kit/commands/pageKeys';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { Hint } from '../../../kit/controls/Tooltip';
import { UiSettingsStore } from '../../settings/UiSettingsStore';

interface SignInFrameProps {
  /** Whether to show the settings button. Requires a signed-in user. */
  readonly settings?: boolean;
  readonly children: ReactNode;
}

export function SignInFrame({ settings = false, children }: SignInFrameProps) {
  return (
    <div className="relative isolate flex h-full min-h-0 flex-col overflow-hidden bg-canvas text-ink">
      <Glow />
      <header className="flex h-18 shrink-0 items-center justify-end px-5 [app-region:drag]">
        {settings && (
          <Hint content={`Settings (${chordText(PAGE_KEYS.openSettings)})`}>
            <GlassButton
              variant="ghost"
              size="icon"
              aria-label="Settings"
              className="[app-region:no-drag]"
              onClick={() => UiSettingsStore.getState().openDialog({ kind: 'settings' })}
            >
              <Settings />
            </GlassButton>
          </Hint>
        )}
      </header>
      {/* The bottom padding equals the height of the header, which centres the step in the window. */}
      <main className="flex min-h-0 flex-1 flex-col items-center overflow-y-auto pb-18">
        <div className="m-auto py-4">{children}</div>
      </main>
    </div>
  );
}

/** Decorative glow along the lower edge of the window. */
function Glow() {
  return (
    <div
      aria-hidden
      className="pointer-events-none absolute inset-x-0 bottom-0 -z-10 h-1/2 *:absolute *:inset-0"
    >
      <div className="bg-[radial-gradient(ellipse_80%_88%_at_50%_114%,rgb(182_180_255/52%),rgb(182_180_255/18%)_48%,transparent)] dark:opacity-32" />
      <div className="bg-[radial-gradient(ellipse_64%_66%_at_22%_116%,rgb(164_190_255/46%),rgb(164_190_255/16%)_48%,transparent)] dark:opacity-32" />
      <div className="bg-[radial-gradient(ellipse_50%_50%_at_64%_114%,rgb(255_255_255/85%),rgb(255_255_255/30%)_48%,transparent)] dark:opacity-10" />
    </div>
  );
}
