import { useCallback, useEffect, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { GlassButton } from '../../kit/controls/GlassButton';
import { SettingEntry, SettingsSectionHeader } from '../../kit/controls/settings';
import { focusAfter } from '../../kit/focusAfter';
import { AppInfoStore } from '../info/AppInfoStore';
import { UiSettingsStore } from '../settings/UiSettingsStore';
import { RestoredDrafts, unsavedDraft } from './editor/unsavedDrafts';
import { BuiltInCommandRow } from './rows/BuiltInCommandRow';
import { CommandCategory } from './rows/CommandCategory';
import { UserCommandList } from './rows/UserCommandList';
import { useMissingFiles } from './useMissingFiles';

/** Settings section with the user's own commands and with the user's additions to the built-in commands. */
export function CommandsSection({ open }: { readonly open: boolean }) {
  // A new instance opens the editor of the restored draft.
  return <CommandLists key={useStore(RestoredDrafts, ({ count }) => count)} open={open} />;
}

function CommandLists({ open }: { readonly open: boolean }) {
  const catalog = useStore(AppInfoStore, (state) => state.commands);
  const notes = useStore(UiSettingsStore, (state) => state.commandNotes);
  const missing = useMissingFiles(open);
  const [creating, setCreating] = useState(() => unsavedDraft() !== undefined);
  const [expanded, setExpanded] = useState<string | null>(null);
  const categories = catalog?.categories.filter(({ items }) => items.length > 0) ?? [];
  const newButton = useRef<HTMLButtonElement>(null);

  return (
    <>
      <SettingsSectionHeader
        title="Commands"
        action={
          <GlassButton ref={newButton} size="sm" disabled={creating} onClick={() => setCreating(true)}>
            New command
          </GlassButton>
        }
      />
      <p className="mt-2 text-ink-2">
        Make commands of your own, or add your own instructions and files to Dolva's. Type / in a chat to turn
        one on; Dolva follows it for the rest of that chat. Everything here is kept on this computer, and
        files are never uploaded.
      </p>
      <UserCommandList
        catalog={catalog}
        missing={missing}
        creating={creating}
        onCreatingChange={(next) => focusAfter(() => setCreating(next), newButton)}
      />
      {categories.map(({ id, title, items }) => (
        <CommandCategory key={id} title={title}>
          {items.map((command) => (
            <BuiltInCommandRow
              key={command.id}
              command={command}
              note={notes[command.id]}
              missing={missing}
              expanded={command.id === expanded}
              onToggle={() => setExpanded(command.id === expanded ? null : command.id)}
            />
          ))}
        </CommandCategory>
      ))}
      {!catalog && <MissingCatalog open={open} />}
    </>
  );
}

/**
 * Replaces the built-in commands until the service has listed them. Stays hidden if the service lists none.
 */
function MissingCatalog({ open }: { readonly open: boolean }) {
  const [loading, setLoading] = useState(true);
  const load = useCallback(async () => {
    setLoading(true);
    await AppInfoStore.getState().loadCommands();
    setLoading(false);
  }, []);
  useEffect(() => {
    if (open) void load();
  }, [open, load]);

  return loading ? (
    <SettingEntry title="Loading commands" description="Dolva is fetching the list of commands." />
  ) : (
    <SettingEntry
      title="Commands are not available"
      description="Dolva could not load the list of commands. Check your connection and try again."
      control={
        <GlassButton size="xs" onClick={() => void load()}>
          Try again
        </GlassButton>
      }
    />
  );
}
