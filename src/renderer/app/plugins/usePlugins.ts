import { useEffect, useState } from 'react';
import { toast } from 'sonner';
import type { PluginStatuses } from '../../../shared/records/cad';
import {
  defaultArchicadPluginStatus,
  defaultRevitPluginStatus,
  defaultRhinoPluginStatus,
} from './defaultStatuses';
import { notifyArchicadPlugin, notifyRevitPlugin, notifyRhinoPlugin } from './outcomes';

export type PluginKind = keyof PluginStatuses;

const NAMES: Readonly<Record<PluginKind, string>> = { archicad: 'Archicad', revit: 'Revit', rhino: 'Rhino' };

export interface Plugins {
  readonly statuses: PluginStatuses;
  /** Whether the core has returned the statuses or failed to do so. */
  readonly loaded: boolean;
  /** Plugins that are currently being installed or removed. */
  readonly busy: ReadonlySet<PluginKind>;
  /** Turns the plugin on or off. With `putOthersAside`, always turns it on. */
  switchArchicad(putOthersAside?: boolean): Promise<void>;
  switchRevit(): Promise<void>;
  switchRhino(): Promise<void>;
}

/** Manages the plugins for CAD programs. Reads their status each time the settings open. */
export function usePlugins(open: boolean): Plugins {
  const [statuses, setStatuses] = useState<PluginStatuses>({
    archicad: defaultArchicadPluginStatus,
    revit: defaultRevitPluginStatus,
    rhino: defaultRhinoPluginStatus,
  });
  const [loaded, setLoaded] = useState(false);
  const [busy, setBusy] = useState<ReadonlySet<PluginKind>>(new Set());
  const take = (answer: Partial<PluginStatuses>) => setStatuses((before) => ({ ...before, ...answer }));

  useEffect(() => {
    if (!open) return;
    let current = true;
    setLoaded(false);
    dolva.plugins
      .status()
      .then(
        (answer) => current && setStatuses(answer),
        () => current && toast.error('Could not read plugins on this computer.'),
      )
      .finally(() => current && setLoaded(true));
    return () => {
      current = false;
    };
  }, [open]);

  async function change<Kind extends PluginKind>(
    kind: Kind,
    request: Promise<PluginStatuses[Kind]>,
    tell: (status: PluginStatuses[Kind]) => void,
  ): Promise<void> {
    setBusy((before) => new Set(before).add(kind));
    try {
      const status = await request;
      take({ [kind]: status });
      tell(status);
    } catch {
      toast.error(`Could not update the ${NAMES[kind]} plugin.`);
    } finally {
      setBusy((before) => new Set([...before].filter((other) => other !== kind)));
    }
  }

  return {
    statuses,
    loaded,
    busy,
    switchArchicad(putOthersAside = false) {
      const enabled = putOthersAside || !statuses.archicad.enabled;
      const request = dolva.plugins.setArchicad(enabled, { resolveConflicts: putOthersAside });
      return change('archicad', request, notifyArchicadPlugin);
    },
    switchRevit: () => change('revit', dolva.plugins.setRevit(!statuses.revit.enabled), notifyRevitPlugin),
    switchRhino: () => change('rhino', dolva.plugins.setRhino(!statuses.rhino.enabled), notifyRhinoPlugin),
  };
}
