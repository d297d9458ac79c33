import type { EditorIcon } from '../../chrome/icons/drawIcon';
import { ColourField, NumberField, SelectField, TextField } from '../../fields/fields';
import { fieldUnit } from '../../fields/selectionFields';
import { LibraryPartControl } from './LibraryPartControl';
import type { ShownSetting } from './settings';

export interface SettingControlProps {
  readonly setting: ShownSetting;
  readonly variant?: 'info' | 'dialog';
  readonly width?: number;
  readonly icon?: EditorIcon;
  readonly iconOnly?: boolean;
  /** Colour shown while there is no value. */
  readonly colour?: string;
}

const YES_NO = [
  { value: 'true', label: 'Yes' },
  { value: 'false', label: 'No' },
];

/** Renders the field that suits the kind of a setting. */
export function SettingControl(props: SettingControlProps) {
  const { setting, variant = 'info', width, icon, iconOnly, colour } = props;
  const { kind, label, value, placeholder, options, blocked, hint, emptyLabel, commit } = setting;
  const common = {
    variant,
    placeholder,
    disabled: blocked !== null,
    title: blocked ?? hint,
    'aria-label': label,
    ...(width !== undefined && { width }),
  };
  switch (kind) {
    case 'length':
    case 'angle':
    case 'number':
    case 'pen':
      return (
        <NumberField
          {...common}
          unit={fieldUnit({ kind })}
          value={typeof value === 'number' ? value : null}
          onCommit={commit}
          {...(emptyLabel !== undefined && { onClear: () => commit(null) })}
        />
      );
    case 'library':
      return (
        <LibraryPartControl
          setting={setting}
          type={setting.partsOf ?? 'Object'}
          {...(width !== undefined && { width })}
        />
      );
    case 'color':
      return (
        <ColourField
          {...common}
          {...(colour !== undefined && { colour })}
          value={typeof value === 'string' ? value : null}
          onCommit={commit}
          {...(emptyLabel !== undefined && { onClear: () => commit(null) })}
        />
      );
    case 'text':
      return <TextField {...common} value={value === null ? null : String(value)} onCommit={commit} />;
    case 'bool':
      return (
        <SelectField
          {...common}
          value={value === null ? null : String(value)}
          options={YES_NO}
          {...(emptyLabel !== undefined && { emptyLabel })}
          onCommit={(chosen) => commit(chosen === '' ? null : chosen === 'true')}
        />
      );
    case 'select':
    case 'structure':
    case 'refLine':
    case 'layer':
    case 'fill':
      return (
        <SelectField
          {...common}
          {...{ icon, iconOnly, options }}
          value={value === null ? null : String(value)}
          {...(emptyLabel !== undefined && { emptyLabel })}
          onCommit={(chosen) => commit(chosen === '' && emptyLabel !== undefined ? null : chosen)}
        />
      );
  }
}
