const HEADER = `ISO-10303-21;
HEADER;
FILE_DESCRIPTION((''),'2;1');
FILE_NAME('walls.ifc','2026-01-01T00:00:00',(''),(''),'','','');
FILE_SCHEMA(('IFC4'));
ENDSEC;
DATA;`;

/** Returns a readable GlobalId of 22 characters. */
export const guidOf = (kind: string, at: number) => `${kind}${at}`.padEnd(22, '_');

/**
 * Returns an IFC file as programs write it: storeys with walls four metres long, each with a window opening.
 * The walls of even storeys have the style "Brick" on their geometry, the others "Plaster" on their material.
 */
export function ifcOfWalls(storeys: number, wallsPerStorey: number): string {
  const lines: string[] = [HEADER];
  let last = 0;
  const add = (text: string) => {
    last += 1;
    lines.push(`#${last}=${text};`);
    return `#${last}`;
  };
  const point = (...at: readonly number[]) =>
    add(`IFCCARTESIANPOINT((${at.map((value) => value.toFixed(3)).join(',')}))`);
  const placement = (...at: readonly [number, number, number]) =>
    add(`IFCLOCALPLACEMENT($,${add(`IFCAXIS2PLACEMENT3D(${point(...at)},$,$)`)})`);
  const style = (name: string, colour: string) => {
    const shading = add(
      `IFCSURFACESTYLERENDERING(${add(`IFCCOLOURRGB($,${colour})`)},0.,$,$,$,$,$,$,.FLAT.)`,
    );
    return add(`IFCSURFACESTYLE('${name}',.BOTH.,(${shading}))`);
  };

  const units = add(`IFCUNITASSIGNMENT((${add('IFCSIUNIT(*,.LENGTHUNIT.,$,.METRE.)')}))`);
  const origin = add(`IFCAXIS2PLACEMENT3D(${point(0, 0, 0)},$,$)`);
  const flatOrigin = add(`IFCAXIS2PLACEMENT2D(${point(0, 0)},$)`);
  const context = add(`IFCGEOMETRICREPRESENTATIONCONTEXT($,'Model',3,1.E-5,${origin},$)`);
  const up = add('IFCDIRECTION((0.,0.,1.))');
  const project = add(`IFCPROJECT('${guidOf('project', 0)}',$,'Walls',$,$,$,$,(${context}),${units})`);
  const building = add(
    `IFCBUILDING('${guidOf('building', 0)}',$,'House',$,$,${placement(0, 0, 0)},$,$,$,$,$,$)`,
  );
  add(`IFCRELAGGREGATES('${guidOf('rel', 0)}',$,$,$,${project},(${building}))`);

  const brick = style('Brick', '0.7,0.3,0.2');
  const plaster = style('Plaster', '0.9,0.9,0.8');
  const plasterItem = add(`IFCSTYLEDITEM($,(${plaster}),$)`);
  const plasterLook = add(`IFCSTYLEDREPRESENTATION(${context},$,$,(${plasterItem}))`);
  const material = add("IFCMATERIAL('Gypsum',$,$)");
  add(`IFCMATERIALDEFINITIONREPRESENTATION($,$,(${plasterLook}),${material})`);

  const box = (length: number, width: number, height: number) => {
    const profile = add(
      `IFCRECTANGLEPROFILEDEF(.AREA.,$,${flatOrigin},${length.toFixed(3)},${width.toFixed(3)})`,
    );
    return add(`IFCEXTRUDEDAREASOLID(${profile},${origin},${up},${height.toFixed(3)})`);
  };
  const shape = (solid: string) => {
    const body = add(`IFCSHAPEREPRESENTATION(${context},'Body','SweptSolid',(${solid}))`);
    return add(`IFCPRODUCTDEFINITIONSHAPE($,$,(${body}))`);
  };

  for (let storey = 0; storey < storeys; storey++) {
    const floor = storey * 3;
    const walls: string[] = [];
    for (let wall = 0; wall < wallsPerStorey; wall++) {
      const at = storey * wallsPerStorey + wall;
      const x = (wall % 40) * 5;
      const y = Math.floor(wall / 40) * 3;
      const solid = box(4, 0.3, 2.8);
      if (storey % 2 === 0) add(`IFCSTYLEDITEM(${solid},(${brick}),$)`);
      const made = add(
        `IFCWALL('${guidOf('wall', at)}',$,'Wall ${at}',$,$,${placement(x, y, floor)},${shape(solid)},$,$)`,
      );
      const hole = add(
        `IFCOPENINGELEMENT('${guidOf('hole', at)}',$,$,$,$,${placement(x, y, floor + 1)},${shape(box(1, 1, 1))},$,$)`,
      );
      add(`IFCRELVOIDSELEMENT('${guidOf('void', at)}',$,$,$,${made},${hole})`);
      walls.push(made);
    }
    const level = add(
      `IFCBUILDINGSTOREY('${guidOf('storey', storey)}',$,'Floor ${storey}',$,$,${placement(0, 0, floor)},$,$,.ELEMENT.,${floor.toFixed(3)})`,
    );
    add(`IFCRELAGGREGATES('${guidOf('part', storey)}',$,$,$,${building},(${level}))`);
    add(
      `IFCRELCONTAINEDINSPATIALSTRUCTURE('${guidOf('holds', storey)}',$,$,$,(${walls.join(',')}),${level})`,
    );
    if (storey % 2 === 1) {
      add(`IFCRELASSOCIATESMATERIAL('${guidOf('made', storey)}',$,$,$,(${walls.join(',')}),${material})`);
    }
  }
  lines.push('ENDSEC;', 'END-ISO-10303-21;', '');
  return lines.join('\n');
}
