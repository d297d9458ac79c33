import type { EditSpec } from '../editorTypes';
import { VARIES_TEXT } from '../fields/fields';
import { commonSettings } from '../palettes/infoBox/elementSettings';
import type { SettingValue, ShownSetting } from '../palettes/infoBox/settings';
import { SettingLine } from './layout';
import type { SettingsTabProps } from './SelectionSettingsDialog';
import { STORY_KEY } from './stagedChanges';

const KEYS: Readonly<Record<string, string>> = { layerIndex: 'layer', floorIndex: STORY_KEY };

export function GeneralTab(props: SettingsTabProps & { readonly isWorksheet: boolean }) {
  const { data, context, changes, block, stage, isWorksheet } = props;
  const renovation = data.categories.find(({ type }) => type === 'RenovationStatus');
  const stages = (key: string, shown: SettingValue, spec: EditSpec) => {
    stage(key, { shown, edit: () => spec });
    return true;
  };
  const header = commonSettings({ ...context, isWorksheet }, block, async () => true);
  return (
    <div className="flex flex-col gap-1 pt-3">
      {header.map((setting) => {
        const key = KEYS[setting.key] ?? setting.key;
        const staged = changes.get(key);
        return (
          <SettingLine
            key={key}
            setting={{
              ...setting,
              ...(staged && { value: staged.shown }),
              commit: (value) =>
                stages(key, value, {
                  op: 'ac.header',
                  set: { [setting.key]: setting.key === 'id' ? String(value ?? '') : Number(value) },
                }),
            }}
          />
        );
      })}
      {renovation && <SettingLine setting={categorySetting(renovation, props)} />}
    </div>
  );
}

/** Returns the setting for a category of an element, such as its renovation status. */
export function categorySetting(
  { type, name, options, value }: SettingsTabProps['data']['categories'][number],
  { changes, block, stage }: SettingsTabProps,
): ShownSetting {
  const key = `cat.${type}`;
  return {
    key,
    label: name,
    kind: 'select',
    options,
    blocked: block,
    placeholder: VARIES_TEXT,
    value: changes.get(key)?.shown ?? value,
    commit(shown) {
      const chosen = options.find((option) => option.value === shown);
      if (!chosen) return false;
      const spec = { op: 'ac.category', type, valueId: chosen.value, named: chosen.label } as const;
      stage(key, { shown, edit: () => spec });
      return true;
    },
  };
}
