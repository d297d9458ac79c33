import { WINDOW_SETTING_COMMANDS, WindowSettingDialog } from '../chrome/quickOptions/WindowSettingDialog';
import { DesignOptionsDialog } from '../designOptions/DesignOptionsDialog';
import type { EditorDialog } from '../editorTypes';
import { FindSelectDialog } from '../findSelect/FindSelectDialog';
import { SelectionSettingsDialog } from '../selectionSettings/SelectionSettingsDialog';
import { SolidOperationsDialog } from '../solidOperations/SolidOperationsDialog';
import { StoriesDialog } from '../stories/StoriesDialog';
import { ElevateDialog, FilletDialog, MultiplyDialog, ResizeDialog } from '../tools/modify/ModifyDialogs';
import { ToolSettingsDialog } from '../tools/settings/ToolSettingsDialog';
import { DuplicateWorksheetDialog, NewWorksheetDialog } from '../views/WorksheetDialogs';
import { ClassificationManagerDialog } from './ClassificationManagerDialog';
import { Confirmation } from './Confirmation';
import { ATTRIBUTE_COMMANDS, ElementAttributesDialog } from './ElementAttributesDialog';
import { ProjectNotesDialog } from './ProjectNotesDialog';
import { ProjectPreferencesDialog } from './ProjectPreferencesDialog';
import { PropertyManagerDialog } from './PropertyManagerDialog';

/** All that can open over the editor. */
export const DIALOGS: readonly EditorDialog[] = [
  { id: 'confirm', Component: Confirmation },
  { id: 'windowSetting', Component: WindowSettingDialog, opensWith: WINDOW_SETTING_COMMANDS },
  { id: 'findSelect', opensWith: ['edit.findSelect'], Component: FindSelectDialog },
  { id: 'stories', opensWith: ['design.stories'], Component: StoriesDialog },
  { id: 'multiply', opensWith: ['edit.multiply'], Component: MultiplyDialog },
  { id: 'resize', opensWith: ['edit.resize'], Component: ResizeDialog },
  { id: 'elevate', opensWith: ['edit.elevate'], Component: ElevateDialog },
  { id: 'fillet', opensWith: ['edit.fillet'], Component: FilletDialog },
  { id: 'toolSettings', Component: ToolSettingsDialog },
  { id: 'selectionSettings', Component: SelectionSettingsDialog },
  { id: 'newWorksheet', opensWith: ['document.newWorksheet'], Component: NewWorksheetDialog },
  { id: 'duplicateWorksheet', opensWith: ['nav.duplicate'], Component: DuplicateWorksheetDialog },
  { id: 'elementAttributes', opensWith: ATTRIBUTE_COMMANDS, Component: ElementAttributesDialog },
  { id: 'projectNotes', opensWith: ['file.projectNotes'], Component: ProjectNotesDialog },
  {
    id: 'projectPreferences',
    opensWith: ['options.projectPreferences'],
    Component: ProjectPreferencesDialog,
  },
  { id: 'properties', opensWith: ['options.properties'], Component: PropertyManagerDialog },
  { id: 'classifications', opensWith: ['options.classifications'], Component: ClassificationManagerDialog },
  { id: 'solidOperations', Component: SolidOperationsDialog },
  { id: 'designOptions', Component: DesignOptionsDialog },
];
