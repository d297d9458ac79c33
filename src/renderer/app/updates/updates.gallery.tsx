import type { UpdateState } from '../../../shared/records/app';
import { GlassButton } from '../../kit/controls/GlassButton';
import { UpdateBanner } from './UpdateBanner';
import { UpdateStore } from './UpdateStore';

const DOWNLOADING: UpdateState = { phase: 'downloading', version: '2.0.0', percent: 41, message: null };
const STATES: Readonly<Record<string, UpdateState>> = {
  Downloading: DOWNLOADING,
  Ready: { ...DOWNLOADING, phase: 'downloaded' },
  'Restarts by itself': { ...DOWNLOADING, autoRestart: true },
  None: { ...DOWNLOADING, phase: 'upToDate' },
};

function Banner() {
  return (
    <div className="flex gap-2">
      {Object.entries(STATES).map(([name, status]) => (
        <GlassButton key={name} size="sm" onClick={() => UpdateStore.setState({ status })}>
          {name}
        </GlassButton>
      ))}
      <UpdateBanner placement="top" />
      <UpdateBanner placement="explorer" />
    </div>
  );
}

export default { Banner };
