/** What people type, and whether help answers there. */
export const typedNumbers: [typed: string, isEmergency: boolean][] = [
  ['911', true],
  ['9 1 1', true],
  ['9-1-1', true],
  ['-911', true],
  ['9.9.9', true],
  ['(112)', true],
  ['112,', true],
  ['(112),5', true],
  ['911;', true],
  ['+911', false],
  ['9112', false],
  ['2911,911', false],
];
