import { useArchicad, useArchicadSelector } from '../../editorContext';
import type { ArchicadToolSpec, DrawSettings } from '../../editorTypes';
import { initialDrawSettings } from './toolSettings';

interface UsedDrawSettings {
  readonly settings: DrawSettings;
  change(settings: DrawSettings): void;
}

export function useDrawSettings(tool: ArchicadToolSpec): UsedDrawSettings {
  const { store } = useArchicad();
  const kept = useArchicadSelector(({ drawSettings }) => drawSettings[tool.tool]);
  return {
    settings: kept ?? initialDrawSettings(tool),
    change: (settings) => store.getState().setDrawSettings(tool.tool, settings),
  };
}
