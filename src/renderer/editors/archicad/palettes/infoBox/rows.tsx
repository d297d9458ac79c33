import type { EditorIcon } from '../../chrome/icons/drawIcon';
import { LayerFieldIcon } from '../../chrome/icons/infoBox';
import { noPluginCommandText } from '../../fields/choices';
import { penColour } from '../../fields/colours';
import { cellAt, InfoButton, InfoCell, InfoGroup, InfoPictogram, type InfoRow, InfoValue, Unit } from './kit';
import { SettingControl, type SettingControlProps } from './SettingControl';
import type { InfoSubject, SettingValue, ShownSetting } from './settings';

/**
 * The components in this file are groups of the Info Box that several element types use, for selected
 * elements and for the tool.
 */

export interface RowProps {
  readonly subject: InfoSubject;
}

/** Key of a setting, or a pair of keys if the element's field and the tool's setting have different names. */
export type Keys = string | readonly [field: string, setting: string];

function settingOf({ kind, settings }: InfoSubject, keys: Keys): ShownSetting | undefined {
  const [field, setting] = typeof keys === 'string' ? [keys, keys] : keys;
  return settings.get(kind === 'tool' ? setting : field);
}

/** Returns the value of an element, or the value that a new element would get. */
export const effectiveValue = ({ value, inherited }: ShownSetting): unknown => value ?? inherited;

interface SlotProps extends RowProps, Omit<SettingControlProps, 'setting'> {
  readonly of: Keys;
  /** Title of the group. */
  readonly title: string;
}

/** Field for a setting, with a placeholder if the setting doesn't exist. */
export function Slot({ subject, of, title, ...look }: SlotProps) {
  const setting = settingOf(subject, of);
  return setting ? (
    <SettingControl setting={setting} {...look} />
  ) : (
    <InfoValue title={`${title}: coming soon`} />
  );
}

