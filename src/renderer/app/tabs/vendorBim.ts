/** The CAD programs whose files Dolva knows. */
export const VENDOR_BIM_APPS = {
  revit: { label: 'Revit', maker: 'Autodesk', app: 'revit' },
  navisworks: { label: 'Navisworks', maker: 'Autodesk', app: 'none' },
  archicad: { label: 'Archicad', maker: 'Graphisoft', app: 'archicad' },
} as const;

export type BimVendor = keyof typeof VENDOR_BIM_APPS;

export interface VendorBimKind {
  readonly vendor: BimVendor;
  readonly label: string;
}

export const VENDOR_BIM_EXTENSIONS: Readonly<Record<string, VendorBimKind>> = {
  rvt: { vendor: 'revit', label: 'Revit project' },
  rfa: { vendor: 'revit', label: 'Revit family' },
  rte: { vendor: 'revit', label: 'Revit project template' },
  rft: { vendor: 'revit', label: 'Revit family template' },
  nwd: { vendor: 'navisworks', label: 'Navisworks model' },
  nwc: { vendor: 'navisworks', label: 'Navisworks cache' },
  nwf: { vendor: 'navisworks', label: 'Navisworks file set' },
  pln: { vendor: 'archicad', label: 'Archicad project' },
  pla: { vendor: 'archicad', label: 'Archicad archive project' },
  tpl: { vendor: 'archicad', label: 'Archicad project template' },
};

export function vendorBimKind(extension: string): VendorBimKind | null {
  const key = extension.toLowerCase();
  return Object.hasOwn(VENDOR_BIM_EXTENSIONS, key) ? (VENDOR_BIM_EXTENSIONS[key] ?? null) : null;
}

function endsIn(path: string | null | undefined, extensions: readonly string[]): boolean {
  return extensions.includes(path?.split('.').at(-1)?.toLowerCase() ?? '');
}

export function isArchicadProjectFile(path: string | null | undefined): boolean {
  return endsIn(path, ['pln', 'pla', 'tpl']);
}

export function isRevitProjectFile(path: string | null | undefined): boolean {
  return endsIn(path, ['rvt']);
}

export function isRhinoFile(path: string | null | undefined): boolean {
  return endsIn(path, ['3dm']);
}

/** A document whose editor follows the running CAD program instead of the file. */
export function isHostProjectFile(path: string | null | undefined): boolean {
  return isArchicadProjectFile(path) || isRevitProjectFile(path);
}
