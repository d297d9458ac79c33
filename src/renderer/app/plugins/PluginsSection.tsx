import { useStore } from 'zustand';
import { newArchicadNote } from '../../../shared/cad/archicad/plugin';
import { pyRevitNote } from '../../../shared/cad/revit/plugin';
import type { ArchicadAddonStatus } from '../../../shared/records/cad';
import { GlassButton } from '../../kit/controls/GlassButton';
import { SettingsSectionHeader } from '../../kit/controls/settings';
import { AppInfoStore } from '../info/AppInfoStore';
import { PluginEntry } from './PluginEntry';
import { usePlugins } from './usePlugins';

/** Settings section that installs and removes the plugins for CAD programs. */
export function PluginsSection({ open }: { readonly open: boolean }) {
  const plugins = usePlugins(open);
  const onWindows = useStore(AppInfoStore, (state) => state.info?.platform === 'win32');
  const { archicad, revit, rhino } = plugins.statuses;
  const asksToPutAside = plugins.loaded && !plugins.busy.has('archicad') && archicad.conflicts.length > 0;

  return (
    <>
      <SettingsSectionHeader title="Plugins" />
      <PluginEntry
        kind="archicad"
        title="Archicad"
        description="Lets Dolva read and change open Archicad projects."
        plugins={plugins}
        onSwitch={() => void plugins.switchArchicad()}
      >
        <VersionNote>{!plugins.busy.has('archicad') && newArchicadNote(archicad)}</VersionNote>
        {asksToPutAside && (
          <div className="mt-3 flex items-center gap-4 rounded-lg bg-warning-soft p-3 text-sm">
            <p className="flex-1">{conflictNote(archicad)}</p>
            <GlassButton size="xs" variant="primary" onClick={() => void plugins.switchArchicad(true)}>
              Put it aside and install
            </GlassButton>
          </div>
        )}
      </PluginEntry>
      <PluginEntry
        kind="revit"
        title="Revit"
        description={`Lets Dolva read and change open Revit models.${onWindows ? '' : ' Windows only.'}`}
        plugins={plugins}
        unavailable={!onWindows}
        onSwitch={() => void plugins.switchRevit()}
      >
        <VersionNote>{!plugins.busy.has('revit') && pyRevitNote(revit)}</VersionNote>
      </PluginEntry>
      <PluginEntry
        kind="rhino"
        title="Rhino"
        description={`Lets Dolva read and change open Rhino models.${rhino.rhino ? '' : ' Needs Rhino 8.'}`}
        plugins={plugins}
        unavailable={!rhino.rhino}
        onSwitch={() => void plugins.switchRhino()}
      />
    </>
  );
}

/** Says which installed versions of a program its plugin doesn't support. */
function VersionNote({ children }: { readonly children: string | false | null }) {
  return children && <p className="mt-3 rounded-lg bg-warning-soft p-3 text-sm">{children}</p>;
}

function conflictNote({ conflicts }: ArchicadAddonStatus): string {
  const versions = conflicts.map(({ archicad }) => `Archicad ${archicad}`).join(', ');
  const has = conflicts.length === 1 ? 'has' : 'have';
  return `${versions} ${has} another Archicad plugin in Add-Ons. It cannot load beside Dolva's plugin, which does everything it does. Put it aside? Turning Dolva's plugin off brings it back.`;
}
