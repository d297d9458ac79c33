import { archicadPluginSupports, worksheetRenameMessage } from '../../../../../shared/cad/archicad/plugin';
import type { PlanDocument } from '../../../../../shared/cad/plan';
import {
  DeleteIcon,
  NewFolderIcon,
  NewLayoutIcon,
  NewMasterLayoutIcon,
  NewStoryIcon,
  NewSubsetIcon,
  NewWorksheetIcon,
  PlaceOnLayoutIcon,
  RenameIcon,
  SaveViewIcon,
  SettingsIcon,
  StorySettingsIcon,
  UpdateIcon,
  ViewpointSettingsIcon,
} from '../../chrome/icons/views';
import { type CommandState, commandState } from '../../commands/availability';
import { WRITES } from '../../commands/kit';
import { type CommandId, commandOf } from '../../commands/table';
import type {
  ArchicadEditor,
  CommandContext,
  EditorCommand,
  NavigatorItem,
  NavigatorMapId,
} from '../../editorTypes';
import { STORY_LIMIT_TEXT } from '../../stories/stories';
import {
  isLocalNode,
  isMarkedWorksheet,
  isStoriesFolder,
  isWorksheetsFolder,
  MODEL_ITEM_TYPES,
  navNodeShowsView,
  OPENABLE_ITEM_TYPES,
  storyIndexOfNode,
} from './navigatorItems';

/** An action for an item of the Navigator. */
export interface NavigatorEntry {
  readonly command: EditorCommand;
  /** Reason why the action isn't available for this item, even though its command is. */
  readonly refusal?: string | null;
}

export type NavigatorMenu = readonly (NavigatorEntry | 'separator')[];

/** Position of an item, and the actions that only the palette can carry out. */
export interface NavigatorPlace {
  readonly editor: ArchicadEditor;
  readonly map: NavigatorMapId;
  readonly isRoot: boolean;
  collapse(item: NavigatorItem): void;
  rename(): void;
}

const NEEDS_ARCHICAD = 'needs the project open in Archicad';

const VIEW_NOUNS: Readonly<Record<string, readonly [noun: string, settings: CommandId]>> = {
  SectionItem: ['Section', 'nav.settings.section'],
  ElevationItem: ['Elevation', 'nav.settings.elevation'],
  InteriorElevationItem: ['Interior Elevation', 'nav.settings.interiorElevation'],
  DetailDrawingItem: ['Detail', 'nav.settings.detail'],
};

const LATER_ICONS: Readonly<Partial<Record<CommandId, EditorCommand['icon']>>> = {
  'nav.newFolder': NewFolderIcon,
  'nav.newSubset': NewSubsetIcon,
  'nav.newMaster': NewMasterLayoutIcon,
  'nav.update': UpdateIcon,
  'nav.viewSettings': SettingsIcon,
  'nav.masterSettings': SettingsIcon,
  'nav.publisherDelete': DeleteIcon,
  'nav.settings.section': ViewpointSettingsIcon,
  'nav.settings.elevation': ViewpointSettingsIcon,
  'nav.settings.interiorElevation': ViewpointSettingsIcon,
  'nav.settings.detail': ViewpointSettingsIcon,
  'document.newLayout': NewLayoutIcon,
  'document.layoutSettings': SettingsIcon,
  'document.placeOnLayout': PlaceOnLayoutIcon,
};

/** Returns whether an entry is disabled, with its tooltip. */
export function entryState({ command, refusal }: NavigatorEntry, context: CommandContext): CommandState {
  const state = commandState(command, context);
  return state.disabled || !refusal ? state : { disabled: true, title: `${command.label}: ${refusal}` };
}

/** Creates an entry for a command of Archicad that is not available yet. */
function unavailableEntry(id: CommandId, label = commandOf(id).label): NavigatorEntry {
  const icon = LATER_ICONS[id];
  return { command: { ...commandOf(id), label, ...(icon && { icon }) } };
}

// Rules

export function canRenameNavItem(item: NavigatorItem, map: NavigatorMapId): boolean {
  const { type } = item;
  if (isLocalNode(item) || ['ProjectItem', 'BookItem', 'MasterFolderItem'].includes(type)) return false;
  return map !== 'ProjectMap' || type in VIEW_NOUNS || type === 'WorksheetDrawingItem';
}

export function worksheetRenameRefusal(
  item: NavigatorItem,
  map: NavigatorMapId,
  version: string | null | undefined,
): string | null {
  if (map !== 'ProjectMap' || item.type !== 'WorksheetDrawingItem') return null;
  if (archicadPluginSupports(version, 'worksheetRename')) return null;
  return worksheetRenameMessage(isMarkedWorksheet(item, map));
}

function canDeleteNavItem(item: NavigatorItem, map: NavigatorMapId): boolean {
  const { type } = item;
  if (isLocalNode(item)) return false;
  switch (map) {
    case 'ProjectMap':
      return type === 'WorksheetDrawingItem';
    case 'PublicViewMap':
      return type !== 'ProjectItem';
    case 'LayoutBook':
      return type === 'LayoutItem' || type === 'MasterLayoutItem';
    case 'PublisherSets':
      return false;
    default:
      return map satisfies never;
  }
}

