import { toast } from 'sonner';
import { storyTitle } from '../../../../../shared/cad/archicad/answers/stories';
import { guidOf } from '../../../../../shared/cad/archicad/guids';
import { findStory } from '../../../../../shared/cad/archicad/storyNumbers';
import type { PlanStory } from '../../../../../shared/cad/plan';
import { isRecord } from '../../../../../shared/isRecord';
import { Owner, type Stop } from '../../../../../shared/lifecycle';
import { recordsInPlace } from '../../../../../shared/read';
import { coreErrorMessage } from '../../../../app/backend/coreErrorMessage';
import { isHttpUrl } from '../../../../app/tabs/tabKinds';
import { isAccepted } from '../../../kit/edits/outcome';
import type {
  ArchicadEditorStore,
  ArchicadEdits,
  EditorNavigator,
  EditorView,
  NavigatorItem,
  NavigatorMapId,
} from '../../editorTypes';
import { archicadUndoCan } from '../../edits/labels';
import { databaseViewId, isWorksheetView, planViewOf, storyForPlanTab, VIEW_3D } from '../../store/readers';
import { readStories, storyEdits, writtenStories } from '../../stories/stories';
import { followDatabases } from '../../views/databaseList';
import { followViewDrawings } from '../../views/viewDrawings';
import {
  localDatabaseId,
  MODEL_ITEM_TYPES,
  navNodeShowsView,
  navRowTitle,
  navTreeFromAnswer,
  retitleDatabaseTabs,
  storyOfNode,
} from './navigatorItems';

