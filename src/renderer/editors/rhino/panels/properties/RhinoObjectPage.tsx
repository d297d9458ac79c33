import { useState } from 'react';
import { useRhino, useRhinoState } from '../../editorContext';
import {
  RhinoCheckRow,
  RhinoColorSwatch,
  RhinoNumberInput,
  RhinoSelect,
  RhinoTextInput,
} from '../../sidebar/kit/fields';
import { RhinoButton, RhinoPanelRow, RhinoPanelSection } from '../../sidebar/kit/frame';
import { commonValue } from '../../sidebar/kit/values';
import { AttributesLimit } from './AttributesLimit';
import {
  COLOR_SOURCES,
  displayModeChoices,
  isSurfaceLike,
  linetypeChanges,
  linetypeOf,
  linetypeOptions,
  PLOT_COLOR_SOURCES,
  printWidthChanges,
  printWidthOf,
  printWidthOptions,
  SECTION_SOURCES,
} from './objectChoices';
import { MatchButton } from './PlacingButton';
import { RhinoObjectDescriptionDialog } from './RhinoObjectDescriptionDialog';
import { type SelectionAttributes, useRhinoSelectionAttributes } from './useRhinoSelection';

export function RhinoObjectPage() {
  const selection = useRhinoSelectionAttributes();
  const { loaded, ready, isTooLarge } = selection;
  const [isDescribing, setDescribing] = useState(false);
  return (
    <>
      <RhinoPanelSection title="Object">
        <NameAndLayer {...selection} />
        {isTooLarge ? <AttributesLimit /> : <Looks {...selection} />}
      </RhinoPanelSection>
      {!isTooLarge && <Rendering {...selection} />}
      {!isTooLarge && <IsocurveDensity {...selection} />}
      <div className="flex flex-wrap gap-1.5 p-2">
        <MatchButton placing="match" disabled={!ready} />
        <RhinoButton disabled={loaded.length === 0} onClick={() => setDescribing(true)}>
          Details
        </RhinoButton>
      </div>
      {isDescribing && (
        <RhinoObjectDescriptionDialog
          text={loaded.map(({ report }) => report ?? '').join('\n\n')}
          onClose={() => setDescribing(false)}
        />
      )}
    </>
  );
}

function NameAndLayer({ records, live, set }: SelectionAttributes) {
  const layers = useRhinoState(({ catalog }) => catalog?.layers) ?? [];
  const [first] = records;
  const type = records.length === 1 ? first?.description || first?.type : `${records.length} objects`;
  const name = commonValue(records, (record) => record.name);
  const layer = commonValue(records, (record) => record.layer);
  return (
    <>
      <RhinoPanelRow label="Type">
        <span className="truncate" title={type}>
          {type}
        </span>
      </RhinoPanelRow>
      <RhinoPanelRow label="Name">
        <RhinoTextInput
          label="Name"
          value={name}
          disabled={!live}
          onCommit={(text, since) => set('Rename', { name: text }, since)}
        />
      </RhinoPanelRow>
      <RhinoPanelRow label="Layer">
        <RhinoColorSwatch color={layers.find(({ id }) => id === layer)?.color ?? null} title="Layer colour" />
        <RhinoSelect
          label="Layer"
          value={layer}
          options={layers.map(({ id, path }) => ({ value: id, label: path }))}
          disabled={!live}
          onChange={(id) => set('Change layer', { layer: id })}
        />
      </RhinoPanelRow>
    </>
  );
}

