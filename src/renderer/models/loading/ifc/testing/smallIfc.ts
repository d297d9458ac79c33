/*
 * Programs write IFC in different ways, so changes to the reader should also be tried with real files. Compare the
 * types, their numbers and the storeys with the text of the file. Real files can be had from:
 * - Debian's package `assimp-testmodels`: a house that Archicad wrote, by the Karlsruhe Institute of Technology
 * - the repository `Sample-Test-Files` of buildingSMART on GitHub: files for each version of IFC
 */

/** Placement of an element at the origin. */
export const PLACE = '#7';
/** Shape of an element: a cube with an edge length of 1 m. */
export const CUBE = '#14';

/**
 * Returns a small IFC file in metres with the given lines, whose ids begin at 100. `north` is the direction of
 * north that the file states.
 */
export function smallIfc(lines: string, { schema = 'IFC4', north = '$' } = {}): string {
  return `ISO-10303-21;
HEADER;
FILE_DESCRIPTION((''),'2;1');
FILE_NAME('','',(''),(''),'','','');
FILE_SCHEMA(('${schema}'));
ENDSEC;
DATA;
#1=IFCSIUNIT(*,.LENGTHUNIT.,$,.METRE.);
#2=IFCUNITASSIGNMENT((#1));
#3=IFCCARTESIANPOINT((0.,0.,0.));
#4=IFCAXIS2PLACEMENT3D(#3,$,$);
#5=IFCGEOMETRICREPRESENTATIONCONTEXT($,'Model',3,1.E-5,#4,${north});
#6=IFCPROJECT('project',$,$,$,$,$,$,(#5),#2);
#7=IFCLOCALPLACEMENT($,#4);
#8=IFCCARTESIANPOINT((0.,0.));
#9=IFCAXIS2PLACEMENT2D(#8,$);
#10=IFCRECTANGLEPROFILEDEF(.AREA.,$,#9,1.,1.);
#11=IFCDIRECTION((0.,0.,1.));
#12=IFCEXTRUDEDAREASOLID(#10,#4,#11,1.);
#13=IFCSHAPEREPRESENTATION(#5,'Body','SweptSolid',(#12));
#14=IFCPRODUCTDEFINITIONSHAPE($,$,(#13));
${lines}
ENDSEC;
END-ISO-10303-21;
`;
}