/** Creates the Navigator of a tab: its trees, the views that it opens, and the actions on its items. */
export function followNavigator(
  store: ArchicadEditorStore,
  edits: ArchicadEdits,
  isShown: () => boolean,
): EditorNavigator & { readonly end: Stop } {
  const state = () => store.getState();
  const { src } = state();
  const owner = new Owner(`Navigator of ${src}`);
  const drawings = followViewDrawings(store);
  owner.own(drawings.end);

  async function loadTree(map: NavigatorMapId): Promise<void> {
    if (isHttpUrl(src)) {
      state().setNavTree(map, { status: 'error', message: 'The Navigator is read from Archicad.' });
      return;
    }
    if (!state().navTrees.has(map)) state().setNavTree(map, { status: 'loading' });
    const answer = await ask('GetNavigatorItemTree', { navigatorMapId: map });
    if (owner.ended) return;
    const root = answer.ok ? navTreeFromAnswer(answer.result.navigatorItemTree) : null;
    if (root) {
      state().setNavTree(map, { status: 'ready', root });
      state().retitleViews(retitleDatabaseTabs(state().openViews, root, map));
    } else if (state().navTrees.get(map)?.status !== 'ready') {
      const message = answer.ok ? 'Archicad listed nothing here.' : answer.message;
      state().setNavTree(map, { status: 'error', message });
    }
  }

  function reloadTrees(): void {
    for (const map of state().navTrees.keys()) void loadTree(map);
  }

  const stopDatabases = followDatabases(store, {
    isShown,
    onChanged: reloadTrees,
    onAnswered() {
      for (const [map, { status }] of state().navTrees) if (status === 'error') void loadTree(map);
    },
  });
  owner.own(stopDatabases);

  async function ask(command: string, parameters: Readonly<Record<string, unknown>>) {
    try {
      const answer = await dolva.archicad.call({ path: src, command, parameters });
      if (!answer.ok) return answer;
      return { ok: true as const, result: isRecord(answer.result) ? answer.result : {} };
    } catch (error) {
      return { ok: false as const, message: coreErrorMessage(error) };
    }
  }

  async function databaseOf(
    item: Pick<NavigatorItem, 'id' | 'sourceId'>,
  ): Promise<{ readonly databaseId: string } | { readonly message: string }> {
    const local = localDatabaseId(item);
    if (local !== null) return { databaseId: local };
    const navigatorItemIds = [{ navigatorItemId: { guid: item.sourceId ?? item.id } }];
    const answer = await ask('GetDatabaseIdFromNavigatorItemId', { navigatorItemIds });
    if (!answer.ok) return { message: answer.message };
    const databaseId = guidOf(recordsInPlace(answer.result.databases)[0]?.databaseId);
    return databaseId === null ? { message: 'Archicad did not say which view this is.' } : { databaseId };
  }

  async function open(item: NavigatorItem): Promise<void> {
    const { plan, openView } = state();
    if (!plan) return;
    if (MODEL_ITEM_TYPES.has(item.type)) {
      openView(VIEW_3D);
      return;
    }
    if (item.type === 'StoryItem') {
      const story = storyOfNode(item, plan.stories);
      if (story) openView(planViewOf(story));
      return;
    }
    const found = await databaseOf(item);
    if (owner.ended) return;
    if ('message' in found) {
      toast.error(found.message);
      return;
    }
    const { databaseId } = found;
    const database = state().plan?.databases?.find((each) => each.databaseId === databaseId);
    const kind = item.type === 'WorksheetDrawingItem' ? 'Worksheet' : item.type.replace(/Item$/, '');
    openView({
      id: databaseViewId(databaseId),
      kind: 'database',
      title: navRowTitle(item) || 'View',
      databaseId,
      dbKind: database?.kind ?? kind,
      navItemId: item.sourceId ?? item.id,
      titleRow: item.id,
    });
  }

  async function rename(
    { id: itemId, name, uiId }: NavigatorItem,
    change: { readonly name?: string; readonly id?: string },
  ): Promise<boolean> {
    const before = {
      ...(change.name !== undefined && { name }),
      ...(change.id !== undefined && { id: uiId }),
    };
    const outcome = await edits.runEdit({ op: 'ac.nav.rename', itemId, ...change, before });
    return isAccepted(outcome);
  }

  async function renameStory(story: PlanStory, name: string): Promise<boolean> {
    const stories = await readStories(src);
    if (!stories) {
      // The plan doesn't contain all settings of the stories, so using it would overwrite some with wrong
      // values.
      toast.error('The stories could not be read from Archicad. Try again in a moment.');
      return false;
    }
    const renamed = findStory(story, stories);
    if (!renamed) {
      toast.error(`“${storyTitle(story)}” is no longer in the project.`);
      return false;
    }
    const op = {
      op: 'ac.stories' as const,
      stories: writtenStories(storyEdits.name(stories, renamed.index, name)),
      before: writtenStories(stories),
    };
    const outcome = await edits.runEdit({ ...op, label: 'Rename the story' });
    return isAccepted(outcome);
  }

  async function saveView({ id: itemId, name }: NavigatorItem): Promise<void> {
    const answer = await ask('GetNavigatorItemTree', { navigatorMapId: 'PublicViewMap' });
    const viewMap = answer.ok ? navTreeFromAnswer(answer.result.navigatorItemTree) : null;
    if (!viewMap) {
      toast.error('Dolva could not read the View Map.');
      return;
    }
    const outcome = await edits.runEdit({ op: 'ac.nav.clone', itemId, parentId: viewMap.id });
    if (outcome.status === 'done') toast.success(`${name || 'The view'} is saved to the View Map.`);
  }

  function remove(item: NavigatorItem, map: NavigatorMapId): void {
    const isWorksheet = map === 'ProjectMap' && item.type === 'WorksheetDrawingItem';
    state().ask({
      title: `Delete ${item.name ? `“${item.name}”` : 'this item'}?`,
      description: isWorksheet
        ? `The worksheet goes with everything drawn in it. Dolva cannot undo this; ${archicadUndoCan()}.`
        : `Dolva cannot undo deleting Navigator items. ${archicadUndoCan()}.`,
      confirmLabel: 'Delete',
      destructive: true,
      onConfirm: async () => {
        const outcome = await edits.runEdit({ op: 'ac.nav.delete', itemIds: [item.id] });
        if (outcome.status !== 'done') return;
        if (map === 'LayoutBook') closeTabOf(item);
      },
    });
  }

  function closeTabOf(item: NavigatorItem): void {
    const { openViews, plan, openView, closeView } = state();
    const view = openViews.find(
      (each) => each.kind === 'database' && each.navItemId === (item.sourceId ?? item.id),
    );
    if (!view) return;
    const story = openViews.length === 1 && plan ? storyForPlanTab(plan) : undefined;
    if (story) openView(planViewOf(story));
    closeView(view.id);
  }

  function rebuild(item: NavigatorItem): void {
    const view = state().openViews.find((each) => navNodeShowsView(item, each));
    if (view) rebuildView(view);
  }

  /**
   * Worksheets are read without a rebuild, because drawing in them must not bring Archicad's window to the
   * front.
   */
  function rebuildView(view: EditorView): void {
    if (view.kind === 'database') void drawings.read(view.databaseId, !isWorksheetView(view));
  }

  async function openNewWorksheet(item: Pick<NavigatorItem, 'id' | 'name' | 'uiId'>): Promise<void> {
    state().bumpNavRevision();
    const type = 'WorksheetDrawingItem';
    await open({ ...item, type, prefix: '', sourceId: null, isIndependent: true, children: [] });
  }

  const storyNames = ({ plan }: ReturnType<typeof state>) =>
    plan?.stories.map(({ index, name }) => `${index}. ${name}`).join('\n');
  owner.own(
    store.subscribe((now, before) => {
      if (now.navRevision !== before.navRevision) reloadTrees();
      else if (
        now.plan?.stories !== before.plan?.stories &&
        storyNames(now) !== storyNames(before) &&
        now.navTrees.get('ProjectMap')?.status === 'ready'
      ) {
        void loadTree('ProjectMap');
      }
    }),
  );
  return {
    loadTree,
    open,
    databaseOf,
    rename,
    renameStory,
    saveView,
    remove,
    rebuild,
    rebuildView,
    openNewWorksheet,
    end: owner.end,
  };
}
