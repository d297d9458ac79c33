import { type ReactNode, useEffect, useRef } from 'react';
import { useStore } from 'zustand';
import type { FieldToPick } from '../../../../shared/guestWire';
import type { ViewPartProps } from './viewPart';

const CHECK_INTERVAL_MS = 100;

/**
 * Opens the browser's list, calendar or colour picker for a field of the web page. It does so with an
 * invisible field of this page in the same position.
 */
export function PickedField({ client, onClose }: ViewPartProps) {
  const field = useStore(client.state, (state) => state.field);
  const element = useRef<HTMLSelectElement & HTMLInputElement>(null);

  useEffect(() => {
    const { current } = element;
    if (!current || !field) return;
    current.focus();
    try {
      current.showPicker();
    } catch {
      // The click was too long ago for the browser to open the picker. The user can click again.
    }
    // No event reports that the picker was closed without a choice.
    const timer = setInterval(() => {
      if (!current.matches(':open')) client.state.setState({ field: null });
    }, CHECK_INTERVAL_MS);
    return () => {
      clearInterval(timer);
      onClose();
    };
  }, [client, field, onClose]);

  if (!field) return null;
  const { around, type, value, choices, limits } = field;
  const { x, y } = client.pressedAt;
  const { width, height } = around;
  const common = {
    ref: element,
    defaultValue: value,
    'aria-label': 'Value',
    className: 'pointer-events-none fixed opacity-0',
    style: { left: x + around.x, top: y + around.y, width, height },
  };
  const pick = (picked: string) => client.post('picked', picked);
  return type === 'select' ? (
    <select {...common} onChange={(event) => pick(event.target.value)}>
      <Choices choices={choices} />
    </select>
  ) : (
    <input {...common} {...limits} type={type} onInput={(event) => pick(event.currentTarget.value)} />
  );
}

function Choices({ choices }: Pick<FieldToPick, 'choices'>) {
  const groups: { readonly name: string; readonly options: ReactNode[] }[] = [];
  for (const [index, { label, group, disabled }] of choices.entries()) {
    if (groups.at(-1)?.name !== group) groups.push({ name: group, options: [] });
    groups.at(-1)?.options.push(
      <option key={index} value={index} disabled={disabled}>
        {label}
      </option>,
    );
  }
  return groups.map(({ name, options }) =>
    name === '' ? (
      options
    ) : (
      <optgroup key={name} label={name}>
        {options}
      </optgroup>
    ),
  );
}
