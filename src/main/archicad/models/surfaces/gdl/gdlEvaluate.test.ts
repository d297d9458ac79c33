import { expect, test } from 'vitest';
import { gdlEvaluate } from './gdlEvaluate';

const parameters = { Style: 2, isDark: 1, Names: ['oak.jpg', 'ash.jpg'], label: 'Seat' };

/** Returns the texture image that a material has after these lines, where `t` is the name of the texture. */
const pictureAfter = (lines: string) =>
  gdlEvaluate(
    `${lines}\nDEFINE TEXTURE "T" t, 1, 1`,
    'DEFINE MATERIAL "M" 0, 1, IND(TEXTURE, "t")',
    parameters,
  )[0]?.picture;

test.each<[string, string | number | undefined]>([
  ['t = 2 + 3 * 2 ^ 3 ^ 0 - 10 / 4 * 2', 3],
  ['t = -2 ^ 2 + 7 MOD 4 + (-1) % 3', 9],
  ['t = (1 OR 1 AND 0) + 2 * (1 @ 1) + 4 * (2 > 1 = 1)', 5],
  ['t = "a" + 1 + (\'b\' = `b`) + STR(2.5)', 'a112.5'],
  ['t = SQR(9) + SQRT(-4) + ROUND_INT(2.5) + INT(-0.5) + STRLEN("four") + MAX(1, 5) + NOT(0) + SIN(90)', 16],
  ['t = 1 / 0 + nobody + IND(MATERIAL, "x") + Names[9] + 2 ^ 5000 + ) + (4', 4],
  ['LET t = names[STYLE]', 'ash.jpg'],
  ['a[1] = "x" : a[3] = "z" : a[4000000000] = 1 : t = a[3] + a[2]', 'z0'],
  ['a = 1 ! b: "\nt = MAX(a, ! more\n  7) : t = t + 1', 8],
  ['t = "no" : IF style = 2 THEN t = " else " ELSE t = "wrong"', ' else '],
  ['IF isdark THEN\nt = "dark"\nIF style = 1 THEN\nt = "one"\nENDIF\nELSE\nt = "light"\nENDIF', 'dark'],
  ['IF style = 1 THEN\nt = "one"\n else \nt = "other"\nEndIf\nt = t + "!"', 'other!'],
  ['ELSE\nENDIF\nt = 5\nFOR t = 6 TO 7\nNEXT t\nCALL "x" PARAMETERS t = 8', 5],
  // The block is never closed, so it contains all lines after it.
  ['IF style = 1 THEN\nt = 2', undefined],
])('%s', (lines, picture) => {
  expect(pictureAfter(lines)).toBe(picture);
});

test('a material gets the last texture that was defined before it, across both scripts', () => {
  const master = `
    pic = "oak.jpg"
    DEFINE TEXTURE "Wood Grain" pic, 0.5, 2 * 1, 1 + 0.4, 90
    define texture label, 3.6, 1
    GOSUB 100
    DEFINE TEXTURE "Wood Grain" "never.jpg", 1, 1`;
  const script3d = `
    BLOCK 1, 1, 1
    DEFINE MATERIAL "Back" 20, 0.5, 0.5, 0.5,
      0, 0, IND ( texture , "wood grain" )
    DEFINE MATERIAL label + "?" 20, IND(TEXTURE, "seat")
    DEFINE MATERIAL "Plain" 20, 1, 1, 1
    DEFINE FILL "Back" 1
    END
    DEFINE MATERIAL "Late" 20, IND(TEXTURE, "seat")`;
  expect(gdlEvaluate(master, script3d, parameters)).toEqual([
    { material: 'Back', picture: 'oak.jpg', xSize: 0.5, ySize: 2, mask: 1, angle: 90 },
    { material: 'Seat', picture: 4, xSize: 1, ySize: 1, mask: 0, angle: 0 },
  ]);
});
