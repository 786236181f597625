import { expect, test } from 'vitest'
import { evaluateUnitExpression, type UnitExpressionField } from './units.ts'

test('lengths and angles are read as people write them', () => {
  const length: UnitExpressionField = { unit: 'px', dpi: 96 }
  const held = { ...length, current: 200 }
  const rows: [UnitExpressionField, string, number | undefined][] = [
    [length, '(1+2)*3', 9],
    [length, '2*-3', -6],
    [length, '--5', 5],
    [length, '1,5', 1.5],
    [length, '.5 + 5.', 5.5],
    [length, '3e2', 300],
    [length, '5 × 2', 10],
    [length, '9 ÷ 3', 3],
    [length, '1in', 96],
    [length, '2,54 CM + 1"', 192],
    [length, '10mm*2', 75.59055118110237],
    [length, '6p', 96],
    ...['10/0', '1 2', '2(3)', '(50)%', '50%%', '*2', '10 deg', 'ten', '', '3 pxx', '(1'].map(
      (text): [UnitExpressionField, string, undefined] => [length, text, undefined],
    ),
    [held, '50%', 100],
    [held, '*2', 400],
    [held, '/4', 50],
    [held, '/0', undefined],
    [held, '+5', 5],
    [{ unit: 'mm', dpi: 300 }, '300px', 25.4],
    [{ unit: 'pct' }, '50%', 50],
    [{ unit: 'deg', current: 90 }, '50%', 45],
    [{ unit: 'deg' }, '30°', 30],
    [{ unit: 'deg' }, '2 cm', undefined],
    [length, '('.repeat(5000), undefined],
  ]
  for (const [field, text, expected] of rows) {
    const value = evaluateUnitExpression(text, field)
    expect(value === undefined ? undefined : Math.round(value * 1e9) / 1e9, text.slice(0, 40)).toBe(
      expected && Math.round(expected * 1e9) / 1e9,
    )
  }
})
