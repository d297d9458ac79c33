import {
  AlignStartVertical,
  AppWindow,
  AppWindowMacX,
  ArrowRightLeft,
  Axis3d,
  Blocks,
  Box,
  Brush,
  Building,
  Clapperboard,
  ClipboardCopy,
  ClipboardPaste,
  Clock,
  CloudSun,
  Code,
  Combine,
  Copy,
  CopyPlus,
  CornerDownRight,
  CornerLeftUp,
  CornerUpRight,
  DraftingCompass,
  Eraser,
  Eye,
  EyeOff,
  File,
  FileText,
  FolderOpen,
  Funnel,
  GalleryThumbnails,
  GapVertical,
  GitFork,
  Globe,
  Grid3x3,
  GridLines,
  Group,
  Hammer,
  Hash,
  House,
  Images,
  Info,
  Layers,
  LayoutGrid,
  LayoutTemplate,
  LineStyle,
  LinkHorizontal,
  List,
  ListPlus,
  Magnet,
  Map as MapIcon,
  MapPin,
  MessageCircle,
  MessageSquarePlus,
  Minus,
  MirrorRectangular,
  MirrorRound,
  MousePointer2,
  Move,
  Move3d,
  Paintbrush,
  PaintRoller,
  Palette,
  PanelLeft,
  PanelTop,
  Pencil,
  PenLine,
  PictureInPicture2,
  Pin,
  PinOff,
  Play,
  Puzzle,
  RotateCw,
  Ruler,
  RulerDimensionLine,
  Save,
  Scaling,
  ScanBox,
  Scissors,
  ScissorsLineDashed,
  Search,
  Settings,
  Settings2,
  Share2,
  Shield,
  Slice,
  SlidersHorizontal,
  Split,
  SquareArrowUpRight,
  SquareDashedMousePointer,
  SquareDashedSearch,
  SquareSplitVertical,
  SquareStack,
  SquaresSubtract,
  Sticker,
  SwatchBook,
  Table,
  Timeline,
  Trash,
  TriangleExclamationPoint,
  Workflow,
  X,
} from 'lucide-react';
import { RevitProjectUnitsDialog } from '../../dialogs/RevitProjectUnitsDialog';
import { RevitSnapsSettings } from '../../dialogs/RevitSnapsSettings';
import type { RibbonTab } from '../../editorTypes';
import { REVIT_3D_VIEW } from '../../store/readers';
import { moveTool } from '../../tools/move';
import {
  askForAngle,
  askForIds,
  closeInactiveViews,
  DOCK,
  hideInView,
  openPlanView,
  opens,
  renderView,
  showNotesHint,
  takePointer,
} from '../actions';
import { createSimilar } from '../createSimilar';
import { askAboutSelection, copySelectedIds } from '../elementIds';
import { largeRibbonItem, ribbonItem, selectionEditRibbonItem, toolRibbonItem } from './items';

