import { Camera, Grid3x3, Scan } from 'lucide-react';
import type { DocumentTab } from '../../app/tabs/EditorTabsStore';
import { addCaptureToChat } from '../../chat/client/nextMessage';
import { Hint } from '../../kit/controls/Tooltip';
import {
  ToolbarIconButton,
  ToolbarSeparator,
  ToolbarSpacer,
  ToolbarTool,
  ViewerToolbar,
} from '../../kit/controls/toolbar';
import { lengthText } from '../../kit/text/typedNumber';
import type { Storey } from '../../models/preparedModel';
import { RenderButton } from '../../models/render/RenderButton';
import type { ModelViewport } from '../../models/scene/ModelViewport';
import type { LoadedModel } from '../../models/viewer/LoadedModel';
import {
  type ChangeModelView,
  type ModelView,
  planCutHeight,
  planStorey,
} from '../../models/viewer/modelView';
import { CutHeightSlider } from './CutHeightSlider';

export interface ModelToolbarProps {
  readonly tab: DocumentTab;
  readonly viewport: ModelViewport | null;
  /** Null until the model has loaded. */
  readonly loaded: LoadedModel | null;
  readonly view: ModelView;
  readonly onView: ChangeModelView;
}

const MODES = [
  ['plan', 'Plan', 'Drag to move the plan, scroll to zoom'],
  ['3d', '3D', 'Drag to look around, or hold Alt and drag to orbit. Walk with W, A, S and D'],
] as const;

export function ModelToolbar({ tab, viewport, loaded, view, onView }: ModelToolbarProps) {
  const { src = '' } = tab;
  const disabled = !loaded;
  const capture = async () => {
    if (!viewport) throw new Error('The 3D view is not ready');
    return viewport.capturePng();
  };
  const captureForRender = async () => {
    if (!viewport) throw new Error('The 3D view is not ready');
    return viewport.captureForRender();
  };
  return (
    <ViewerToolbar>
      {/* Shrinks first, so that the storey stays readable in a narrow window. */}
      <span className="min-w-0 shrink-50 truncate pl-1.5">
        {loaded ? meshes(loaded.model.meshCount) : tab.title}
      </span>
      {loaded?.model.approximate && (
        <Hint content={loaded.prepared.note} side="bottom">
          <span className="shrink-0 rounded-full bg-warning-soft px-2 text-warning text-xs">
            approximate geometry
          </span>
        </Hint>
      )}
      <ToolbarSpacer />
      {loaded && view.mode === 'plan' && <PlanTools loaded={loaded} view={view} onView={onView} />}
      {/* biome-ignore lint/a11y/useSemanticElements: a fieldset can't be laid out as a part of the toolbar. */}
      <div role="group" aria-label="View" className="flex shrink-0 gap-0.5">
        {MODES.map(([mode, label, hint]) => (
          <Hint key={mode} content={hint} side="bottom">
            <ToolbarIconButton
              className="w-auto px-2"
              active={view.mode === mode}
              disabled={disabled}
              onClick={() => onView({ mode })}
            >
              {label}
            </ToolbarIconButton>
          </Hint>
        ))}
      </div>
      <ToolbarSeparator />
      <ToolbarTool label="Fit to view" disabled={disabled} onClick={() => viewport?.fitOnRequest()}>
        <Scan aria-hidden="true" />
      </ToolbarTool>
      <ToolbarTool
        label="Wireframe"
        active={view.wireframe}
        disabled={disabled}
        onClick={() => onView({ wireframe: !view.wireframe })}
      >
        <Grid3x3 aria-hidden="true" />
      </ToolbarTool>
      <ToolbarTool
        label="Capture view and attach it to the next message"
        disabled={disabled}
        onClick={() => void addCaptureToChat(src, view.mode, capture)}
      >
        <Camera aria-hidden="true" />
      </ToolbarTool>
      <RenderButton
        src={src}
        view="3D view"
        capture={captureForRender}
        disabled={disabled || view.mode !== '3d'}
        disabledReason={loaded ? 'Switch to the 3D view to render it' : undefined}
      />
    </ViewerToolbar>
  );
}

const meshes = (count: number) => `${count.toLocaleString()} ${count === 1 ? 'mesh' : 'meshes'}`;

interface PlanToolsProps {
  readonly loaded: LoadedModel;
  readonly view: ModelView;
  readonly onView: ChangeModelView;
}

/** Controls for the height at which the plan is cut. */
function PlanTools({ loaded: { model, box }, view, onView }: PlanToolsProps) {
  const { cutHeight } = view;
  const { storeys } = model;
  const storey = planStorey(view, storeys);
  // Storeys with the same label are cut at once.
  const labels = new Map(storeys.map((each, index) => [storeyLabel(each, storeys), index]));
  return (
    <>
      {storey && (
        <select
          aria-label="Storey"
          className="field h-7 min-w-20 max-w-40 px-1.5"
          value={cutHeight === null ? labels.get(storeyLabel(storey, storeys)) : 'custom'}
          onChange={(event) =>
            onView({ storey: storeys[Number(event.target.value)] ?? null, cutHeight: null })
          }
        >
          {cutHeight !== null && <option value="custom">Custom height</option>}
          {Array.from(labels, ([label, index]) => (
            <option key={label} value={index}>
              {label}
            </option>
          ))}
        </select>
      )}
      <CutHeightSlider
        box={box}
        storeys={storeys}
        value={planCutHeight(view, storeys)}
        onChange={(height) => onView({ cutHeight: height })}
      />
      <ToolbarSeparator />
    </>
  );
}

/**
 * Returns the text for a storey in the list. Several buildings in a file can have storeys of the same name, of
 * which the higher ones say by how much.
 */
function storeyLabel({ name, elevation }: Storey, storeys: readonly Storey[]): string {
  const lowest = storeys.find((storey) => storey.name === name)?.elevation ?? elevation;
  const rise = lengthText(elevation - lowest, 'm');
  return rise === '0.00 m' ? name : `${name} (+${rise})`;
}
