import type { EditorIcon } from '../../chrome/icons/drawIcon';
import {
  FlipReferenceLineIcon,
  HomeStoryIcon,
  ReferenceLineIcon,
  SlabBottomIcon,
  SlabCoreBottomIcon,
  SlabCoreTopIcon,
  SlabHeightsIcon,
  SlabStructureIcon,
  SlabTopIcon,
  TopLinkIcon,
  WallHeightsIcon,
  WallStructureIcon,
} from '../../chrome/icons/infoBox';
import { SettingsIcon } from '../../chrome/icons/views';
import { useArchicad } from '../../editorContext';
import { REFERENCE_PLANE_OPTIONS } from '../../fields/choices';
import { referencePlanes } from '../../fields/slab';
import { FloorPlanRow } from './FloorPlanRow';
import { GeometryMethodRow } from './GeometryMethodRow';
import { InfoButton, InfoCell, InfoGroup, InfoPictogram, Unit } from './kit';
import { CellsRow, effectiveValue, LayerRow, type RowProps } from './rows';
import { SettingControl } from './SettingControl';
import { StructureRow } from './StructureRow';
import type { ShownSetting } from './settings';

export function WallBody({ subject }: RowProps) {
  return (
    <>
      <LayerRow subject={subject} />
      <GeometryMethodRow tool="wall" />
      <ReferenceLineRow subject={subject} />
      <StructureRow subject={subject} icon={WallStructureIcon} />
      <FloorPlanRow subject={subject} />
      <LinkedStoriesRow subject={subject} />
      <HeightsRow subject={subject} icon={WallHeightsIcon} upper="height" lower="bottomOffset" />
    </>
  );
}

const PLANE_ICONS = [SlabTopIcon, SlabBottomIcon, SlabCoreTopIcon, SlabCoreBottomIcon];

export function SlabBody({ subject }: RowProps) {
  const plane = subject.settings.get('referencePlaneLocation');
  const isComposite = subject.settings.get('structureType')?.value === 'Composite';
  // The tool's setting lists the core positions even if its structure has no core, so they are filtered here.
  const offered = subject.kind === 'tool' ? referencePlanes(isComposite) : (plane?.options ?? []);
  const cells = REFERENCE_PLANE_OPTIONS.flatMap(({ value, label }, at) => {
    const icon = PLANE_ICONS[at];
    return icon && offered.some((option) => option.value === value) ? [{ icon, label, value }] : [];
  });
  return (
    <>
      <LayerRow subject={subject} />
      <GeometryMethodRow tool="slab" />
      <CellsRow
        subject={subject}
        title="Reference Plane Location"
        of="referencePlaneLocation"
        cells={cells}
      />
      <StructureRow subject={subject} icon={SlabStructureIcon} />
      <FloorPlanRow subject={subject} />
      <LinkedStoriesRow subject={subject} />
      <HeightsRow subject={subject} icon={SlabHeightsIcon} upper="thickness" lower="level" />
    </>
  );
}

function ReferenceLineRow({ subject: { settings } }: RowProps) {
  const line = settings.get('referenceLineLocation');
  const flipped = settings.get('flipped');
  if (!line || !flipped) return null;
  const isFlipped = effectiveValue(flipped) === true;
  return (
    <InfoGroup title="Reference Line Location">
      <InfoCell row="cells" w={130}>
        <SettingControl setting={line} icon={ReferenceLineIcon} />
      </InfoCell>
      <InfoCell row="cells" x={137} w={43}>
        <InfoButton
          icon={FlipReferenceLineIcon}
          label="Flip Wall"
          pressed={isFlipped}
          disabled={flipped.blocked}
          onClick={() => void flipped.commit(!isFlipped)}
        />
      </InfoCell>
    </InfoGroup>
  );
}

/** Row for the story that the top of a wall is linked to, and for its home story. */
function LinkedStoriesRow({ subject: { settings } }: RowProps) {
  const top = settings.get('topLink');
  const home = settings.get('floorIndex');
  if (!top && !home) return null;
  return (
    <InfoGroup title="Linked Stories">
      {top ? (
        <StoryHalf row="upper" icon={TopLinkIcon} setting={top} />
      ) : (
        <InfoCell row="upper" x={38} w={142} className="text-(--ac-text-2)">
          Home Story:
        </InfoCell>
      )}
      {home && <StoryHalf row="lower" icon={HomeStoryIcon} setting={home} />}
    </InfoGroup>
  );
}

interface StoryHalfProps {
  readonly row: 'upper' | 'lower';
  readonly icon: EditorIcon;
  readonly setting: ShownSetting;
}

function StoryHalf({ row, icon, setting }: StoryHalfProps) {
  return (
    <>
      <InfoPictogram icon={icon} size={19} row={row} x={8} w={24} />
      <InfoCell row={row} x={38} w={142}>
        <SettingControl setting={setting} />
      </InfoCell>
    </>
  );
}

interface HeightsRowProps extends RowProps {
  readonly icon: EditorIcon;
  readonly upper: string;
  readonly lower: string;
}

function HeightsRow({ subject, icon, upper, lower }: HeightsRowProps) {
  const { store } = useArchicad();
  const isTool = subject.kind === 'tool';
  const open = () =>
    store
      .getState()
      .openDialog(
        isTool ? { id: 'toolSettings', tool: subject.tool } : { id: 'selectionSettings', focus: 'geometry' },
      );
  return (
    <InfoGroup title="Bottom and Top">
      <InfoPictogram icon={icon} row="both" x={8} w={34} />
      {(
        [
          ['upper', upper],
          ['lower', lower],
        ] as const
      ).map(([row, key]) => {
        const setting = subject.settings.get(key);
        return (
          setting && (
            <div key={key}>
              <InfoCell row={row} x={48} w={80}>
                <SettingControl setting={setting} />
              </InfoCell>
              <Unit row={row} x={132} />
            </div>
          )
        );
      })}
      <InfoCell row="cells" x={157} w={24}>
        <InfoButton
          icon={SettingsIcon}
          label={isTool ? 'Tool Settings' : 'Selection Settings'}
          onClick={open}
        />
      </InfoCell>
    </InfoGroup>
  );
}
