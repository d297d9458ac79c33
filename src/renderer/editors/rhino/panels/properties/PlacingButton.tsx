import { useEffect } from 'react';
import { useRhinoState, useRhinoStore } from '../../editorContext';
import type { RhinoPlacing } from '../../editorTypes';
import { RhinoButton } from '../../sidebar/kit/frame';

export interface PlacingButtonProps {
  readonly placing: RhinoPlacing;
  readonly label: string;
  /** Label of the button while it waits for a click in a view. */
  readonly waiting: string;
  readonly title?: string;
  readonly disabled?: boolean;
}

/** A button that assigns a purpose to the next click in a view. A second press cancels this. */
export function PlacingButton({ placing, label, waiting, title, disabled }: PlacingButtonProps) {
  const isWaiting = useRhinoState((state) => state.placing === placing);
  const setPlacing = useRhinoState((state) => state.setPlacing);
  const store = useRhinoStore();
  // Cancelled when the panel closes, because the user would not expect the next click to have an effect.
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
