import { toast } from 'sonner';
import type { ArchicadProjectRequest } from '../../../../shared/cad/archicad/link';
import { coreErrorMessage } from '../../../app/backend/coreErrorMessage';
import { openInApp } from '../../../app/files/OpenInAppButton';
import { openFileTab } from '../../../app/tabs/documents';
import { countLabel, fileNameOf } from '../../../kit/text/text';
import { DesignOptionsDialog } from '../designOptions/DesignOptionsDialog';
import { ClassificationManagerDialog } from '../dialogs/ClassificationManagerDialog';
import { attributesDialog } from '../dialogs/ElementAttributesDialog';
import { ProjectNotesDialog } from '../dialogs/ProjectNotesDialog';
import { ProjectPreferencesDialog } from '../dialogs/ProjectPreferencesDialog';
import { PropertyManagerDialog } from '../dialogs/PropertyManagerDialog';
import type { ArchicadEditor } from '../editorTypes';
import { SolidOperationsDialog } from '../solidOperations/SolidOperationsDialog';
import { ArchicadUiPrefs, setArchicadPref } from '../uiPrefs';
import { commandList, menu, opens, WRITES } from './kit';
import { toolsOf } from './toolbox';

type Action = ArchicadProjectRequest['action'];

/**
 * Lets Archicad create, open or save a project, or exchange Teamwork changes. A project that it opens gets a
 * new tab.
 */
async function runProjectFileAction(editor: ArchicadEditor, action: Action, save = false): Promise<void> {
  const { src, store } = editor;
  const thisFile = fileNameOf(src);
  const answer = await dolva.archicad
    .project(src, { action, save })
    .catch((error: unknown) => ({ status: 'failed' as const, message: coreErrorMessage(error) }));
  switch (answer.status) {
    case 'ok': {
      if (action === 'teamwork') toast.message("Sent your changes and received the others'.");
      const { path, archicad } = answer;
      if (action === 'teamwork' || path === undefined) return;
      openFileTab(path);
      const file = fileNameOf(path);
      if (archicad !== undefined) {
        toast.message(
          `${file} belongs to Archicad ${archicad}, so it opens there, in a new tab; this tab stays on ${thisFile}.`,
        );
      } else if (action === 'saveAs') {
        toast.message(`Archicad now has ${file} open, in a new tab; this tab stays on ${thisFile}.`);
      } else toast.message(`${file} is open in Archicad and in a new tab.${leftBehind(editor)}`);
      return;
    }
    case 'canceled':
      return;
    case 'unsaved': {
      const consequence = action === 'new' ? 'A new project replaces' : 'Opening another project replaces';
      store.getState().ask({
        title: `Save ${thisFile} first?`,
        description: `${consequence} it in Archicad, which drops changes that are not saved.`,
        confirmLabel: 'Save and continue',
        onConfirm: () => runProjectFileAction(editor, action, true),
      });
      return;
    }
    default:
      toast.error(answer.message);
  }
}

/** Says which queued edits stay behind when Archicad opens another project. */
function leftBehind({ store, src }: ArchicadEditor): string {
  const { length } = store.getState().pending;
  if (length === 0) return '';
  const wait = length === 1 ? 'waits' : 'wait';
  return ` ${countLabel(length, 'queued edit')} ${wait} until Archicad has ${fileNameOf(src)} open again.`;
}

const projectFile = (action: Action) => ({
  ...WRITES,
  project: true,
  run: (editor: ArchicadEditor) => void runProjectFileAction(editor, action),
});

async function sendAndReceive(editor: ArchicadEditor): Promise<void> {
  if (!editor.store.getState().teamwork) {
    toast.message('Send & Receive works in Teamwork projects; this one is a solo project.');
    return;
  }
  await editor.edits.finishBefore('Send & Receive');
  await runProjectFileAction(editor, 'teamwork');
}

function showAddOnInfo({ store }: ArchicadEditor): void {
  const { live } = store.getState();
  const loaded = live?.addon && `Dolva’s Archicad plugin ${live.addon.version} is loaded.`;
  toast.message(live?.addonProblem || loaded || 'Archicad has not answered yet.');
}

