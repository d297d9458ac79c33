import { VARIES_TEXT } from '../fields/fields';
import type { SettingValue, ShownSetting } from '../palettes/infoBox/settings';
import type { GdlParameter } from './gdlParameters';
import { SettingLine, SettingsRow } from './layout';
import type { SettingsTabProps } from './SelectionSettingsDialog';

/** Tab with the parameters of the elements' library part. */
export function ParametersTab(props: SettingsTabProps) {
  return (
    <div className="pt-2">
      {props.data.parameters?.map((parameter) => (
        <Parameter key={parameter.name} parameter={parameter} {...props} />
      ))}
    </div>
  );
}

const KINDS: Readonly<Record<string, ShownSetting['kind']>> = {
  Length: 'length',
  Angle: 'number',
  RealNum: 'number',
  RealNumber: 'number',
  Integer: 'number',
  String: 'text',
};

function Parameter({
  parameter,
  changes,
  block,
  stage,
}: SettingsTabProps & { readonly parameter: GdlParameter }) {
  const { name, label, type, isEditable, options } = parameter;
  if (type === 'Title') return <h4 className="px-3 pt-2 pb-0.5 text-(--ac-text-2)">{label}</h4>;
  const key = `gdl.${name}`;
  const staged = changes.get(key);
  const value = staged ? staged.shown : parameter.varies ? null : plain(parameter.value);
  const blocked = isEditable ? block : `${label} can’t be changed`;
  const kind = KINDS[type];
  const isNumber = kind === 'number' || kind === 'length';
  const set = (shown: SettingValue) => {
    const spec = { op: 'ac.gdl', params: [{ name, value: shown }] } as const;
    stage(key, { shown, edit: () => spec });
    return true;
  };

  if (type === 'Boolean') {
    const isOn = value === true || value === 1;
    return (
      <SettingsRow label={label} title={name}>
        <input
          type="checkbox"
          aria-label={label}
          className="size-3.5 accent-(--ac-accent)"
          disabled={blocked !== null}
          checked={isOn}
          ref={(box) => {
            if (box) box.indeterminate = value === null;
          }}
          onChange={(event) => set(event.target.checked)}
        />
      </SettingsRow>
    );
  }
  if (!kind && !options) {
    return (
      <SettingsRow label={label} title={name}>
        <span className="truncate text-(--ac-text-2)">{value === null ? VARIES_TEXT : String(value)}</span>
      </SettingsRow>
    );
  }
  return (
    <SettingLine
      title={name}
      {...(type === 'Angle' && { unit: '°' })}
      {...(options && { width: 200 })}
      setting={{
        key,
        label,
        blocked,
        placeholder: VARIES_TEXT,
        options: options ?? [],
        kind: options ? 'select' : (kind ?? 'text'),
        value: options && value !== null ? String(value) : value,
        commit(next) {
          if (!isNumber) return set(String(next ?? ''));
          return set(type === 'Integer' ? Math.round(Number(next)) : Number(next));
        },
      }}
    />
  );
}

/** Returns a simple value as it is, and any other value as JSON. */
function plain(value: unknown): SettingValue {
  if (typeof value === 'number' || typeof value === 'boolean' || typeof value === 'string') return value;
  return value === null || value === undefined ? null : JSON.stringify(value);
}
