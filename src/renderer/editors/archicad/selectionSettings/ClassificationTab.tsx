import { toast } from 'sonner';
import { narrowText } from '../../../kit/text/text';
import { VARIES_TEXT } from '../fields/fields';
import type { ShownSetting } from '../palettes/infoBox/settings';
import { categorySetting } from './GeneralTab';
import { Note, SettingLine, SettingsGroup } from './layout';
import { refusalOfProperty } from './refusalOfProperty';
import type { SettingsTabProps } from './SelectionSettingsDialog';

const FIELD_W = 300;

export function ClassificationTab(props: SettingsTabProps) {
  const { systems, categories, properties, isUnread } = props.data;
  const others = categories.filter(({ type }) => type !== 'RenovationStatus');
  const groups = [...new Set(properties.map(({ group }) => group))];
  return (
    <>
      <SettingsGroup title="Classifications">
        {systems.length === 0 && !isUnread && <Note>No classification systems in this project.</Note>}
        {systems.map((system) => (
          <SettingLine key={system.guid} setting={classSetting(system, props)} width={FIELD_W} />
        ))}
      </SettingsGroup>
      {others.length > 0 && (
        <SettingsGroup title="Categories">
          {others.map((category) => (
            <SettingLine key={category.type} setting={categorySetting(category, props)} width={FIELD_W} />
          ))}
        </SettingsGroup>
      )}
      {groups.map((group) => (
        <SettingsGroup key={group} title={group || 'Properties'}>
          {properties
            .filter((property) => property.group === group)
            .map((property) => (
              <SettingLine key={property.guid} setting={propertySetting(property, props)} width={FIELD_W} />
            ))}
        </SettingsGroup>
      ))}
      {groups.length === 0 && !isUnread && (
        <SettingsGroup title="Properties">
          <Note>No custom properties apply to the whole selection.</Note>
        </SettingsGroup>
      )}
    </>
  );
}

type Data = SettingsTabProps['data'];

function classSetting(
  { guid, title, options, value }: Data['systems'][number],
  { changes, block, stage }: SettingsTabProps,
): ShownSetting {
  const key = `cls.${guid}`;
  return {
    key,
    label: title,
    kind: 'select',
    options,
    blocked: block,
    placeholder: VARIES_TEXT,
    value: changes.get(key)?.shown ?? value,
    commit(shown) {
      const itemId = String(shown ?? '') || null;
      const chosen = options.find((option) => option.value === shown);
      const spec = {
        op: 'ac.classification' as const,
        systemId: guid,
        itemId,
        ...(chosen && { named: chosen.label.trim() }),
      };
      stage(key, { shown, edit: () => spec });
      return true;
    },
  };
}

function propertySetting(
  property: Data['properties'][number],
  { changes, block, stage }: SettingsTabProps,
): ShownSetting {
  const { guid, name, type, isEditable, choices, value } = property;
  const key = `prop.${guid}`;
  return {
    key,
    label: name,
    kind: choices ? 'select' : 'text',
    placeholder: VARIES_TEXT,
    options: [...(choices?.values() ?? [])].map((choice) => ({ value: choice, label: choice })),
    value: changes.get(key)?.shown ?? value,
    blocked: isEditable ? block : 'Read only (an expression or a locked property)',
    commit(shown) {
      const text = String(shown ?? '');
      const typed = type === 'Real' || type === 'Integer' ? narrowText(text) : text;
      const refusal = choices ? null : refusalOfProperty(property, typed);
      if (refusal !== null) {
        toast.message(refusal, { id: 'typed' });
        return false;
      }
      const spec = {
        op: 'ac.property',
        propertyId: guid,
        value: typed,
        named: name,
      } as const;
      stage(key, { shown: spec.value, edit: () => spec });
      return true;
    },
  };
}
