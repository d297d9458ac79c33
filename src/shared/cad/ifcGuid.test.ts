import { expect, test } from 'vitest';
import { ifcGuidToUuid, uuidToIfcGuid } from './ifcGuid';

test.each([
  ['00000000-0000-0000-0000-000000000000', '0000000000000000000000'],
  ['00000000-0000-0000-0000-000000000001', '0000000000000000000001'],
  ['FFFFFFFF-FFFF-FFFF-FFFF-FFFFFFFFFFFF', '3$$$$$$$$$$$$$$$$$$$$$'],
  ['40000000-0000-0000-0000-00000000003F', '100000000000000000000$'],
])('converts %s to %s and back', (uuid, guid) => {
  expect(uuidToIfcGuid(uuid)).toBe(guid);
  expect(uuidToIfcGuid(uuid.toLowerCase().replaceAll('-', ''))).toBe(guid);
  expect(ifcGuidToUuid(guid)).toBe(uuid);
});

test('returns null for invalid ids', () => {
  const zeros = (count: number) => '0'.repeat(count);
  for (const text of [zeros(31), zeros(33), `${zeros(31)}g`, '']) expect(uuidToIfcGuid(text)).toBeNull();
  for (const text of [zeros(21), zeros(23), `4${zeros(21)}`, `${zeros(21)}-`, `${zeros(21)}\n`]) {
    expect(ifcGuidToUuid(text)).toBeNull();
  }
});