function storyDeleteRefusal(item: NavigatorItem, plan: PlanDocument | null): string | null {
  const indices = (plan?.stories ?? []).map(({ index }) => index);
  if (indices.length < 2) return 'a project keeps at least one story';
  const index = storyIndexOfNode(item);
  return index === Math.max(...indices) || index === Math.min(...indices) ? null : STORY_LIMIT_TEXT;
}

const isStoryPlace = (item: NavigatorItem): boolean => item.type === 'StoryItem' || isStoriesFolder(item);

// Actions

/** Returns all actions that the Navigator offers for an item. */
function entriesFor(item: NavigatorItem, { editor, map, collapse, rename }: NavigatorPlace) {
  const { store, navigator } = editor;
  const { plan, live, openViews, openDialog } = store.getState();
  const openStories = () => openDialog({ id: 'stories' });
  const stories = commandOf('design.stories');
  const newWorksheet = commandOf('document.newWorksheet');
  const open = () => void navigator.open(item);
  const deletion = (label: string): NavigatorEntry => ({
    command: { id: 'nav.delete', label, icon: DeleteIcon, ...WRITES, run: () => navigator.remove(item, map) },
    refusal: isMarkedWorksheet(item, map) ? 'delete its marker on the floor plan' : null,
  });
  const canSave = map === 'ProjectMap' && OPENABLE_ITEM_TYPES.has(item.type) && !isLocalNode(item);
  const saveView: readonly NavigatorEntry[] = canSave
    ? [
        {
          command: {
            id: 'nav.clone',
            label: 'Save Current View…',
            icon: SaveViewIcon,
            ...WRITES,
            run: () => void navigator.saveView(item),
          },
        },
      ]
    : [];
  return {
    open: { command: { id: 'nav.open', label: 'Open', run: open } },
    openInNewTab: { command: { id: 'nav.open', label: 'Open in New Tab', run: open } },
    collapse: {
      command: { id: 'nav.collapse', label: 'Collapse all below', run: () => collapse(item) },
    },
    rename: (noun: string): NavigatorEntry => ({
      command: { id: 'nav.rename', label: `Rename ${noun}…`, icon: RenameIcon, ...WRITES, run: rename },
      refusal: isLocalNode(item) ? NEEDS_ARCHICAD : worksheetRenameRefusal(item, map, live?.addon?.version),
    }),
    delete: (noun: string) => (canDeleteNavItem(item, map) ? [deletion(`Delete ${noun}`)] : []),
    deletion,
    saveView,
    save: [...saveView, unavailableEntry('document.placeOnLayout')],
    rebuild: {
      command: {
        id: 'nav.rebuild',
        label: 'Rebuild',
        ...WRITES,
        project: true,
        run: () => navigator.rebuild(item),
      },
      refusal: openViews.some((view) => navNodeShowsView(item, view)) ? null : 'open it in a tab first',
    },
    newStory: {
      command: {
        ...stories,
        label: 'Create New Story…',
        icon: NewStoryIcon,
        keys: [],
        run: openStories,
      },
    },
    storySettings: { command: { ...stories, icon: StorySettingsIcon, run: openStories } },
    deleteStory: (label: string): NavigatorEntry => ({
      command: {
        id: 'nav.delete',
        label,
        icon: DeleteIcon,
        ...WRITES,
        run: () => openDialog({ id: 'stories', story: storyIndexOfNode(item) }),
      },
      refusal: storyDeleteRefusal(item, plan),
    }),
    newWorksheet: { command: { ...newWorksheet, icon: NewWorksheetIcon } },
    duplicate: {
      command: {
        id: 'nav.duplicate',
        label: 'Duplicate',
        ...WRITES,
        run: () => openDialog({ id: 'duplicateWorksheet', item }),
      },
      refusal: isLocalNode(item) ? NEEDS_ARCHICAD : null,
    },
  };
}

