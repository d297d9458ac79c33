import { markerSummary, useMarkerParameters } from '../../archicadReads';
import {
  AnchorCenterIcon,
  AnchorLeftIcon,
  AnchorRightIcon,
  FlipOpeningIcon,
  MarkerIcon,
  OpeningSizeIcon,
  RevealDepthIcon,
  SillHeightIcon,
} from '../../chrome/icons/infoBox';
import { commandOf, runCommand } from '../../commands/table';
import { useArchicad } from '../../editorContext';
import { noPluginCommandText } from '../../fields/choices';
import { InfoButton, InfoCell, InfoGroup, InfoPictogram, InfoValue, Unit } from './kit';
import { ArchicadOnlyRow, type RowProps, Slot } from './rows';
import type { SelectionSubject } from './settings';

const ANCHORS = [AnchorLeftIcon, AnchorCenterIcon, AnchorRightIcon];

/** Info Box for doors and windows. */
export function OpeningBody({ subject }: RowProps) {
  const selection = subject.kind === 'selection' ? subject : null;
  return (
    <>
      <InfoGroup title="Element">
        <InfoCell row="cells">
          <Slot subject={subject} of="libraryPartName" title="Element" />
        </InfoCell>
      </InfoGroup>
      <ArchicadOnlyRow title="Anchor Point" icons={ANCHORS} />
      <InfoGroup title="Size">
        <InfoPictogram icon={OpeningSizeIcon} row="both" x={6} w={38} />
        {(
          [
            ['upper', 'width'],
            ['lower', 'height'],
          ] as const
        ).map(([row, key]) => (
          <div key={key}>
            <InfoCell row={row} x={48} w={104}>
              <Slot subject={subject} of={key} title="Size" />
            </InfoCell>
            <Unit row={row} x={157} />
          </div>
        ))}
      </InfoGroup>
      <InfoGroup title="Sill or Header Height">
        <InfoPictogram icon={SillHeightIcon} row="both" x={8} w={34} />
        <InfoCell row="upper" x={48} w={104} className="justify-end text-(--ac-text-2)">
          Sill
        </InfoCell>
        <InfoCell row="lower" x={48} w={104}>
          <Slot subject={subject} of="sillHeight" title="Sill or Header Height" />
        </InfoCell>
        <Unit row="lower" x={157} />
      </InfoGroup>
      <RevealRow subject={subject} />
      <FlipRow selection={selection} />
      <InfoGroup title="Marker Type">
        <InfoPictogram icon={MarkerIcon} row="cells" x={12} w={28} />
        <InfoCell row="field" x={48} w={132}>
          {selection ? (
            <Marker selection={selection} />
          ) : (
            <InfoValue title={noPluginCommandText('Marker Type')}>—</InfoValue>
          )}
        </InfoCell>
      </InfoGroup>
    </>
  );
}

function RevealRow({ subject }: RowProps) {
  const reason = noPluginCommandText('Reveal Depth');
  return (
    <InfoGroup title="Reveal Depth">
      <InfoPictogram icon={RevealDepthIcon} row="both" x={8} w={34} />
      {subject.kind === 'selection' ? (
        <>
          <InfoCell row="upper" x={48} w={104}>
            <Slot subject={subject} of="reveal" title="Reveal Depth" />
          </InfoCell>
          <InfoCell row="lower" x={48} w={104}>
            <Slot subject={subject} of="revealDepthOffset" title="Reveal Depth" />
          </InfoCell>
          <Unit row="lower" x={157} />
        </>
      ) : (
        <InfoCell row="field" x={48} w={132}>
          <InfoValue title={reason}>—</InfoValue>
        </InfoCell>
      )}
    </InfoGroup>
  );
}

function FlipRow({ selection }: { readonly selection: SelectionSubject | null }) {
  const editor = useArchicad();
  return (
    <InfoGroup title="Flip">
      <InfoCell row="cells" x={70} w={44}>
        <InfoButton
          icon={FlipOpeningIcon}
          label="Flip"
          disabled={selection ? selection.writeBlock : 'Flip: choose the side with the second click'}
          onClick={() => runCommand(editor, commandOf('edit.opening.flip'))}
        />
      </InfoCell>
    </InfoGroup>
  );
}

function Marker({ selection: { elements, revision } }: { readonly selection: SelectionSubject }) {
  const { src } = useArchicad();
  const ids = elements.map(({ guid }) => guid);
  const markers = useMarkerParameters(src, ids, revision);
  return <InfoValue title={noPluginCommandText('Marker Type')}>{markerSummary(markers, ids)}</InfoValue>;
}
