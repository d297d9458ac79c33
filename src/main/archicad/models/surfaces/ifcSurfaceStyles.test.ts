import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { uuidToIfcGuid } from '../../../../shared/cad/ifcGuid';
import { temporaryFolder } from '../../../agent/testing/temporaryFolder';
import { readIfcSurfaceStyles } from './ifcSurfaceStyles';

const uuid = (digit: number) => `${digit}0000000-0000-4000-8000-000000000000`;
const guid = (digit: number) => `'${uuidToIfcGuid(uuid(digit))}'`;

/** Returns an IFC style with a colour, defined for rendering or for shading. */
const style = (id: number, name: string, colour: string, look = 'RENDERING') => `
#${id}=IFCCOLOURRGB($,${colour});
#${id + 1}=IFCSURFACESTYLE${look}(#${id},0.,$,$,$,$,$,$,.NOTDEFINED.);
#${id + 2}=IFCSURFACESTYLE(${name},.BOTH.,(#9999,#${id + 1}));`;

const FILE = `ISO-10303-21;
DATA;${style(10, "'Brick'", '0.,0.,0.')}${style(20, "'Si\\X2\\00E8\\X0\\ge, l''ami (\\X\\E9)'", '0.003,0.,0.001')}
${style(30, "'Nearly'", '0.004,0.,0.')}${style(40, "'Cushion'", '0.,0.,0.', 'SHADING')}${style(50, '$', '0.,0.,0.')}
#60=IFCPRESENTATIONSTYLEASSIGNMENT((#22,#12));
#61=IFCSTYLEDITEM(#70,(#60),$);
#62=IFCSTYLEDITEM(#70,(#42),$);
#63=IFCSTYLEDITEM(#71,(#12,#32,#52),$);
#70=IFCFACETEDBREP(#1);
#71=IFCFACETEDBREP(#2);
#80=IFCSHAPEREPRESENTATION(#3,'Body','Brep',(#70,#84));
#81=IFCREPRESENTATIONMAP(#4,#80);
#82=IFCMAPPEDITEM(#81,#5);
#83=IFCSHAPEREPRESENTATION(#3,'Body','MappedRepresentation',(#82));
#84=IFCMAPPEDITEM(#85,#5);
#85=IFCREPRESENTATIONMAP(#4,#83);
#86=IFCPRODUCTDEFINITIONSHAPE($,$,(#83));
#87=IFCSHAPEREPRESENTATION(#3,'Body','Brep',(#71));
#88=IFCPRODUCTDEFINITIONSHAPE($,$,(#87));
#90=IFCFURNISHINGELEMENT(${guid(1)},#6,'Chair, red','(a',$,#7,#86,'x');
#91=IFCWALL(${guid(2)},#6,'Wall',$,$,#7,#88,'x');
#92=IFCLAMP('not a known letter: ä !',#6,'Lamp',$,$,#7,#86,'x');
#93=IFCSURFACESTYLE('Cut off`;

test.each([
  ['#1=IFC…', FILE],
  ['#1= IFC…', FILE.replaceAll('=IFC', '= IFC')],
])(
  'black styles that aren’t surfaces are materials of objects, including mapped ones: %s',
  async (_, file) => {
    const path = join(temporaryFolder(), 'model.ifc');
    writeFileSync(path, file, 'latin1');
    const { styles, objects } = await readIfcSurfaceStyles(path, new Set(['Brick']));
    expect([...styles]).toEqual(['Brick', "Siège, l'ami (é)", 'Nearly', 'Cushion']);
    expect(objects).toEqual(new Map([[uuid(1), new Set(["Siège, l'ami (é)", 'Cushion'])]]));
  },
);

test('reads a large file completely, wherever its blocks end', async () => {
  const path = join(temporaryFolder(), 'model.ifc');
  const filling = '#1=IFCCARTESIANPOINT((0.,0.,0.));\n'.repeat(20_000);
  const names = Array.from({ length: 40 }, (_, at) => `Style ${at}`);
  const lines = names.map(
    (name, at) => `#${at}=IFCSURFACESTYLE('${name}',.BOTH.,());\r\n${filling.slice(at * 34)}`,
  );
  writeFileSync(path, lines.join(''));
  expect([...(await readIfcSurfaceStyles(path, new Set())).styles]).toEqual(names);
});
