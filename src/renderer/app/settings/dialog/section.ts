import type { ComponentType } from 'react';

export interface SettingsSectionProps {
  /** Whether the dialog is open. False while it closes. Sections load their data again each time it opens. */
  readonly open: boolean;
}

/** Section of the settings dialog: its entry in the list, and its content. */
export interface SettingsSection {
  readonly id: string;
  readonly label: string;
  /** Sections of different groups are separated by a line. */
  readonly group: number;
  /** Additional search terms besides the label. */
  readonly keywords: string;
  readonly icon: ComponentType<{ className?: string }>;
  readonly Content: ComponentType<SettingsSectionProps>;
}

/** Returns the sections that match a search, grouped by `group`. */
export function findSections(
  sections: readonly SettingsSection[],
  search: string,
): readonly (readonly SettingsSection[])[] {
  const wanted = search.trim().toLowerCase();
  const groups = new Map<number, SettingsSection[]>();
  for (const section of sections) {
    if (!`${section.label} ${section.keywords}`.toLowerCase().includes(wanted)) continue;
    const group = groups.get(section.group);
    if (group) group.push(section);
    else groups.set(section.group, [section]);
  }
  return [...groups.values()];
}
