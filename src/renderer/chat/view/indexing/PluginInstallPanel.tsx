import { useState } from 'react';
import { toast } from 'sonner';
import type { PluginHold } from '../../../../shared/records/models';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { BusyRing } from '../../../kit/loading/BusyRing';
import { HostIcon } from '../../../kit/pictures/HostIcon';
import type { PluginInstallation } from './installPlugin';
import { PLUGIN_LABELS, pluginNeedText } from './progress';

export interface PluginInstallPanelProps {
  readonly needs: readonly PluginHold[];
  readonly onInstall: (plugin: string) => Promise<PluginInstallation>;
  /** Called to open the chat without waiting for the index of a model. */
  readonly onSkip: (path: string) => void;
}

/** Offers to install the plug-ins that are needed to read the project's models. */
export function PluginInstallPanel({ needs, onInstall, onSkip }: PluginInstallPanelProps) {
  const [installing, setInstalling] = useState(false);
  const wanted = needs.filter(({ installable }) => installable);

  async function install() {
    setInstalling(true);
    try {
      for (const { plugin } of wanted) {
        const { error, notices } = await onInstall(plugin);
        if (error) toast.error(error);
        for (const notice of notices) toast.warning(notice);
      }
    } finally {
      setInstalling(false);
    }
  }

  return (
    <div className="m-auto flex max-w-90 flex-col items-center gap-4 p-6 text-center">
      <div className="flex -space-x-2">
        {wanted.map(({ plugin, files }) => (
          <span key={plugin} title={[PLUGIN_LABELS[plugin], ...files].join('\n')}>
            <HostIcon kind={plugin} className="size-10 rounded-xl ring-2 ring-surface" />
          </span>
        ))}
      </div>
      <h2 className="font-medium text-lg">Install Plugins</h2>
      <p className="text-ink-2">
        Dolva wants to install plugins to get access to the software you use in this project.
      </p>
      {needs
        .filter(({ installable }) => !installable)
        .map((need) => (
          <p key={need.plugin} className="text-ink-2 text-sm">
            {pluginNeedText(need)}
          </p>
        ))}
      <div className="flex gap-2">
        <GlassButton size="sm" variant="primary" disabled={installing} onClick={install} data-user-only>
          {installing && <BusyRing />}
          {installing ? 'Installing…' : 'Install'}
        </GlassButton>
        <GlassButton
          size="sm"
          disabled={installing}
          onClick={() => {
            for (const path of wanted.flatMap(({ files }) => files)) onSkip(path);
          }}
        >
          Skip
        </GlassButton>
      </div>
    </div>
  );
}

/** A plug-in that can't be installed on this computer. */
export function PluginNeedCard({ need }: { readonly need: PluginHold }) {
  return (
    <div className="flex items-start gap-3 rounded-lg border border-line p-3 text-left text-sm">
      <HostIcon kind={need.plugin} />
      <div>
        <p className="font-medium" title={need.files.join('\n')}>
          {PLUGIN_LABELS[need.plugin] ?? need.plugin}
        </p>
        <p className="text-ink-2">{pluginNeedText(need)}</p>
      </div>
    </div>
  );
}
