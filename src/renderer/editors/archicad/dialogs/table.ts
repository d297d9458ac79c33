import { SelectionSettingsDialog } from '../selectionSettings/SelectionSettingsDialog';
import { StoriesDialog } from '../stories/StoriesDialog';
import { ElevateDialog, FilletDialog, MultiplyDialog } from '../tools/modify/ModifyDialogs';
import { ToolSettingsDialog } from '../tools/settings/ToolSettingsDialog';
import { DuplicateWorksheetDialog } from '../views/WorksheetDialogs';

/** Dialogs that open from several places, or with props that describe their subject. */
export const SHARED_DIALOGS = {
  selectionSettings: SelectionSettingsDialog,
  toolSettings: ToolSettingsDialog,
  stories: StoriesDialog,
  multiply: MultiplyDialog,
  elevate: ElevateDialog,
  fillet: FilletDialog,
  duplicateWorksheet: DuplicateWorksheetDialog,
};

type Dialogs = typeof SHARED_DIALOGS;

type AboutOf<Dialog> = Dialog extends (about: infer About) => void ? About : never;

export type SharedDialog = {
  readonly [Id in keyof Dialogs]: { readonly id: Id } & AboutOf<Dialogs[Id]>;
}[keyof Dialogs];
