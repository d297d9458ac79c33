import { WINDOW_SETTING_COMMANDS, WindowSettingDialog } from '../chrome/quickOptions/WindowSettingDialog';
import type { EditorDialog } from '../editorTypes';
import { Confirmation } from './Confirmation';

/** All that can open over the editor. */
export const DIALOGS: readonly EditorDialog[] = [
  { id: 'confirm', Component: Confirmation },
  { id: 'windowSetting', Component: WindowSettingDialog, opensWith: WINDOW_SETTING_COMMANDS },
];