/** Returns the menu of an item. If it is empty, no menu opens. */
export function navItemMenu(item: NavigatorItem, place: NavigatorPlace): NavigatorMenu {
  const { map, isRoot } = place;
  const { type, children } = item;
  if (isRoot || map === 'PublisherSets') return [];
  const available = entriesFor(item, place);
  const [noun, settings] = VIEW_NOUNS[type] ?? [];
  if (map === 'ProjectMap') {
    if (type === 'StoryItem') {
      return [
        available.open,
        'separator' as const,
        available.newStory,
        available.rename('Story'),
        available.deleteStory('Delete this Story'),
        'separator' as const,
        ...available.save,
        'separator' as const,
        available.storySettings,
      ];
    }
    if (type === 'WorksheetDrawingItem') {
      return [
        available.open,
        available.openInNewTab,
        'separator' as const,
        available.newWorksheet,
        available.duplicate,
        available.rename('Worksheet'),
        ...available.delete('Worksheet'),
        'separator' as const,
        available.rebuild,
        'separator' as const,
        ...available.save,
      ];
    }
    if (isStoriesFolder(item)) {
      return [available.newStory, 'separator', available.collapse, 'separator', available.storySettings];
    }
    if (isWorksheetsFolder(item)) return [available.newWorksheet, 'separator', available.collapse];
    if (MODEL_ITEM_TYPES.has(type) || type === 'DocumentFrom3DItem') {
      return available.saveView.length > 0
        ? [available.open, 'separator', ...available.saveView]
        : [available.open];
    }
  }
  if (noun && settings) {
    return [
      available.open,
      available.openInNewTab,
      'separator' as const,
      available.rename(noun),
      ...available.delete(noun),
      'separator' as const,
      available.rebuild,
      'separator' as const,
      ...available.save,
      'separator' as const,
      unavailableEntry(settings),
    ];
  }
  if (map === 'LayoutBook' && type === 'LayoutItem') {
    return [
      available.open,
      available.openInNewTab,
      'separator' as const,
      unavailableEntry('document.newLayout'),
      unavailableEntry('nav.newSubset', 'Create New Subset…'),
      available.rename('Layout'),
      ...available.delete('Layout'),
      'separator' as const,
      unavailableEntry('nav.update'),
      'separator' as const,
      unavailableEntry('document.layoutSettings'),
    ];
  }
  if (map === 'LayoutBook' && type === 'MasterLayoutItem') {
    return [
      available.open,
      available.openInNewTab,
      'separator' as const,
      unavailableEntry('nav.newMaster'),
      available.rename('Master'),
      ...available.delete('Master'),
      'separator' as const,
      unavailableEntry('nav.masterSettings'),
    ];
  }
  const collapse = children.length > 0 ? [available.collapse] : [];
  const [first, rest] = OPENABLE_ITEM_TYPES.has(type)
    ? [
        [available.open],
        [...(canRenameNavItem(item, map) ? [available.rename('View')] : []), ...available.delete('View')],
      ]
    : [collapse, map === 'PublicViewMap' ? available.delete('Folder') : []];
  return first.length > 0 && rest.length > 0 ? [...first, 'separator', ...rest] : [...first, ...rest];
}

/** Returns the buttons below the tree. A button is idle if there is no item that it could act on. */
export function navigatorTools(
  item: NavigatorItem | null,
  place: NavigatorPlace,
): readonly (NavigatorEntry & { readonly isIdle?: boolean })[] {
  const { map, isRoot } = place;
  // Actions that don't depend on an item still need a value here.
  const available = entriesFor(item ?? NO_ITEM, place);
  const chosen = isRoot ? null : item;
  const isIdle = !chosen || !canDeleteNavItem(chosen, map);
  const deletion = { ...available.deletion('Delete'), isIdle };
  switch (map) {
    case 'ProjectMap': {
      const isStory = chosen !== null && isStoryPlace(chosen);
      const isWorksheet = !chosen || chosen.type === 'WorksheetDrawingItem' || isWorksheetsFolder(chosen);
      return [
        isStory ? available.newStory : { ...available.newWorksheet, isIdle: !isWorksheet },
        unavailableEntry('nav.newFolder'),
        { ...available.storySettings, isIdle: !isStory },
        chosen?.type === 'StoryItem' ? available.deleteStory('Delete') : deletion,
      ];
    }
    case 'LayoutBook':
      return [
        unavailableEntry('document.newLayout'),
        unavailableEntry('nav.newMaster'),
        unavailableEntry('nav.newSubset'),
        unavailableEntry('document.layoutSettings'),
        unavailableEntry('nav.update'),
        deletion,
      ];
    case 'PublisherSets':
      return [unavailableEntry('nav.newFolder'), unavailableEntry('nav.publisherDelete')];
    case 'PublicViewMap':
      return [unavailableEntry('nav.newFolder'), unavailableEntry('nav.viewSettings'), deletion];
    default:
      return map satisfies never;
  }
}

export const NO_ITEM: NavigatorItem = {
  id: '',
  type: '',
  name: '',
  uiId: '',
  prefix: '',
  sourceId: null,
  isIndependent: null,
  children: [],
};

/** Returns the settings entry for an item. Only the settings of stories are available yet. */
export function navSettingsEntry(item: NavigatorItem, place: NavigatorPlace): NavigatorEntry | null {
  const { map, isRoot } = place;
  if (map === 'ProjectMap' && !isRoot && isStoryPlace(item)) return entriesFor(item, place).storySettings;
  const id = VIEW_NOUNS[item.type]?.[1] ?? LAYOUT_SETTINGS[item.type];
  if (id) return unavailableEntry(id);
  return map === 'PublicViewMap' ? unavailableEntry('nav.viewSettings') : null;
}

const LAYOUT_SETTINGS: Readonly<Record<string, CommandId>> = {
  LayoutItem: 'document.layoutSettings',
  MasterLayoutItem: 'nav.masterSettings',
};
