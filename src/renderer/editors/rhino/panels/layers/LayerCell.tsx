import { Check, Lightbulb, LightbulbOff, Lock, LockOpen, SquarePlus } from 'lucide-react';
import type { ReactNode } from 'react';
import type { RhinoLayer } from '../../../../../shared/cad/rhino/document';
import { cn } from '../../../../kit/cn';
import { useRhinoState } from '../../editorContext';
import { RhinoColorSwatch, RhinoSelect } from '../../sidebar/kit/fields';
import { linetypeChange, linetypeChoices, RHINO_PRINT_WIDTHS } from '../../sidebar/kit/values';
import { isRhinoLayerOff } from '../../store/visibility';
import type { LayerColumn } from './columns';
import type { LayersModel } from './useLayers';

const BARE = 'border-transparent bg-transparent px-0 shadow-none';
/** Option value for "no material". */
const DEFAULT = 'default';

export interface LayerCellProps {
  readonly column: LayerColumn['id'];
  readonly layer: RhinoLayer;
  readonly model: LayersModel;
}

export function LayerCell({ column, layer, model }: LayerCellProps) {
  const catalog = useRhinoState((state) => state.catalog);
  const isOff = useRhinoState((state) => isRhinoLayerOff(state, layer.id));
  const toggleLocalLayer = useRhinoState((state) => state.toggleLocalLayer);
  const { isLive, update } = model;
  const { name } = layer;

  switch (column) {
    case 'current':
      return (
        <CellButton
          title="Make current"
          name={`Make ${name} current`}
          disabled={!isLive || layer.current}
          onClick={() => model.updateAlone(layer, 'Current layer', { current: true })}
        >
          {layer.current && <Check aria-hidden="true" />}
        </CellButton>
      );
    case 'on': {
      const title = isOff ? 'Turn on' : 'Turn off';
      return (
        <CellButton
          title={title}
          name={`${title} ${name}`}
          disabled={isLive && layer.current}
          onClick={() =>
            isLive
              ? update(layer, isOff ? 'Layer on' : 'Layer off', { visible: isOff })
              : toggleLocalLayer(layer.id)
          }
        >
          <Bulb isOn={!isOff} />
        </CellButton>
      );
    }
    case 'lock': {
      const title = layer.locked ? 'Unlock' : 'Lock';
      return (
        <CellButton
          title={title}
          name={`${title} ${name}`}
          disabled={!isLive}
          onClick={() => update(layer, `${title} layer`, { locked: !layer.locked })}
        >
          {layer.locked ? (
            <Lock aria-hidden="true" />
          ) : (
            <LockOpen aria-hidden="true" className="opacity-40" />
          )}
        </CellButton>
      );
    }
    case 'color':
      return (
        <RhinoColorSwatch
          title={`${name} colour`}
          color={layer.color}
          disabled={!isLive}
          onChange={(color) => update(layer, 'Layer colour', { color })}
        />
      );
    case 'material':
      return (
        <RhinoSelect
          label={`${name} material`}
          className={BARE}
          value={layer.material_id ?? DEFAULT}
          disabled={!isLive}
          options={[
            { value: DEFAULT, label: 'Default' },
            ...(catalog?.render_materials ?? []).map(({ id, name: label }) => ({ value: id, label })),
          ]}
          onChange={(id) => update(layer, 'Layer material', { render_material: id === DEFAULT ? null : id })}
        />
      );
    case 'linetype':
      return (
        <RhinoSelect
          label={`${name} linetype`}
          className={BARE}
          value={`${layer.linetype ?? -1}`}
          disabled={!isLive}
          options={linetypeChoices(catalog?.linetypes ?? [])}
          onChange={(value) => update(layer, 'Layer linetype', linetypeChange(value))}
        />
      );
    case 'print_color':
      return (
        <RhinoColorSwatch
          title={`${name} print colour`}
          shape="diamond"
          color={layer.plot_color ?? layer.color}
          disabled={!isLive}
          onChange={(color) => update(layer, 'Layer print colour', { plot_color: color })}
        />
      );
    case 'print_width': {
      const width = layer.plot_weight ?? 0;
      return (
        <RhinoSelect
          label={`${name} print width`}
          className={BARE}
          value={`${width}`}
          disabled={!isLive}
          options={Array.from(new Set([0, -1, ...RHINO_PRINT_WIDTHS, width]), (value) => ({
            value: `${value}`,
            label: value === 0 ? 'Default' : value < 0 ? 'No Print' : `${value} mm`,
          }))}
          onChange={(value) => update(layer, 'Layer print width', { plot_weight: Number(value) })}
        />
      );
    }
    case 'section':
      return <span className="truncate">{layer.section || 'None'}</span>;
    case 'new_detail': {
      const isOn = layer.new_detail_visible !== false;
      return (
        <CellButton
          title="On in new details"
          name={`${name} on in new details`}
          isOn={isOn}
          disabled={!isLive}
          onClick={() => update(layer, 'New detail on', { new_detail_visible: !isOn })}
        >
          <SquarePlus aria-hidden="true" className={isOn ? undefined : 'opacity-30'} />
        </CellButton>
      );
    }
    case 'model': {
      const isOn = layer.model_visible !== false;
      return (
        <CellButton
          title="On in model views"
          name={`${name} on in model views`}
          isOn={isOn}
          disabled={!isLive}
          onClick={() => update(layer, 'Model on', { model_visible: !isOn })}
        >
          <Bulb isOn={isOn} />
        </CellButton>
      );
    }
    default:
      return column satisfies never;
  }
}

const Bulb = ({ isOn }: { readonly isOn: boolean }) =>
  isOn ? (
    <Lightbulb aria-hidden="true" className="fill-[#f5c542] text-[#a87800]" />
  ) : (
    <LightbulbOff aria-hidden="true" className="opacity-40" />
  );

interface CellButtonProps {
  readonly title: string;
  /** Accessible name, which includes the name of the layer. */
  readonly name: string;
  readonly isOn?: boolean;
  readonly disabled: boolean;
  readonly children: ReactNode;
  onClick(): void;
}

const CellButton = ({ title, name, isOn, disabled, children, onClick }: CellButtonProps) => (
  <button
    type="button"
    title={title}
    aria-label={name}
    aria-pressed={isOn}
    disabled={disabled}
    className={cn(
      'flex size-5 items-center justify-center rounded-xs enabled:hover:bg-hover [&_svg]:size-3.5',
    )}
    onClick={onClick}
  >
    {children}
  </button>
);
