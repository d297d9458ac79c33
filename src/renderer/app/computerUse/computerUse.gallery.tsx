import type { PermissionStatus } from '../../../shared/records/tools';
import { GlassButton } from '../../kit/GlassButton';
import { UiSettingsStore } from '../settings/UiSettingsStore';
import { ComputerUsePill } from './ComputerUsePill';
import { PermissionList } from './ComputerUseSettings';

const MAC: PermissionStatus = {
  platform: 'darwin',
  accessibility: false,
  screen: 'granted',
  input_driver_available: false,
  input_driver_error: 'wrong architecture',
};
const WINDOWS: PermissionStatus = {
  ...MAC,
  platform: 'win32',
  screen: 'blank',
  helper: false,
  uia: false,
  elevated: false,
  detail: 'dolva-ax.exe is not built',
};

const piece = (status: PermissionStatus | null) => () => (
  <div className="w-[680px] rounded-xl bg-raised px-6 py-3">
    <PermissionList status={status} />
  </div>
);

const IDLE = { active: false, kill_switch_armed: false, target_app: null };
const STATES = {
  Idle: IDLE,
  Working: { ...IDLE, active: true, target_app: 'Rhino 8', last_action: 'not_supported double_click' },
  'Kill switch': { ...IDLE, kill_switch_armed: true },
};

function Pill() {
  return (
    <div className="flex gap-2">
      {Object.entries(STATES).map(([name, state]) => (
        <GlassButton key={name} size="sm" onClick={() => UiSettingsStore.getState().setComputer(state)}>
          {name}
        </GlassButton>
      ))}
      <ComputerUsePill />
    </div>
  );
}

export default {
  'Permissions on macOS': piece(MAC),
  'Permissions on Windows': piece(WINDOWS),
  'Permissions elsewhere': piece(null),
  Pill,
};