export const viewTab: RibbonTab = {
  id: 'view',
  label: 'View',
  groups: [
    {
      label: 'Graphics',
      items: [
        largeRibbonItem('view.viewTemplates', 'View Templates', LayoutTemplate),
        largeRibbonItem('view.visibilityGraphics', 'Visibility/ Graphics', Eye, { shortcut: 'VG' }),
        ribbonItem('view.filters', 'Filters', Funnel),
        ribbonItem('view.thinLines', 'Thin Lines', Minus, { shortcut: 'TL' }),
        ribbonItem('view.showHiddenLines', 'Show Hidden Lines', LineStyle),
        ribbonItem('view.removeHiddenLines', 'Remove Hidden Lines', Eraser),
        ribbonItem('view.cutProfile', 'Cut Profile', Scissors),
        ribbonItem('view.render', 'Render', Clapperboard, { large: true, shortcut: 'RR', run: renderView }),
        ribbonItem('view.renderInCloud', 'Render in Cloud', CloudSun),
        ribbonItem('view.renderGallery', 'Render Gallery', GalleryThumbnails),
      ],
    },
    {
      label: 'Create',
      items: [
        ribbonItem('view.3d', '3D View', Box, {
          large: true,
          run: ({ store }) => store.getState().openView(REVIT_3D_VIEW),
        }),
        largeRibbonItem('view.section', 'Section', SquareSplitVertical),
        ribbonItem('view.callout', 'Callout', SquareDashedSearch),
        ribbonItem('view.planViews', 'Plan Views', MapIcon, { large: true, run: openPlanView }),
        largeRibbonItem('view.elevation', 'Elevation', Building),
        ribbonItem('view.draftingView', 'Drafting View', DraftingCompass),
        ribbonItem('view.duplicateView', 'Duplicate View', Copy),
        ribbonItem('view.legends', 'Legends', List),
        largeRibbonItem('view.schedules', 'Schedules', Table),
        ribbonItem('view.scopeBox', 'Scope Box', ScanBox),
      ],
    },
    {
      label: 'Sheet Composition',
      items: [
        largeRibbonItem('view.sheet', 'Sheet', File),
        ribbonItem('view.titleBlock', 'Title Block', FileText),
        ribbonItem('view.revisions', 'Revisions', Clock),
        ribbonItem('view.guideGrid', 'Guide Grid', GridLines),
        ribbonItem('view.matchline', 'Matchline', ScissorsLineDashed),
        ribbonItem('view.viewReference', 'View Reference', SquareArrowUpRight),
        ribbonItem('view.viewports', 'Viewports', PictureInPicture2),
      ],
    },
    {
      label: 'Windows',
      items: [
        ribbonItem('view.switchWindows', 'Switch Windows', AppWindow),
        ribbonItem('view.closeInactive', 'Close Inactive', AppWindowMacX, { run: closeInactiveViews }),
        ribbonItem('view.replicate', 'Replicate', Copy),
        ribbonItem('view.cascade', 'Cascade', SquareStack),
        ribbonItem('view.tileViews', 'Tile Views', LayoutGrid, { shortcut: 'WT' }),
        ribbonItem('view.tabViews', 'Tab Views', PanelTop),
        ribbonItem('view.userInterface', 'User Interface', PanelLeft, { large: true, ...DOCK }),
      ],
    },
  ],
};

export const manageTab: RibbonTab = {
  id: 'manage',
  label: 'Manage',
  groups: [
    {
      label: 'Settings',
      items: [
        largeRibbonItem('man.materials', 'Materials', SwatchBook),
        largeRibbonItem('man.objectStyles', 'Object Styles', Palette),
        ribbonItem('man.snaps', 'Snaps', Magnet, { run: opens(RevitSnapsSettings) }),
        ribbonItem('man.projectInformation', 'Project Information', Info),
        ribbonItem('man.projectParameters', 'Project Parameters', ListPlus),
        ribbonItem('man.sharedParameters', 'Shared Parameters', Share2),
        ribbonItem('man.globalParameters', 'Global Parameters', Globe),
        ribbonItem('man.transferStandards', 'Transfer Project Standards', ArrowRightLeft),
        ribbonItem('man.purgeUnused', 'Purge Unused', Trash),
        ribbonItem('man.projectUnits', 'Project Units', Ruler, {
          shortcut: 'UN',
          run: opens(RevitProjectUnitsDialog),
        }),
        ribbonItem('man.structuralSettings', 'Structural Settings', Settings2),
        ribbonItem('man.mepSettings', 'MEP Settings', Settings2),
        ribbonItem('man.additionalSettings', 'Additional Settings', Settings),
      ],
    },
    {
      label: 'Project Location',
      items: [
        largeRibbonItem('man.location', 'Location', MapPin),
        ribbonItem('man.coordinates', 'Coordinates', Axis3d),
        ribbonItem('man.position', 'Position', Move3d),
      ],
    },
    {
      label: 'Design Options',
      items: [largeRibbonItem('man.designOptions', 'Design Options', GitFork)],
    },
    {
      label: 'Manage Project',
      items: [
        ribbonItem('man.manageLinks', 'Manage Links', LinkHorizontal),
        ribbonItem('man.manageImages', 'Manage Images', Images),
        ribbonItem('man.decalTypes', 'Decal Types', Sticker),
        ribbonItem('man.startingView', 'Starting View', House),
      ],
    },
    {
      label: 'Phasing',
      items: [largeRibbonItem('man.phases', 'Phases', Timeline)],
    },
    {
      label: 'Selection',
      items: [
        ribbonItem('man.saveSelection', 'Save', Save, { needsSelection: true }),
        ribbonItem('man.loadSelection', 'Load', FolderOpen),
        ribbonItem('man.editSelection', 'Edit', Pencil),
      ],
    },
    {
      label: 'Inquiry',
      items: [
        ribbonItem('man.idsOfSelection', 'IDs of Selection', Hash, {
          needsSelection: true,
          run: (editor) => void copySelectedIds(editor),
        }),
        ribbonItem('man.selectById', 'Select by ID', Search, { run: askForIds }),
        ribbonItem('man.warnings', 'Warnings', TriangleExclamationPoint),
      ],
    },
    {
      label: 'Macros',
      items: [
        ribbonItem('man.macroManager', 'Macro Manager', Code),
        ribbonItem('man.macroSecurity', 'Macro Security', Shield),
      ],
    },
    {
      label: 'Visual Programming',
      items: [
        largeRibbonItem('man.dynamo', 'Dynamo', Workflow),
        ribbonItem('man.dynamoPlayer', 'Dynamo Player', Play),
      ],
    },
  ],
};

