import { expect, test } from 'vitest';
import { riskOf } from './commandRisk';

test.each([
  `python3 -c "import shutil; shutil.rmtree('Lists')"`,
  `python3 -c "open('rooms.csv', 'w').write('')"`,
  `node -e 'fs.writeFileSync("rooms.csv", "")'`,
  'find Lists -type f -exec unlink {} +',
  'ls > files.txt',
  `sh -c 'ls > files.txt'`,
  'bash -lc "ls > files.txt"',
  'echo "$(ls > files.txt)"',
  `echo it\\'s > files.txt; echo it\\'s`,
  `# don't\nls > files.txt # it won't`,
  'dir "C:\\" > "files.txt"',
  'apt install tree > log.txt',
  'make &> log.txt',
  `python3 -c "Path('rooms.csv').open('w')"`,
  `python3 -c "from zipfile import ZipFile; ZipFile('Letter.docx', 'w')"`,
  "sed -E -i 's/oak/pine/' rooms.csv",
  'cd Lists; rd -Recurse Old',
  'cmd /c rd /s /q Lists',
  "[IO.File]::Delete('rooms.csv')",
])('%s may delete or overwrite files', (command) => {
  expect(riskOf(command)).toBe('destructive_shell');
});

test.each([
  ['shell', `python3 -c 'print([r for r in open("rooms.csv") if len(r) > 20])'`],
  ['shell', `awk -F, '$2 > 20 { print }' rooms.csv 2>/dev/null`],
  ['shell', `python3 -c 'print("{} m".format(3))'`],
  ['shell', `make &> /dev/null; sed -n -e '/ri /p' rooms.csv; grep -i rd rooms.csv 2>&1`],
  ['install', 'pip install shapely'],
])('the kind %s is enough for %s', (kind, command) => {
  expect(riskOf(command)).toBe(kind);
});

test('a comparison in a script is no redirection, as it would be in a command', () => {
  expect(riskOf('python3 count.py', 'if len(rooms) > 20: print(rooms)')).toBe('shell');
  expect(riskOf('python3 count.py', 'os.remove(rooms)')).toBe('destructive_shell');
});
