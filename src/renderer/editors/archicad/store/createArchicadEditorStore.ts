import { createStore } from 'zustand/vanilla';
import { NO_UNDO } from '../../../../shared/cad/archicad/operations';
import type { ArchicadEditorActions, ArchicadEditorState, ArchicadEditorStore } from '../editorTypes';
import { dialogActions, NOTHING_ENTERED } from './dialogActions';
import { editActions } from './editActions';
import { planActions } from './planActions';
import { selectionActions } from './selectionActions';

const EMPTY: Omit<ArchicadEditorState, 'src'> = {
  phase: 'loading',
  plan: null,
  prepared: null,
  error: null,
  refreshing: false,
  unread: null,
  pendingPolygons: 0,

  openViews: [],
  activeViewId: null,
  databases: new Map(),
  navigatorMap: 'ProjectMap',
  navigatorOpen: false,
  navTrees: new Map(),
  navRevision: 0,
  windowScale: null,
  story3d: null,

  tool: 'arrow',
  selected: [],
  selectionSource: 'editor',
  selectionEcho: null,
  hovered: null,
  hiddenLayers: [],

  live: null,
  lastEvent: null,
  undo: NO_UNDO,
  revisionAfter: null,
  teamwork: false,
  reservationTick: 0,

  modelReady: false,
  modelLoad: 'loading',
  modelRevision: null,

  pending: [],
  sent: [],
  moved: null,
  lastTransform: null,

  modifyTool: null,
  drawTool: null,
  toolUi: null,
  drawSettings: {},
  toolDefaults: {},
  petPalette: null,
  wandArmed: false,
  inPlaceText: null,

  guides: new Map(),
  snapPrefs: { off: false, kinds: {}, angleStep: 0 },
  snapGrid: false,
  snapGridStep: 0.5,
  showRefLines: false,

  clipboard: null,
  pickedHole: null,
  boxPending: false,
  areaDraft: null,
  quickHeld: false,
  groupsSuspended: false,

  dialog: null,
  entered: NOTHING_ENTERED,
  panels: [],
  panelToFocus: null,
  confirm: null,
  canvasNotice: null,
};

export function createArchicadEditorStore(src: string): ArchicadEditorStore {
  return createStore<ArchicadEditorState & ArchicadEditorActions>()((set) => ({
    ...EMPTY,
    src,
    ...planActions(set),
    ...selectionActions(set),
    ...editActions(set),
    ...dialogActions(set),
  }));
}
