import type { RhinoSnapKind } from '../../../../shared/cad/rhino/document';
import { useRhinoState } from '../editorContext';
import { RhinoTriCheckbox } from '../sidebar/kit/fields';
import { RhinoPanelBody, RhinoPanelTitle } from '../sidebar/kit/frame';
import { rhinoOsnapKinds } from '../snaps/osnapKinds';

/** The order in Rhino's own panel, which differs from its status bar. */
const ORDER: readonly RhinoSnapKind[] = [
  'end',
  'near',
  'point',
  'mid',
  'center',
  'perp',
  'quad',
  'knot',
  'vertex',
];

export function RhinoOsnapPanel() {
  const osnaps = useRhinoState((state) => state.osnaps);
  const toggle = useRhinoState(({ toggleOsnap }) => toggleOsnap);
  return (
    <>
      <RhinoPanelTitle>Osnap</RhinoPanelTitle>
      <RhinoPanelBody>
        <div className="px-2">
          {ORDER.map((kind) => (
            <RhinoTriCheckbox
              key={kind}
              label={rhinoOsnapKinds.find((one) => one.kind === kind)?.label ?? kind}
              checked={osnaps.has(kind)}
              onChange={() => toggle(kind)}
            />
          ))}
        </div>
      </RhinoPanelBody>
    </>
  );
}
