import type { ModelIndexStatus } from '../../../../shared/records/models';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { Spinner } from '../../../kit/loading/Spinner';
import { PluginInstallPanel, type PluginInstallPanelProps, PluginNeedCard } from './PluginInstallPanel';
import { currentModel, indexPercent, stalledMessage, stalledModels, timeLeft } from './progress';

export interface IndexProgressPanelProps {
  readonly status: ModelIndexStatus;
  readonly projectName: string | null;
  readonly onSkip: (path: string) => void;
  readonly onRetry: (path: string) => void;
  readonly onInstallPlugin: PluginInstallPanelProps['onInstall'];
}

/** Shown instead of the chats until the required models have been indexed. */
export function IndexProgressPanel(props: IndexProgressPanelProps) {
  const { status, projectName, onSkip, onRetry, onInstallPlugin } = props;
  const { models, plugins } = status;
  if (plugins.some(({ installable }) => installable)) {
    return <PluginInstallPanel needs={plugins} onInstall={onInstallPlugin} onSkip={onSkip} />;
  }
  const percent = indexPercent(models);
  const current = currentModel(models);
  const left = timeLeft(models);
  return (
    <div className="m-auto flex w-full max-w-100 flex-col items-center gap-4 p-6">
      <Spinner />
      <h2 className="text-balance text-center font-medium text-lg">
        Indexing {projectName || 'the project'}
      </h2>
      <div className="w-full">
        <IndexProgressBar value={percent} />
        <div className="mt-2 flex justify-between gap-3 text-ink-2 text-sm">
          <span className="truncate" title={current?.path}>
            {current?.name}
          </span>
          <span className="shrink-0 tabular-nums">{left ? `${percent}% · ${left}` : `${percent}%`}</span>
        </div>
      </div>
      {plugins.map((need) => (
        <PluginNeedCard key={need.plugin} need={need} />
      ))}
      {stalledModels(models).map((model) => (
        <div key={model.path} className="w-full rounded-lg border border-line p-3 text-sm">
          <p className="selectable">
            {model.name}: {stalledMessage(model)}
          </p>
          <div className="mt-2 flex flex-wrap gap-2">
            <GlassButton size="xs" onClick={() => onRetry(model.path)}>
              Retry
            </GlassButton>
            <GlassButton size="xs" variant="ghost" onClick={() => onSkip(model.path)}>
              Continue without index
            </GlassButton>
          </div>
        </div>
      ))}
    </div>
  );
}

function IndexProgressBar({ value }: { readonly value: number }) {
  return (
    <div
      role="progressbar"
      aria-label="Indexed"
      aria-valuenow={value}
      className="h-1 overflow-hidden rounded-full bg-selected"
    >
      <div
        className="h-full rounded-full bg-accent transition-[width] duration-500"
        style={{ width: `${value}%` }}
      />
    </div>
  );
}