/** Group for a single setting without a special arrangement. */
export function SettingRow({ setting }: { readonly setting: ShownSetting }) {
  const { kind, label } = setting;
  const isNumber = ['length', 'angle', 'number', 'pen'].includes(kind);
  const isText = kind === 'text';
  return (
    <InfoGroup title={label}>
      <InfoCell row={isNumber || isText ? 'field' : 'cells'} w={isNumber ? 112 : 176}>
        <SettingControl setting={setting} />
      </InfoCell>
      {(kind === 'length' || kind === 'angle') && <Unit row="field" x={120} of={kind} />}
    </InfoGroup>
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

export interface ChoiceRowProps extends RowProps {
  readonly title: string;
  readonly of: Keys;
  readonly icon?: EditorIcon;
}

/** Group that consists of one field. */
export function ChoiceRow({ subject, title, of, icon }: ChoiceRowProps) {
  return (
    <InfoGroup title={title}>
      <InfoCell row="cells">
        <Slot subject={subject} of={of} title={title} {...(icon && { icon })} />
      </InfoCell>
    </InfoGroup>
  );
}

/** One of two numbers that share a group, with its icon. */
export interface Half {
  readonly of: Keys;
  readonly icon: EditorIcon;
  /** Whether the number is a size on paper instead of a length in the model. */
  readonly isOnPaper?: boolean;
}

export interface SizesRowProps extends RowProps {
  readonly title: string;
  readonly upper: Half;
  readonly lower?: Half;
}

/** Group with one or two sizes or pens. A swatch beside each pen shows its colour. */
export function SizesRow({ subject, title, upper, lower }: SizesRowProps) {
  const halves = lower ? [['upper', upper] as const, ['lower', lower] as const] : [['field', upper] as const];
  return (
    <InfoGroup title={title}>
      {halves.map(([row, { of, icon, isOnPaper }]) => {
        const setting = settingOf(subject, of);
        return (
          <div key={row}>
            <InfoPictogram icon={icon} size={lower ? 19 : 24} row={row} x={12} w={28} />
            <InfoCell row={row} x={48} w={84}>
              <Slot subject={subject} of={of} title={title} />
            </InfoCell>
            {setting?.kind === 'pen' && <PenSwatch {...{ subject, row, setting }} />}
            {isOnPaper && <Unit row={row} x={138} />}
            {setting?.kind === 'angle' && <Unit row={row} x={138} of="angle" />}
          </div>
        );
      })}
    </InfoGroup>
  );
}

interface PenSwatchProps extends RowProps {
  readonly row: InfoRow;
  readonly setting: ShownSetting;
}

function PenSwatch({ subject: { plan }, row, setting }: PenSwatchProps) {
  const colour = penColour(plan.pens, effectiveValue(setting));
  return (
    <InfoCell row={row} x={138} w={38} className="pointer-events-none py-0.5">
      <span
        className="size-full rounded-[4px] border border-(--ac-edge)"
        style={colour === undefined ? undefined : { background: colour }}
      />
    </InfoCell>
  );
}

export interface Cell {
  readonly icon: EditorIcon;
  readonly label: string;
  /** Omitted if only Archicad offers this choice. */
  readonly value?: Exclude<SettingValue, null>;
}

export interface CellsRowProps extends RowProps {
  readonly title: string;
  readonly of: Keys;
  readonly cells: readonly Cell[];
}

/** Group with a few choices, each shown as a button with an icon. */
export function CellsRow({ subject, title, of, cells }: CellsRowProps) {
  const setting = settingOf(subject, of);
  return (
    <InfoGroup title={title}>
      {cells.map(({ icon, label, value }, at) => (
        <InfoCell key={label} row="cells" {...cellAt(at)}>
          <InfoButton
            {...{ icon, label }}
            pressed={value !== undefined && setting !== undefined && effectiveValue(setting) === value}
            disabled={
              value === undefined
                ? noPluginCommandText(title)
                : setting
                  ? setting.blocked
                  : `${title}: coming soon`
            }
            onClick={() => value !== undefined && void setting?.commit(value)}
          />
        </InfoCell>
      ))}
    </InfoGroup>
  );
}

/** A setting that can be switched on and off. Its button is "mixed" if the selected elements differ. */
export interface Flag {
  readonly of: Keys;
  readonly icon: EditorIcon;
  readonly label: string;
}

export function FlagButton({ subject, of, icon, label }: RowProps & Flag) {
  const setting = settingOf(subject, of);
  const isOn = setting?.value === true || setting?.value === 'true';
  const isUnset = setting?.value === null;
  return (
    <InfoButton
      {...{ icon, label }}
      pressed={isUnset && subject.kind === 'selection' ? 'mixed' : isOn}
      disabled={setting ? setting.blocked : `${label}: coming soon`}
      {...(isUnset && subject.kind === 'tool' && { title: `${label}: Archicad default` })}
      onClick={() => void setting?.commit(!isOn)}
    />
  );
}

export interface FlagsRowProps extends RowProps {
  readonly title: string;
  readonly flags: readonly Flag[];
}

export function FlagsRow({ subject, title, flags }: FlagsRowProps) {
  return (
    <InfoGroup title={title}>
      {flags.map((flag, at) => (
        <InfoCell key={flag.label} row="cells" {...cellAt(at)}>
          <FlagButton subject={subject} {...flag} />
        </InfoCell>
      ))}
    </InfoGroup>
  );
}

export interface ArchicadOnlyProps {
  readonly title: string;
  readonly icons?: readonly EditorIcon[];
  readonly reason?: string;
}

/**
 * Disabled group for settings that can only be changed in Archicad. With `icons` it shows a button for each,
 * otherwise an empty field.
 */
export function ArchicadOnlyRow({
  title,
  icons = [],
  reason = noPluginCommandText(title),
}: ArchicadOnlyProps) {
  return (
    <InfoGroup title={title}>
      {icons.map((icon, at) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the icons only have a position.
        <InfoCell key={at} row="cells" {...cellAt(at)}>
          <InfoButton icon={icon} label={title} disabled={reason} />
        </InfoCell>
      ))}
      {icons.length === 0 && (
        <InfoCell row="field">
          <InfoValue title={reason} />
        </InfoCell>
      )}
    </InfoGroup>
  );
}