function toggleMirroring(): void {
  const mirrorSelection = !ArchicadUiPrefs.getState().mirrorSelection;
  setArchicadPref('mirrorSelection', mirrorSelection);
  toast.message(
    mirrorSelection
      ? 'The editor and Archicad now share their selection.'
      : 'The editor no longer follows Archicad’s selection.',
  );
}

/** Commands for the project as a whole. */
export const projectCommands = commandList([
  { id: 'file.new', label: 'New', ...projectFile('new') },
  { id: 'file.open', label: 'Open', ...projectFile('open') },
  {
    id: 'file.save',
    label: 'Save',
    keys: ['Mod+S'],
    ...WRITES,
    project: true,
    run: ({ edits }) => void edits.save(),
  },
  { id: 'file.saveAs', label: 'Save as…', ...projectFile('saveAs') },
  { id: 'file.projectNotes', label: 'Project Notes…', ...WRITES, Dialog: ProjectNotesDialog },
  { id: 'file.openInArchicad', label: 'Open in Archicad', run: ({ src }) => void openInApp(src, 'archicad') },
  { id: 'teamwork.sendReceive', label: 'Send & Receive', ...projectFile('teamwork'), run: sendAndReceive },

  {
    id: 'design.stories',
    label: 'Story Settings…',
    keys: ['Mod+7'],
    ...WRITES,
    run: opens({ id: 'stories' }),
  },
  {
    id: 'design.solidOps',
    label: 'Solid Element Operations…',
    ...WRITES,
    Panel: SolidOperationsDialog,
  },
  {
    id: 'design.designOptions',
    label: 'Design Options',
    ...WRITES,
    Panel: DesignOptionsDialog,
  },
  { id: 'options.fills', label: 'Fills…', ...WRITES, Dialog: attributesDialog('Fill') },
  { id: 'options.composites', label: 'Composites…', ...WRITES, Dialog: attributesDialog('Composite') },
  {
    id: 'options.buildingMaterials',
    label: 'Building Materials…',
    ...WRITES,
    Dialog: attributesDialog('BuildingMaterial'),
  },
  { id: 'options.surfaces', label: 'Surfaces…', ...WRITES, Dialog: attributesDialog('Surface') },
  {
    id: 'options.zoneCategories',
    label: 'Zone Categories…',
    ...WRITES,
    Dialog: attributesDialog('ZoneCategory'),
  },
  { id: 'options.properties', label: 'Property Manager…', ...WRITES, Dialog: PropertyManagerDialog },
  {
    id: 'options.classifications',
    label: 'Classification Manager…',
    ...WRITES,
    Dialog: ClassificationManagerDialog,
  },
  {
    id: 'options.projectPreferences',
    label: 'Project Preferences',
    ...WRITES,
    Dialog: ProjectPreferencesDialog,
  },
  {
    id: 'options.mirrorSelection',
    label: 'Follow Archicad’s Selection',
    isOn: () => ArchicadUiPrefs.getState().mirrorSelection,
    run: toggleMirroring,
  },
  { id: 'help.addon', label: 'Archicad plugin…', run: showAddOnInfo },
]);

export const fileMenu = menu(
  'File',
  'file.new',
  'file.open',
  '-',
  'file.save',
  'file.saveAs',
  '-',
  menu('Info', 'file.projectNotes'),
  '-',
  'file.openInArchicad',
);

export const designMenu = menu(
  'Design',
  menu('Architectural Tools', ...toolsOf('general', 'architectural')),
  '-',
  'design.stories',
  menu('Connect', 'design.trim', 'design.untrim', 'design.merge'),
  'design.solidOps',
  'std.magicWand',
);

export const optionsMenu = menu(
  'Options',
  menu(
    'Element Attributes',
    'options.layers',
    'options.fills',
    'options.composites',
    'options.buildingMaterials',
    'options.surfaces',
    'options.zoneCategories',
  ),
  'options.properties',
  'options.classifications',
  '-',
  'options.projectPreferences',
  menu('Work Environment', 'options.tracker', 'options.mirrorSelection'),
);

export const teamworkMenu = menu('Teamwork', 'teamwork.sendReceive', 'teamwork.reserve', 'teamwork.release');

export const helpMenu = menu('Help', 'help.addon');
