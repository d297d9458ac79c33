import { Camera, Maximize, MessageSquarePlus, Redo2, Save, Undo2 } from 'lucide-react';
import { useStore } from 'zustand';
import type { DocumentTab } from '../../../app/tabs/EditorTabsStore';
import { addCaptureToChat, addElementsToChat } from '../../../chat/client/nextMessage';
import { GlassButton } from '../../../kit/controls/GlassButton';
import { ToolbarSeparator, ToolbarTool, ViewerToolbar } from '../../../kit/controls/toolbar';
import { LiveBadge } from '../../../models/live/LiveBadge';
import { RenderButton } from '../../../models/render/RenderButton';
import { FittingBar } from '../../kit/FittingBar';
import { OpenInProgram } from '../../kit/OpenInProgram';
import type { RhinoCommandName } from '../commands/table';
import { useRhinoState } from '../editorContext';
import type { RhinoViewName } from '../editorTypes';
import type { RhinoTabEditor } from '../root/editors';

const DRAWING: readonly RhinoCommandName[] = [
  'Point',
  'Line',
  'Polyline',
  'Curve',
  'Circle',
  'Arc',
  'Rectangle',
  'Box',
  'Sphere',
  'Cylinder',
];
const CHANGING: readonly RhinoCommandName[] = ['Move', 'Copy', 'Rotate', 'Scale', 'Mirror'];

const WITHOUT_PROJECT = 'Open a project first.';

export interface RhinoToolbarProps {
  readonly editor: RhinoTabEditor;
  readonly tab: DocumentTab;
}

export function RhinoToolbar({ editor, tab }: RhinoToolbarProps) {
  const { src, store, edits, commands, context } = editor;
  const live = useRhinoState((state) => state.live);
  const isLive = useRhinoState(({ tier }) => tier === 'live');
  const waiting = useRhinoState(({ pending }) => pending.length);
  const hasSelection = useRhinoState(({ selected }) => selected.size > 0);
  const isReady = useStore(editor.load, ({ state }) => state.phase === 'ready');
  const canEdit = isLive && live?.agentBusy !== true;

  async function capture(view: RhinoViewName): Promise<Blob> {
    const engine = editor.engine();
    if (!engine) throw new Error('The 3D view is not ready');
    return engine.capturePng(view);
  }

  async function captureForRender(): Promise<Blob> {
    const engine = editor.engine();
    if (!engine) throw new Error('The 3D view is not ready');
    return engine.captureForRender();
  }

  function attachSelection(): void {
    const { selected, objects } = store.getState();
    const elements = Array.from(selected, (id) => {
      const { name, type, layer_path } = objects.get(id) ?? {};
      return { id, ...(name && { name }), ...(type && { type }), ...(layer_path && { storey: layer_path }) };
    });
    void addElementsToChat(tab, '3d', elements, WITHOUT_PROJECT);
  }

  function attachView(): void {
    const { activeView } = store.getState();
    void addCaptureToChat(src, activeView, () => capture(activeView), {
      withoutProject: WITHOUT_PROJECT,
      captured: 'Captured',
      failed: 'Could not capture the view.',
    });
  }

  const commandButton = (name: RhinoCommandName) => (
    <GlassButton
      key={name}
      variant="ghost"
      size="xs"
      className="px-1.5"
      disabled={!canEdit}
      onClick={() => void commands.start(name)}
    >
      {name}
    </GlassButton>
  );
  return (
    <ViewerToolbar role="toolbar" aria-label="Rhino">
      <ToolbarTool label="Undo" disabled={!canEdit} onClick={() => void context.undo()}>
        <Undo2 aria-hidden="true" />
      </ToolbarTool>
      <ToolbarTool label="Redo" disabled={!canEdit} onClick={() => void context.redo()}>
        <Redo2 aria-hidden="true" />
      </ToolbarTool>
      <ToolbarTool
        label="Save in Rhino"
        disabled={!canEdit || live?.modified !== true}
        onClick={() => void edits.save()}
      >
        <Save aria-hidden="true" />
      </ToolbarTool>
      <ToolbarSeparator />
      <FittingBar className="h-7 items-center gap-x-0.5">
        {DRAWING.map(commandButton)}
        <ToolbarSeparator />
        {CHANGING.map(commandButton)}
      </FittingBar>
      {live && <LiveBadge status={live} />}
      {waiting > 0 && (
        <button
          type="button"
          title="Apply the waiting edits in order"
          disabled={!canEdit}
          className="shrink-0 rounded-sm px-1 not-disabled:underline not-disabled:hover:bg-hover"
          onClick={() => void edits.applyPending()}
        >
          {waiting === 1 ? '1 edit waiting' : `${waiting} edits waiting`}
        </button>
      )}
      <ToolbarTool label="Zoom to the model" onClick={context.zoomExtents}>
        <Maximize aria-hidden="true" />
      </ToolbarTool>
      <ToolbarTool
        label="Add the selection to the next message"
        disabled={!hasSelection}
        onClick={attachSelection}
      >
        <MessageSquarePlus aria-hidden="true" />
      </ToolbarTool>
      <ToolbarTool
        label="Capture view and attach it to the next message"
        disabled={!isReady}
        onClick={attachView}
      >
        <Camera aria-hidden="true" />
      </ToolbarTool>
      <RenderButton
        src={src}
        view="3D view"
        capture={captureForRender}
        disabled={!isReady}
        disabledReason="The 3D view is not ready"
      />
      <OpenInProgram
        src={src}
        app="rhino"
        icon="@min-[900px]/rhino:hidden"
        button="@max-[900px]/rhino:hidden"
      />
    </ViewerToolbar>
  );
}
