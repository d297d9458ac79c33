import { useRef } from 'react';
import { useArchicadSelector } from '../editorContext';
import type { InfoField } from '../editorTypes';
import { placedDimensionText } from '../fields/annotations';
import { commonEditType, fieldEditSpec, selectionFields } from '../fields/selectionFields';
import { typeTitle } from '../fields/typeTitle';
import { fieldSetting } from '../palettes/infoBox/fieldSetting';
import type { ShownSetting } from '../palettes/infoBox/settings';
import { Note, SettingLine, SettingsGroup } from './layout';
import type { SettingsTabProps } from './SelectionSettingsDialog';
import { fieldKey } from './stagedChanges';

const SECTIONS = {
  geometry: 'Geometry',
  floorPlan: 'Floor Plan and Section',
  model: 'Model',
} as const;

/** Tab with the fields of the elements' type. */
export function GeometryTab(props: SettingsTabProps & { readonly focus: string | null }) {
  const { context, focus } = props;
  const addonVersion = useArchicadSelector(({ live }) => live?.addon?.version);
  const isFocused = useRef(false);
  const types = [...new Set(context.elements.map((element) => element.type))];
  // Doors and windows share their fields, but this dialog shows the settings of one type only.
  const type = types.length > 1 && types.includes('Door') ? null : commonEditType(types);
  if (type === null) return <Note>Select elements of one type to change their geometry.</Note>;
  const fields = selectionFields(type, addonVersion, context);
  if (fields.length === 0) {
    const reason = `Dolva cannot change the geometry of a ${typeTitle(type)} yet; use Archicad's own settings.`;
    return <Note>{placedDimensionText(type) ?? reason}</Note>;
  }
  return Object.entries(SECTIONS).map(([section, title]) => {
    const own = fields.filter((field) => (field.section ?? 'geometry') === section);
    const showsFirst = (element: HTMLElement | null) => {
      if (!element || section !== focus || isFocused.current) return;
      isFocused.current = true;
      element.scrollIntoView();
    };
    return (
      own.length > 0 && (
        <SettingsGroup key={section} title={title} ref={showsFirst}>
          {[...new Set(own.map(({ group }) => group))].map((group) => (
            <div key={group}>
              {group && <h4 className="px-3 pt-1.5 pb-0.5 text-(--ac-text-3) text-xs">{group}</h4>}
              {own
                .filter((field) => field.group === group)
                .map((field) => (
                  <SettingLine key={field.key} setting={stagedField(field, types, props)} />
                ))}
            </div>
          ))}
        </SettingsGroup>
      )
    );
  });
}

function stagedField(
  field: InfoField,
  types: readonly string[],
  { context, changes, block, stage }: SettingsTabProps,
): ShownSetting {
  const key = fieldKey(field.key);
  const staged = changes.get(key);
  const setting = fieldSetting(field, context, block, (value) => {
    stage(key, {
      shown: value,
      edit: (final) => fieldEditSpec(field, types, value, final),
      after: () => field.after?.(value, context) ?? null,
    });
    return true;
  });
  if (!staged) return setting;
  const isOff = field.clearable === true && staged.shown === '';
  return { ...setting, value: isOff ? null : staged.shown, ...(isOff && { placeholder: 'Off' }) };
}
