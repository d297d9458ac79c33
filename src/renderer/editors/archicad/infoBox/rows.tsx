import type { EditorIcon } from '../chrome/icons/drawIcon';
import {
  FlipReferenceLineIcon,
  HomeStoryIcon,
  LayerFieldIcon,
  ReferenceLineIcon,
  TopLinkIcon,
} from '../chrome/icons/infoBox';
import { InfoButton, InfoCell, InfoGroup, InfoPictogram } from './kit';
import { SettingControl } from './SettingControl';
import type { InfoSubject, ShownSetting } from './settings';

export interface RowProps {
  readonly subject: InfoSubject;
}

/** A group for a setting that has no place of its own. */
export function SettingRow({ setting }: { readonly setting: ShownSetting }) {
  const { kind, label } = setting;
  const isNumber = ['length', 'angle', 'number', 'pen'].includes(kind);
  const isText = kind === 'text';
  return (
    <InfoGroup title={label}>
      <InfoCell row={isNumber || isText ? 'field' : 'cells'} w={isNumber ? 112 : 176}>
        <SettingControl setting={setting} />
      </InfoCell>
      {kind === 'length' && <Unit row="field" x={120} />}
    </InfoGroup>
  );
}

function Unit({ row, x }: { readonly row: 'field' | 'upper' | 'lower'; readonly x: number }) {
  return (
    <InfoCell row={row} x={x} w={24} className="text-(--ac-text-3)">
      mm
    </InfoCell>
  );
}

export function LayerRow({ subject }: RowProps) {
  const layer = subject.settings.get('layerIndex');
  if (!layer) return null;
  return (
    <InfoGroup title="Layer">
      <InfoCell row="cells">
        <SettingControl setting={layer} icon={LayerFieldIcon} />
      </InfoCell>
    </InfoGroup>
  );
}

export function ReferenceLineRow({ subject: { settings } }: RowProps) {
  const line = settings.get('referenceLineLocation');
  const flipped = settings.get('flipped');
  if (!line || !flipped) return null;
  return (
    <InfoGroup title="Reference Line Location">
      <InfoCell row="cells" w={130}>
        <SettingControl setting={line} icon={ReferenceLineIcon} />
      </InfoCell>
      <InfoCell row="cells" x={137} w={43}>
        <InfoButton
          icon={FlipReferenceLineIcon}
          label="Flip Wall"
          pressed={flipped.value === true}
          disabled={flipped.blocked}
          onClick={() => void flipped.commit(flipped.value !== true)}
        />
      </InfoCell>
    </InfoGroup>
  );
}

/** A setting with its picture in one half of a group. */
function Half({ row, icon, setting }: HalfProps) {
  return (
    <>
      <InfoPictogram icon={icon} size={19} row={row} x={8} w={24} />
      <InfoCell row={row} x={38} w={142}>
        <SettingControl setting={setting} />
      </InfoCell>
    </>
  );
}

interface HalfProps {
  readonly row: 'upper' | 'lower';
  readonly icon: EditorIcon;
  readonly setting: ShownSetting;
}

/** To which story a wall reaches up, and on which one it stands. */
export function LinkedStoriesRow({ subject: { settings } }: RowProps) {
  const top = settings.get('topLink');
  const home = settings.get('floorIndex');
  if (!top && !home) return null;
  return (
    <InfoGroup title="Linked Stories">
      {top && <Half row="upper" icon={TopLinkIcon} setting={top} />}
      {home && <Half row="lower" icon={HomeStoryIcon} setting={home} />}
    </InfoGroup>
  );
}

export interface HeightsRowProps extends RowProps {
  readonly icon: EditorIcon;
  readonly upper: string;
  readonly lower: string;
}

export function HeightsRow({ subject: { settings }, icon: Icon, upper, lower }: HeightsRowProps) {
  if (!settings.has(upper) && !settings.has(lower)) return null;
  return (
    <InfoGroup title="Bottom and Top">
      <div className="pointer-events-none absolute top-[18px] left-2 grid h-[41px] w-[34px] place-items-center text-(--ac-icon)">
        <Icon />
      </div>
      {(
        [
          ['upper', upper],
          ['lower', lower],
        ] as const
      ).map(([row, key]) => {
        const setting = settings.get(key);
        return (
          setting && (
            <div key={key}>
              <InfoCell row={row} x={48} w={104}>
                <SettingControl setting={setting} />
              </InfoCell>
              <Unit row={row} x={157} />
            </div>
          )
        );
      })}
    </InfoGroup>
  );
}
