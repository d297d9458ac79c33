import { Strip } from '../../../kit/Strip';
import { useEditedSubject } from '../../../kit/useEditedSubject';
import { useArchicad, useArchicadSelector } from '../../editorContext';
import type { ArchicadToolSpec } from '../../editorTypes';
import { commandInProgress } from '../../store/readers';
import { toolOf } from '../../tools/table';
import { layoutOf } from './layouts';
import { MainGroup } from './MainGroup';
import { PositionRow } from './PositionRow';
import { SettingRow } from './rows';
import type { InfoSubject, SelectionSubject } from './settings';
import { TeamworkRow } from './TeamworkRow';
import { toolSubject } from './toolSubject';
import { useSelection } from './useSelection';
import { useToolInHand } from './useToolInHand';

/** Shows the settings of the selected elements or, without a selection, of the active tool. */
export function InfoBox() {
  const selected = useSelection();
  const ids = selected?.elements.map(({ guid }) => guid) ?? [];
  const { subject: selection, key, listeners } = useEditedSubject(selected, ids);
  const hasSelection = useArchicadSelector(({ selected }) => selected.length > 0);
  const tool = toolOf(useArchicadSelector(({ drawTool }) => drawTool));
  const isBusy = useArchicadSelector(commandInProgress);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a `section` would be one landmark among many.
    <div
      role="region"
      aria-label="Info Box"
      data-command={isBusy || undefined}
      className="flex shrink-0 border-(--ac-separator) border-b"
      {...listeners}
    >
      <Strip className="h-[62px] items-stretch overflow-y-hidden">
        <MainGroup selection={selection} tool={tool} />
        {selection && <SelectionGroups key={key} selection={selection} />}
        {!selection && !hasSelection && tool?.draws?.kind && <ToolGroups key={tool.tool} tool={tool} />}
      </Strip>
    </div>
  );
}

function SelectionGroups({ selection }: { readonly selection: SelectionSubject }) {
  const { src } = useArchicad();
  const isTeamwork = useArchicadSelector(({ teamwork }) => teamwork);
  const { Body, shows } = layoutOf(selection);
  const { settings } = selection;
  const id = settings.get('id');
  return (
    <>
      <Body subject={selection} />
      <OtherSettings subject={selection} shown={[...shows, 'id', ...LAST]} />
      <PositionRow selection={selection} />
      {LAST.map((key) => {
        const setting = shows.includes(key) ? undefined : settings.get(key);
        return setting && <SettingRow key={key} setting={setting} />;
      })}
      {id && <SettingRow setting={id} />}
      {isTeamwork && <TeamworkRow src={src} selection={selection} />}
    </>
  );
}

/** Settings that all element types share. They are shown at the end, unless a row contains them. */
const LAST = ['layerIndex', 'floorIndex'];

function ToolGroups({ tool }: { readonly tool: ArchicadToolSpec }) {
  const hand = useToolInHand(tool);
  if (!hand) return null;
  const subject = toolSubject(hand);
  const { Body, shows } = layoutOf(subject);
  return (
    <>
      <Body subject={subject} />
      <OtherSettings subject={subject} shown={shows} />
    </>
  );
}

interface OtherSettingsProps {
  readonly subject: InfoSubject;
  readonly shown: readonly string[];
}

function OtherSettings({ subject, shown }: OtherSettingsProps) {
  return [...subject.settings.values()]
    .filter(({ key, onlyInRows }) => !onlyInRows && !shown.includes(key))
    .map((setting) => <SettingRow key={setting.key} setting={setting} />);
}
