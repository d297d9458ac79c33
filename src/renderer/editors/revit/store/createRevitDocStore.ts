import { createStore } from 'zustand/vanilla';
import type { RevitDocActions, RevitDocState, RevitDocStore, RevitEditor } from '../editorTypes';
import { detailsActions } from './detailsActions';
import { editActions } from './editActions';
import { planActions } from './planActions';
import { toolActions } from './toolActions';
import { viewActions } from './viewActions';

export type SetState = (change: (state: RevitDocState) => Partial<RevitDocState>) => void;

const EMPTY: Omit<RevitDocState, 'src'> = {
  phase: 'loading',
  plan: null,
  prepared: null,
  error: null,
  progressLines: [],
  levelProgress: null,
  refreshing: false,
  unread: null,

  status: null,
  levels: [],
  views: [],
  categories: [],
  catalogLoaded: false,

  details: new Map(),
  detailsLoading: false,
  detailsVersion: 0,
  othersChanges: new Map(),

  openViews: [],
  activeViewId: null,
  viewPlans: new Map(),
  viewOverrides: new Map(),
  viewControls: new Map(),
  planRefreshes: 0,
  listsVersion: 0,

  selected: [],
  hovered: null,
  areaSelect: false,

  ribbonTab: 'architecture',
  tool: null,
  toolUi: null,
  placement: null,
  placementByTool: new Map(),
  lastPlaced: [],
  sketch: null,
  textEdit: null,

  dialogs: [],

  inflight: 0,
  inflightSince: 0,
  pendingOps: [],
  optimistic: { sent: new Map(), added: new Map() },
  history: [],
  historyLoaded: false,

  live: null,
  agentBusy: false,
  revision: null,
  lastSaved: null,
  hostDialog: null,

  modelReady: false,
  modelLoad: 'loading',
  stale3d: false,
  pending3d: false,
  editCount: 0,
  lastEditAt: 0,
  modelRefresh: 0,
};

export const createRevitDocStore = (src: RevitEditor['src']): RevitDocStore =>
  createStore<RevitDocState & RevitDocActions>()((set) => ({
    ...EMPTY,
    src,
    ...planActions(set),
    ...detailsActions(set),
    ...viewActions(set),
    ...toolActions(set),
    ...editActions(set),
  }));
