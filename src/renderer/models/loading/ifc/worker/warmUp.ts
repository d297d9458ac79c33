import type { IfcAPI } from 'web-ifc';
import { readIfcModel } from './readIfcModel';

/** A wall with an opening. */
export const SAMPLE = `ISO-10303-21;
HEADER;
FILE_DESCRIPTION((''),'2;1');
FILE_NAME('','',(''),(''),'','','');
FILE_SCHEMA(('IFC4'));
ENDSEC;
DATA;
#1=IFCSIUNIT(*,.LENGTHUNIT.,$,.METRE.);
#2=IFCUNITASSIGNMENT((#1));
#3=IFCPROJECT('',$,$,$,$,$,$,$,#2);
#4=IFCCARTESIANPOINT((0.,0.,0.));
#5=IFCAXIS2PLACEMENT3D(#4,$,$);
#6=IFCLOCALPLACEMENT($,#5);
#7=IFCDIRECTION((0.,0.,1.));
#8=IFCCARTESIANPOINT((0.,0.));
#9=IFCAXIS2PLACEMENT2D(#8,$);
#10=IFCRECTANGLEPROFILEDEF(.AREA.,$,#9,4.,0.3);
#11=IFCEXTRUDEDAREASOLID(#10,#5,#7,3.);
#12=IFCSHAPEREPRESENTATION($,'Body','SweptSolid',(#11));
#13=IFCPRODUCTDEFINITIONSHAPE($,$,(#12));
#14=IFCWALL('',$,$,$,$,#6,#13,$,$);
#15=IFCRECTANGLEPROFILEDEF(.AREA.,$,#9,1.,1.);
#16=IFCEXTRUDEDAREASOLID(#15,#5,#7,1.);
#17=IFCSHAPEREPRESENTATION($,'Body','SweptSolid',(#16));
#18=IFCPRODUCTDEFINITIONSHAPE($,$,(#17));
#19=IFCOPENINGELEMENT('',$,$,$,$,#6,#18,$,$);
#20=IFCRELVOIDSELEMENT('',$,$,$,#14,#19);
ENDSEC;
END-ISO-10303-21;
`;

const ROUNDS = 10;

/** Size in bytes of the library's buffer. By default, it would take 64 MB. */
const TAPE_SIZE = 64 * 1024;

/**
 * Reads a tiny model several times, so that the browser optimises the library before it gets a file.
 * Otherwise, opening a large file and reading its first thousand products take about twice as long.
 */
export function warmUp(api: IfcAPI): void {
  const bytes = new TextEncoder().encode(SAMPLE);
  for (let round = 0; round < ROUNDS; round += 1) {
    const model = api.OpenModel(bytes, { TAPE_SIZE });
    readIfcModel(api, model, () => {});
    api.CloseModel(model);
  }
}
