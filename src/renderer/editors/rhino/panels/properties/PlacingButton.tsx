import { useEffect } from 'react';
import { useRhinoState, useRhinoStore } from '../../editorContext';
import type { RhinoPlacing } from '../../editorTypes';
import { RhinoButton } from '../../sidebar/kit/frame';

export interface PlacingButtonProps {
  readonly placing: RhinoPlacing;
  readonly label: string;
  /** In place of the label while a click in a view is awaited. */
  readonly waiting: string;
  readonly title?: string;
  readonly disabled?: boolean;
}

/** Has the next click in a view pick something; a second press takes that back. */
export function PlacingButton({ placing, label, waiting, title, disabled }: PlacingButtonProps) {
  const isWaiting = useRhinoState((state) => state.placing === placing);
  const setPlacing = useRhinoState((state) => state.setPlacing);
  const store = useRhinoStore();
  // Who has left the panel would not know what the next click does.
  useEffect(
    () => () => {
      if (store.getState().placing === placing) store.getState().setPlacing(null);
    },
    [store, placing],
  );
  return (
    <RhinoButton
      title={title}
      active={isWaiting}
      disabled={disabled}
      onClick={() => setPlacing(isWaiting ? null : placing)}
    >
      {isWaiting ? waiting : label}
    </RhinoButton>
  );
}

export const MatchButton = ({ placing, disabled }: Pick<PlacingButtonProps, 'placing' | 'disabled'>) => (
  <PlacingButton
    label="Match"
    waiting="Pick an object to match…"
    title="Pick the object to match in a viewport"
    {...{ placing, disabled }}
  />
);