export const deleteItem = selectionEditRibbonItem('mod.delete', 'Delete', X, {
  large: true,
  shortcut: 'DE',
  editsAtOnce: true,
  run: ({ edits }) => edits.deleteSelection(),
});

export const modifyTab: RibbonTab = {
  id: 'modify',
  label: 'Modify',
  contextual: true,
  groups: [
    {
      label: 'Select',
      items: [
        ribbonItem('mod.select', 'Modify', MousePointer2, {
          large: true,
          shortcut: 'MD',
          isOn: ({ store }) => !store.getState().areaSelect && store.getState().toolUi === null,
          run: takePointer,
        }),
        ribbonItem('mod.areaSelect', 'Select by Box', SquareDashedMousePointer, {
          isOn: ({ store }) => store.getState().areaSelect,
          run: ({ store }) => store.getState().setAreaSelect(!store.getState().areaSelect),
        }),
      ],
    },
    {
      label: 'Properties',
      items: [
        ribbonItem('mod.properties', 'Properties', PanelLeft, { large: true, shortcut: 'PP', ...DOCK }),
        ribbonItem('mod.typeProperties', 'Type Properties', SlidersHorizontal),
      ],
    },
    {
      label: 'Clipboard',
      items: [
        largeRibbonItem('mod.paste', 'Paste', ClipboardPaste, { write: true }),
        selectionEditRibbonItem('mod.cut', 'Cut', Scissors),
        selectionEditRibbonItem('mod.copyClipboard', 'Copy', ClipboardCopy),
        ribbonItem('mod.matchType', 'Match Type Properties', Paintbrush, { shortcut: 'MA' }),
      ],
    },
    {
      label: 'Geometry',
      items: [
        selectionEditRibbonItem('mod.cutGeometry', 'Cut', SquaresSubtract),
        selectionEditRibbonItem('mod.join', 'Join', Combine),
        ribbonItem('mod.wallJoins', 'Wall Joins', CornerUpRight),
        ribbonItem('mod.beamColumnJoins', 'Beam/ Column Joins', CornerLeftUp),
        ribbonItem('mod.splitFace', 'Split Face', Split),
        selectionEditRibbonItem('mod.paint', 'Paint', PaintRoller),
        selectionEditRibbonItem('mod.removePaint', 'Remove Paint', Eraser),
        selectionEditRibbonItem('mod.demolish', 'Demolish', Hammer),
      ],
    },
    {
      label: 'Modify',
      items: [
        selectionEditRibbonItem('mod.align', 'Align', AlignStartVertical, { shortcut: 'AL' }),
        toolRibbonItem(moveTool, 'Move', Move, { write: true, needsSelection: true, shortcut: 'MV' }),
        selectionEditRibbonItem('mod.offset', 'Offset', Layers, { shortcut: 'OF' }),
        selectionEditRibbonItem('mod.copy', 'Copy', Copy, { large: true, shortcut: 'CO' }),
        selectionEditRibbonItem('mod.mirrorPickAxis', 'Mirror - Pick Axis', MirrorRectangular, {
          shortcut: 'MM',
        }),
        selectionEditRibbonItem('mod.mirrorDrawAxis', 'Mirror - Draw Axis', MirrorRound, { shortcut: 'DM' }),
        selectionEditRibbonItem('mod.rotate', 'Rotate', RotateCw, {
          large: true,
          shortcut: 'RO',
          run: askForAngle,
        }),
        selectionEditRibbonItem('mod.trimExtend', 'Trim/ Extend', CornerDownRight, { shortcut: 'TR' }),
        selectionEditRibbonItem('mod.splitElement', 'Split Element', Slice, { shortcut: 'SL' }),
        selectionEditRibbonItem('mod.splitWithGap', 'Split with Gap', GapVertical),
        selectionEditRibbonItem('mod.array', 'Array', Grid3x3, { shortcut: 'AR' }),
        selectionEditRibbonItem('mod.scale', 'Scale', Scaling, { shortcut: 'RE' }),
        selectionEditRibbonItem('mod.pin', 'Pin', Pin, {
          shortcut: 'PN',
          editsAtOnce: true,
          run: ({ edits }) => void edits.runEdit({ type: 'pin', pinned: true }),
        }),
        selectionEditRibbonItem('mod.unpin', 'Unpin', PinOff, {
          shortcut: 'UP',
          editsAtOnce: true,
          run: ({ edits }) => void edits.runEdit({ type: 'pin', pinned: false }),
        }),
        deleteItem,
      ],
    },
    {
      label: 'View',
      items: [
        ribbonItem('mod.hideInView', 'Hide in View', EyeOff, {
          needsSelection: true,
          shortcut: 'EH',
          run: hideInView,
        }),
        ribbonItem('mod.unhide', 'Unhide', Eye, { run: ({ edits }) => edits.unhideElements() }),
        selectionEditRibbonItem('mod.overrideGraphics', 'Override Graphics', Brush),
        ribbonItem('mod.linework', 'Linework', PenLine, { shortcut: 'LW' }),
      ],
    },
    {
      label: 'Measure',
      items: [
        ribbonItem('mod.measureBetween', 'Measure Between Two References', RulerDimensionLine, {
          shortcut: 'MB',
        }),
        ribbonItem('mod.measureAlong', 'Measure Along An Element', Ruler),
      ],
    },
    {
      label: 'Create',
      items: [
        ribbonItem('mod.createSimilar', 'Create Similar', CopyPlus, {
          needsSelection: true,
          shortcut: 'CS',
          run: createSimilar,
        }),
        ribbonItem('mod.createGroup', 'Create Group', Group, { needsSelection: true, shortcut: 'GP' }),
        ribbonItem('mod.createAssembly', 'Create Assembly', Blocks),
        ribbonItem('mod.createParts', 'Create Parts', Puzzle),
      ],
    },
    {
      label: 'Dolva',
      items: [
        ribbonItem('dolva.ask', 'Ask Dolva about selection', MessageCircle, {
          large: true,
          needsSelection: true,
          run: askAboutSelection,
        }),
        ribbonItem('dolva.annotate', 'Annotate for Dolva', MessageSquarePlus, {
          large: true,
          needsSelection: true,
          run: showNotesHint,
        }),
        ribbonItem('dolva.copyIds', 'Copy IDs', Hash, {
          needsSelection: true,
          run: (editor) => void copySelectedIds(editor),
        }),
      ],
    },
  ],
};
