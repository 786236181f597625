import { expect, test } from 'vitest'
import { formatWithPattern } from './formatWithPattern.ts'

test.each([
  [1.25, '# ?/?', '1 1/4'],
  [-7, '0;0', '7'],
  [150, '[>100]"many";0', 'many'],
  ['36:30', '[h]:mm', '36:30'],
  ['17:30', 'h:mm AM/PM', '5:30 PM'],
  ['word', '0;0;0;"<"@">"', '<word>'],
  ['1,200', '0.00', '1200.00'],
  [1234567.891, '#,##0.00', '1,234,567.89'],
  [0.285, '0%', '29%'],
  ['1899-12-31', 'yyyy-mm-dd', '1899-12-31'],
  ['2026-03-04', 'TT.MM.JJJJ', '04.03.2026'],
  ['2026-03-04', '"am "T. MMMM JJJJ', 'am 4. März 2026'],
  [1234.5, '#.##0,00 "€ brutto."', '1.234,50 € brutto.'],
  [1234.5, '0,00', '1234,50'],
  [1234567, '0,000', '1,234,567'],
])('%s by the pattern %s is %s', (value, pattern, written) => {
  expect(formatWithPattern(value, pattern)).toBe(written)
})
test('a pattern that does not read is a value of the wrong kind', () => {
  expect(() => formatWithPattern(5, '0 yyyy')).toThrow(expect.objectContaining({ code: '#VALUE!' }))
})
