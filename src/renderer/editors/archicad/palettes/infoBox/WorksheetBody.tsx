import { archicadPluginSupports, worksheetRenameMessage } from '../../../../../shared/cad/archicad/plugin';
import type { PlanElement } from '../../../../../shared/cad/plan';
import { filledText } from '../../../../../shared/read';
import { useArchicadSelector } from '../../editorContext';
import type { NavigatorItem } from '../../editorTypes';
import { VARIES_TEXT } from '../../fields/fields';
import { findFirstNode } from '../navigator/navigatorItems';
import { GeometryMethodRow } from './GeometryMethodRow';
import { InfoCell, InfoGroup, InfoValue } from './kit';
import { ArchicadOnlyRow, ChoiceRow, LayerRow, type RowProps, Slot } from './rows';
import type { SelectionSubject } from './settings';

/** Info Box for the marker of a worksheet on a floor plan. */
export function WorksheetBody({ subject }: RowProps) {
  return (
    <>
      <LayerRow subject={subject} />
      <GeometryMethodRow tool="worksheet" />
      <InfoGroup title="Worksheet Name and ID">
        {subject.kind === 'selection' ? (
          <Names selection={subject} />
        ) : (
          <>
            <Line row="upper" label="ID:">
              <Slot subject={subject} of="referenceId" title="ID" />
            </Line>
            <Line row="lower" label="Name:">
              <Slot subject={subject} of="worksheetName" title="Name" />
            </Line>
          </>
        )}
      </InfoGroup>
      {subject.kind === 'selection' ? (
        <ArchicadOnlyRow title="Marker Type" />
      ) : (
        <ChoiceRow subject={subject} title="Marker Type" of="markerType" />
      )}
      <ArchicadOnlyRow title="With Marker reference to" />
      <ArchicadOnlyRow title="Path" />
      <ArchicadOnlyRow title="Copy Construction Elements" />
    </>
  );
}

interface LineProps {
  readonly row: 'upper' | 'lower';
  readonly label: string;
  readonly children: React.ReactNode;
}

function Line({ row, label, children }: LineProps) {
  return (
    <>
      <InfoCell row={row} w={42}>
        {label}
      </InfoCell>
      <InfoCell row={row} x={48} w={132}>
        {children}
      </InfoCell>
    </>
  );
}

/** Name and ID are read-only here, because they belong to the worksheet and not to its marker. */
function Names({ selection: { elements, context } }: { readonly selection: SelectionSubject }) {
  const root = useArchicadSelector(({ navTrees }) => navTrees.get('ProjectMap')?.root ?? null);
  const canRename = useArchicadSelector(({ live }) =>
    archicadPluginSupports(live?.addon?.version, 'worksheetRename'),
  );
  const title = canRename ? 'Rename the worksheet in the Navigator' : worksheetRenameMessage(true);
  const common = (read: (element: PlanElement) => string | undefined) => {
    const [value, ...others] = new Set(elements.map(read));
    return others.length > 0 ? VARIES_TEXT : (value ?? '—');
  };
  const detailsOf = ({ guid }: PlanElement) => context.details.get(guid);
  return (
    <>
      <Line row="upper" label="ID:">
        <InfoValue title={title}>
          {common((element) => filledText(detailsOf(element)?.detailIdStr) ?? plannedId(element, root))}
        </InfoValue>
      </Line>
      <Line row="lower" label="Name:">
        <InfoValue title={title}>
          {common((element) => filledText(detailsOf(element)?.detailName) ?? element.worksheetMarker?.name)}
        </InfoValue>
      </Line>
    </>
  );
}

function plannedId({ worksheetMarker }: PlanElement, root: NavigatorItem | null): string | undefined {
  const view = worksheetMarker?.viewItem;
  return findFirstNode(root, ({ id }) => id === view)?.uiId ?? worksheetMarker?.referenceId;
}
