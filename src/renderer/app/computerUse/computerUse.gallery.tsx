import type { PermissionStatus } from '../../../shared/records/tools';
import { PermissionList } from './ComputerUseSettings';

const MAC: PermissionStatus = {
  platform: 'darwin',
  accessibility: false,
  screen: 'granted',
  helper: false,
  input_driver_available: false,
  input_driver_error: 'wrong architecture',
};
const WINDOWS: PermissionStatus = {
  ...MAC,
  platform: 'win32',
  screen: 'blank',
  uia: false,
  elevated: false,
  detail: 'dolva-ax.exe is not built',
};

const piece = (status: PermissionStatus | null) => () => (
  <div className="w-[680px] rounded-xl bg-raised px-6 py-3">
    <PermissionList status={status} />
  </div>
);

export default {
  'Permissions on macOS': piece(MAC),
  'Permissions on Windows': piece(WINDOWS),
  'Permissions elsewhere': piece(null),
};
