import { toast } from 'sonner';
import { openRenderPrompt } from '../../../models/render/RenderButton';
import type { RevitEditor } from '../editorTypes';
import { RevitLayoutStore } from '../layoutStore';
import { activeRevitView, REVIT_3D_VIEW, storyOf, storyPlanView } from '../store/views';
import { createSimilar } from './createSimilar';
import { askAboutSelection, copySelectedIds, selectByIds } from './elementIds';

type RibbonAction = (editor: RevitEditor) => void;

const toggleDialog =
  (id: string): RibbonAction =>
  ({ store }) =>
    store.setState(({ openDialog }) => ({ openDialog: openDialog === id ? null : id }));

const toggleDock: RibbonAction = () => RevitLayoutStore.getState().toggleDock();

/** What the ribbon's commands do that start no tool. One without a line here is "coming soon". */
export const RIBBON_ACTIONS: Readonly<Record<string, RibbonAction>> = {
  'mod.select': ({ store, tools }) => {
    store.getState().setAreaSelect(false);
    tools.stop('exit');
  },
  'mod.areaSelect': ({ store }) => store.getState().setAreaSelect(!store.getState().areaSelect),
  'mod.properties': toggleDock,
  'view.userInterface': toggleDock,

  'mod.delete': ({ edits }) => edits.deleteSelection(),
  'mod.pin': ({ edits }) => void edits.runEdit({ type: 'pin', pinned: true }),
  'mod.unpin': ({ edits }) => void edits.runEdit({ type: 'pin', pinned: false }),
  'mod.rotate': askForAngle,
  'mod.createSimilar': createSimilar,
  'mod.hideInView': ({ edits }) => {
    edits.hideElements();
    toast.message(
      'Hidden in this tab only (Revit’s temporary hide); Reset in the view control bar brings it back.',
    );
  },
  'mod.unhide': ({ edits }) => edits.unhideElements(),

  'view.3d': ({ store }) => store.getState().openView(REVIT_3D_VIEW),
  'view.planViews': ({ store }) => {
    const state = store.getState();
    const { plan, openView } = state;
    const story =
      storyOf(plan, activeRevitView(state)?.story) ?? storyOf(plan, plan?.activeStory) ?? plan?.stories[0];
    if (story) openView(storyPlanView(story.index, plan));
  },
  'view.closeInactive': ({ store }) => {
    const { openViews, closeView } = store.getState();
    const active = activeRevitView(store.getState());
    for (const view of openViews) if (view !== active) closeView(view.id);
  },
  'view.render': ({ src, store }) => {
    const { modelReady } = store.getState();
    if (modelReady && activeRevitView(store.getState())?.kind === '3d') openRenderPrompt(src);
    else toast.message('Switch to the 3D view and let it load to render it.');
  },

  'col.sync': ({ edits }) => void edits.save(true),
  'man.snaps': toggleDialog('man.snaps'),
  'man.projectUnits': toggleDialog('man.projectUnits'),
  'man.idsOfSelection': copySelectedIds,
  'man.selectById': ({ store }) =>
    store.setState({
      prompt: {
        title: 'Select by ID',
        label: 'Element IDs',
        placeholder: '123456; 123457',
        okLabel: 'Select',
        hint: 'ElementIds separated by ; or ,',
        onOk: (text) => selectByIds(store, text),
      },
    }),

  'dolva.ask': askAboutSelection,
  'dolva.annotate': () => {
    toast.message('Type the note in the box beside the selection, then Add.');
  },
  'dolva.copyIds': copySelectedIds,
};

function askForAngle({ store, edits }: RevitEditor): void {
  // Whatever is selected later on is not what was meant.
  const { selected } = store.getState();
  store.setState({
    prompt: {
      title: 'Rotate',
      label: 'Angle (°)',
      defaultValue: '90',
      kind: 'number',
      okLabel: 'Rotate',
      hint: 'Counter-clockwise about the centre of the selection, as Revit rotates by default.',
      onOk: (text) => {
        const angle = Number(text.replace(',', '.'));
        if (Number.isFinite(angle)) void edits.rotateSelection(angle, selected);
        else toast.error(`"${text}" is not an angle in degrees`);
      },
    },
  });
}
