import { useRhinoState } from '../../editorContext';
import { RhinoColorSwatch, RhinoSelect } from '../../sidebar/kit/fields';
import { RhinoButton, RhinoPanelRow, RhinoPanelSection } from '../../sidebar/kit/frame';
import { commonValue } from '../../sidebar/kit/values';
import { useSidebar } from '../../sidebar/sidebarContext';
import { AttributesLimit } from './AttributesLimit';
import { MatchButton } from './PlacingButton';
import { useRhinoSelectionAttributes } from './useRhinoSelection';

export function RhinoMaterialPage() {
  const { attributes, ready, isTooLarge, set } = useRhinoSelectionAttributes();
  const { openPanel } = useSidebar();
  const materials = useRhinoState(({ catalog }) => catalog?.render_materials) ?? [];
  const source = commonValue(attributes, (one) => one.material_source);
  const material = source === 'object' ? commonValue(attributes, (one) => one.render_material) : source;
  const layerMaterial = commonValue(attributes, (one) => one.layer_material_name ?? 'Default Material');
  if (isTooLarge) return <AttributesLimit />;
  return (
    <RhinoPanelSection>
      <RhinoPanelRow label="Material">
        {source === 'object' && (
          <RhinoColorSwatch
            title="Material colour"
            color={materials.find(({ id }) => id === material)?.color ?? null}
          />
        )}
        <RhinoSelect
          label="Material"
          value={material}
          options={[
            { value: 'layer', label: 'Use Layer Material' },
            { value: 'parent', label: 'Use Object Parent' },
            ...materials.map(({ id, name }) => ({ value: id, label: name })),
          ]}
          disabled={!ready}
          onChange={(value) =>
            set(
              'Material',
              value === 'layer' || value === 'parent'
                ? { material_source: value }
                : { render_material: value },
            )
          }
        />
      </RhinoPanelRow>
      {source === 'layer' && (
        <RhinoPanelRow label="Layer material">
          <span className="truncate">{layerMaterial ?? 'Varies'}</span>
        </RhinoPanelRow>
      )}
      <div className="flex justify-end pt-1">
        <RhinoButton onClick={() => openPanel('materials')}>Materials…</RhinoButton>
      </div>
      <div className="pt-1">
        <MatchButton placing="match-material" disabled={!ready} />
      </div>
    </RhinoPanelSection>
  );
}
