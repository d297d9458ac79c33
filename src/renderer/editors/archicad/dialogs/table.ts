import { WindowSettingDialog } from '../chrome/quickOptions/WindowSettingDialog';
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
import { ElementAttributesDialog } from './ElementAttributesDialog';
import { ProjectNotesDialog } from './ProjectNotesDialog';
import { ProjectPreferencesDialog } from './ProjectPreferencesDialog';
import { PropertyManagerDialog } from './PropertyManagerDialog';

/** All that can open over the editor. */
export const DIALOGS: readonly EditorDialog[] = [
  { id: 'confirm', Component: Confirmation },
  { id: 'windowSetting', Component: WindowSettingDialog },
  { id: 'findSelect', Component: FindSelectDialog },
  { id: 'stories', Component: StoriesDialog },
  { id: 'multiply', Component: MultiplyDialog },
  { id: 'resize', Component: ResizeDialog },
  { id: 'elevate', Component: ElevateDialog },
  { id: 'fillet', Component: FilletDialog },
  { id: 'toolSettings', Component: ToolSettingsDialog },
  { id: 'selectionSettings', Component: SelectionSettingsDialog },
  { id: 'newWorksheet', Component: NewWorksheetDialog },
  { id: 'duplicateWorksheet', Component: DuplicateWorksheetDialog },
  { id: 'elementAttributes', Component: ElementAttributesDialog },
  { id: 'projectNotes', Component: ProjectNotesDialog },
  {
    id: 'projectPreferences',

    Component: ProjectPreferencesDialog,
  },
  { id: 'properties', Component: PropertyManagerDialog },
  { id: 'classifications', Component: ClassificationManagerDialog },
  { id: 'solidOperations', Component: SolidOperationsDialog },
  { id: 'designOptions', Component: DesignOptionsDialog },
];
