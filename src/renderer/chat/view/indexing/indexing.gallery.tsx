import type { ReactNode } from 'react';
import type { ModelIndexEntryStatus, ModelIndexStatus } from '../../../../shared/records/models';
import { IndexOfferPanel } from './IndexOfferPanel';
import { IndexProgressPanel } from './IndexProgressPanel';
import { queuedModel } from './testing/queuedModel';

const model = (name: string, fields: Partial<ModelIndexEntryStatus>) =>
  queuedModel({ path: `/Projects/Lindenhof/${name}`, name, ...fields });
const status = (models: ModelIndexStatus['models'], plugins: ModelIndexStatus['plugins'] = []) => ({
  projectId: 'p',
  folder: '',
  blocking: true,
  models,
  plugins,
});

function Progress({ status: shown }: { readonly status: ModelIndexStatus }) {
  return (
    <IndexProgressPanel
      status={shown}
      projectName="Lindenhof"
      onSkip={() => undefined}
      onRetry={() => undefined}
      onInstallPlugin={async () => ({ error: null, notices: [] })}
    />
  );
}

const Pane = ({ children }: { readonly children: ReactNode }) => (
  <div className="flex h-130 w-105 overflow-hidden rounded-xl border border-line bg-surface">{children}</div>
);

export default {
  'The offer to index a project': () => (
    <Pane>
      <IndexOfferPanel
        onStart={() => new Promise((done) => setTimeout(done, 1500))}
        onSkip={() => undefined}
      />
    </Pane>
  ),
  'Models being indexed, and one that waits': () => (
    <Pane>
      <Progress
        status={status(
          [
            model('House.pln', { state: 'building', done: 5200, total: 12_000, etaS: 150 }),
            model('Garage.3dm', { app: 'rhino', state: 'waiting' }),
          ],
          [{ plugin: 'revit', files: ['/Projects/Lindenhof/Survey.rvt'], installable: false }],
        )}
      />
    </Pane>
  ),
  'Plug-ins that are missing': () => (
    <Pane>
      <Progress
        status={status(
          [model('House.pln', { state: 'plugin' })],
          [
            { plugin: 'archicad', files: ['/Projects/Lindenhof/House.pln'], installable: true },
            { plugin: 'revit', files: ['/Projects/Lindenhof/Survey.rvt'], installable: true },
          ],
        )}
      />
    </Pane>
  ),
};