function Looks({ records, attributes, ready, set }: SelectionAttributes) {
  const catalog = useRhinoState((state) => state.catalog);
  const source = commonValue(attributes, (one) => one.color_source);
  const ownColor = commonValue(attributes, (one) => one.object_color);
  const plotSource = commonValue(attributes, (one) => one.plot_color_source);
  const ownPlotColor = commonValue(attributes, (one) => one.plot_color);
  const layer = commonValue(records, (record) => record.layer);
  const layerPlotColor = catalog?.layers.find(({ id }) => id === layer)?.plot_color ?? null;
  const printWidth = printWidthOf(attributes);
  const disabled = !ready;
  return (
    <>
      <RhinoPanelRow label="Display Color">
        <RhinoColorSwatch
          title="Custom colour"
          color={source === 'object' ? ownColor : commonValue(records, (record) => record.color)}
          disabled={disabled}
          onChange={(color) => set('Display colour', { color })}
        />
        <RhinoSelect
          label="Display Color"
          value={source}
          options={COLOR_SOURCES}
          disabled={disabled}
          // If the colours differ, each object shows its own.
          onChange={(value) =>
            set(
              'Display colour',
              value === 'object' && ownColor ? { color: ownColor } : { color_source: value },
            )
          }
        />
      </RhinoPanelRow>
      <RhinoPanelRow label="Display Mode">
        <RhinoSelect
          label="Display Mode"
          value={commonValue(attributes, (one) => one.display_mode ?? 'view')}
          options={displayModeChoices(catalog)}
          disabled={disabled}
          onChange={(value) => set('Display mode', { display_mode: value === 'view' ? null : value })}
        />
      </RhinoPanelRow>
      <RhinoPanelRow label="Linetype">
        <RhinoSelect
          label="Linetype"
          value={linetypeOf(attributes)}
          options={linetypeOptions(catalog)}
          disabled={disabled}
          onChange={(value) => set('Linetype', linetypeChanges(value))}
        />
      </RhinoPanelRow>
      <RhinoPanelRow label="Linetype Scale">
        <RhinoNumberInput
          label="Linetype Scale"
          step={0.1}
          value={commonValue(attributes, (one) => one.linetype_scale)}
          disabled={disabled}
          onCommit={(value, since) => set('Linetype scale', { linetype_scale: value }, since)}
        />
      </RhinoPanelRow>
      <RhinoPanelRow label="Print Color">
        <RhinoColorSwatch
          title="Custom print colour"
          color={plotSource === 'object' ? ownPlotColor : layerPlotColor}
          disabled={disabled}
          onChange={(color) => set('Print colour', { plot_color: color })}
        />
        <RhinoSelect
          label="Print Color"
          value={plotSource}
          options={PLOT_COLOR_SOURCES}
          disabled={disabled}
          onChange={(value) =>
            set(
              'Print colour',
              value === 'object' && ownPlotColor
                ? { plot_color: ownPlotColor }
                : { plot_color_source: value },
            )
          }
        />
      </RhinoPanelRow>
      <RhinoPanelRow label="Print Width">
        <RhinoSelect
          label="Print Width"
          value={printWidth}
          options={printWidthOptions(printWidth)}
          disabled={disabled}
          onChange={(value) => set('Print width', printWidthChanges(value))}
        />
      </RhinoPanelRow>
      <RhinoPanelRow label="Section Style">
        <RhinoSelect
          label="Section Style"
          value={commonValue(attributes, (one) => one.section_source)}
          options={SECTION_SOURCES}
          disabled={disabled}
          onChange={(value) => set('Section style', { section_source: value })}
        />
      </RhinoPanelRow>
      <RhinoPanelRow label="Hyperlink">
        <RhinoTextInput
          label="Hyperlink"
          value={attributes.length === 0 ? '' : commonValue(attributes, (one) => one.url)}
          disabled={disabled}
          onCommit={(url, since) => set('Hyperlink', { url }, since)}
        />
      </RhinoPanelRow>
    </>
  );
}

function Rendering({ ids, attributes, ready, set }: SelectionAttributes) {
  const { src, edits } = useRhino();
  const custom = commonValue(attributes, (one) => one.custom_mesh);
  return (
    <>
      <RhinoPanelSection title="Render Mesh Settings">
        <RhinoCheckRow
          label="Custom Mesh"
          checked={custom}
          disabled={!ready}
          onChange={(isCustom) =>
            void edits.run('Custom render mesh', [{ op: 'rh.render_mesh', ids, custom: isCustom }])
          }
        />
        <RhinoPanelRow label="Settings">
          <RhinoButton
            title="Opens in Rhino"
            disabled={!ready || custom !== true}
            onClick={() => void dolva.rhino.show(src, { panel: 'properties' }).catch(() => {})}
          >
            Adjust
          </RhinoButton>
        </RhinoPanelRow>
      </RhinoPanelSection>
      <RhinoPanelSection title="Rendering">
        <RhinoCheckRow
          label="Casts shadows"
          checked={commonValue(attributes, (one) => one.casts_shadows)}
          disabled={!ready}
          onChange={(isOn) => set('Casts shadows', { casts_shadows: isOn })}
        />
        <RhinoCheckRow
          label="Receives shadows"
          checked={commonValue(attributes, (one) => one.receives_shadows)}
          disabled={!ready}
          onChange={(isOn) => set('Receives shadows', { receives_shadows: isOn })}
        />
      </RhinoPanelSection>
    </>
  );
}

function IsocurveDensity({ records, attributes, ready, set }: SelectionAttributes) {
  const density = commonValue(attributes, (one) => one.wire_density);
  const canChange = ready && records.every(isSurfaceLike);
  return (
    <RhinoPanelSection title="Isocurve Density">
      <RhinoPanelRow label="Density">
        <RhinoNumberInput
          label="Density"
          digits={0}
          value={density}
          disabled={!canChange || density === -1}
          onCommit={(value, since) =>
            set('Isocurve density', { wire_density: Math.max(0, Math.round(value)) }, since)
          }
        />
      </RhinoPanelRow>
      <RhinoCheckRow
        label="Show surface isocurves"
        checked={density === null ? null : density >= 0}
        disabled={!canChange}
        onChange={(isShown) => set('Isocurve density', { wire_density: isShown ? 1 : -1 })}
      />
    </RhinoPanelSection>
  );
}
