import { Strip } from '../chrome/Strip';
import { useArchicadSelector } from '../editorContext';
import type { ArchicadToolSpec } from '../editorTypes';
import { toolOf } from '../tools/table';
import { FloorPlanRow, ToolFloorPlanRow } from './FloorPlanRow';
import { GeometryMethodRow } from './GeometryMethodRow';
import { INFO_LAYOUTS, type InfoLayout } from './layouts';
import { MainGroup } from './MainGroup';
import { PositionRow } from './PositionRow';
import { LayerRow, SettingRow } from './rows';
import type { InfoSubject } from './settings';
import { toolSubject } from './toolSubject';
import { type SelectionSubject, useSelection } from './useSelection';
import { useToolInHand } from './useToolInHand';

/** The settings of what is selected, or else of the tool in hand. */
export function InfoBox() {
  const selection = useSelection();
  const hasSelection = useArchicadSelector(({ selected }) => selected.length > 0);
  const tool = toolOf(useArchicadSelector(({ drawTool }) => drawTool));
  return (
    // biome-ignore lint/a11y/useSemanticElements: a section would be a landmark among many.
    <div role="region" aria-label="Info Box" className="shrink-0 border-(--ac-separator) border-b">
      <Strip className="h-[62px] items-stretch overflow-y-hidden">
        <MainGroup selection={selection} tool={tool} />
        {selection && <SelectionGroups selection={selection} />}
        {!hasSelection && tool?.draws?.kind && <ToolGroups key={tool.tool} tool={tool} />}
      </Strip>
    </div>
  );
}

function SelectionGroups({ selection }: { readonly selection: SelectionSubject }) {
  const layout = selection.type === null ? undefined : INFO_LAYOUTS[selection.type];
  const tool = toolOf(layout?.tool ?? null);
  const id = selection.settings.get('id');
  return (
    <>
      <LayerRow subject={selection} />
      {tool && <GeometryMethodRow tool={tool} />}
      {layout && <layout.Body subject={selection} floorPlan={<FloorPlanRow selection={selection} />} />}
      <OtherSettings subject={selection} layout={layout} />
      <PositionRow selection={selection} />
      {id && <SettingRow setting={id} />}
    </>
  );
}

function ToolGroups({ tool }: { readonly tool: ArchicadToolSpec }) {
  const hand = useToolInHand(tool);
  if (!hand) return null;
  const subject = toolSubject(hand);
  const layout = INFO_LAYOUTS[tool.draws?.kind ?? ''];
  return (
    <>
      <LayerRow subject={subject} />
      <GeometryMethodRow tool={tool} />
      {layout && <layout.Body subject={subject} floorPlan={<ToolFloorPlanRow tool={tool.tool} />} />}
      <OtherSettings subject={subject} layout={layout} />
    </>
  );
}

interface OtherSettingsProps {
  readonly subject: InfoSubject;
  readonly layout: InfoLayout | undefined;
}

function OtherSettings({ subject, layout }: OtherSettingsProps) {
  const shown = ['layerIndex', 'id', ...(layout?.shows ?? [])];
  return [...subject.settings.values()]
    .filter(({ key }) => !shown.includes(key))
    .map((setting) => <SettingRow key={setting.key} setting={setting} />);
}
