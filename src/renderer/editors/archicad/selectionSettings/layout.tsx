import type { ReactNode } from 'react';
import { SettingControl } from '../palettes/infoBox/SettingControl';
import type { ShownSetting } from '../palettes/infoBox/settings';

/** Short text in a tab, such as a hint. */
export const Note = ({ children }: { readonly children: ReactNode }) => (
  <p className="px-3 pt-3 text-(--ac-text-2)">{children}</p>
);

export interface SettingsGroupProps {
  readonly title: string;
  readonly ref?: (element: HTMLElement | null) => void;
  readonly children: ReactNode;
}

export function SettingsGroup({ title, ref, children }: SettingsGroupProps) {
  return (
    <section ref={ref} aria-label={title} className="first:[&>h3]:border-t-0">
      <h3 className="mt-2 mb-1.5 flex h-[21px] items-center border-(--ac-separator) border-y bg-(--ac-band) px-3 text-(--ac-text-2) text-xs uppercase">
        {title}
      </h3>
      {children}
    </section>
  );
}

export interface SettingsRowProps {
  readonly label: string;
  readonly unit?: string;
  readonly title?: string;
  readonly children: ReactNode;
}

export function SettingsRow({ label, unit, title, children }: SettingsRowProps) {
  return (
    <div title={title} className="flex min-h-[26px] items-center gap-2 px-3">
      <span className="w-[180px] shrink-0 truncate">{label}</span>
      {children}
      <span className="text-(--ac-text-3)">{unit}</span>
    </div>
  );
}

const UNITS: Partial<Record<ShownSetting['kind'], string>> = { length: 'mm', angle: '°' };

export interface SettingLineProps {
  readonly setting: ShownSetting;
  readonly width?: number;
  readonly title?: string;
  readonly unit?: string;
}

export function SettingLine({ setting, width, title, unit = UNITS[setting.kind] }: SettingLineProps) {
  const isNumber = ['length', 'angle', 'number', 'pen'].includes(setting.kind);
  return (
    <SettingsRow label={setting.label} {...{ title: title ?? setting.blocked ?? undefined, unit }}>
      <SettingControl setting={setting} variant="dialog" width={isNumber ? 110 : (width ?? 240)} />
    </SettingsRow>
  );
}
