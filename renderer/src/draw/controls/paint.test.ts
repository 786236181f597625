import { expect, test } from 'vitest'
import { solid } from '../../../../shared/draw/doc/paints.ts'
import type { DrawPaint } from '../../../../shared/draw/doc/types.ts'
import { paintOfKind, withAddedStop } from './PaintEditor.tsx'

test('a paint of another kind begins with the colour that was there', () => {
  const stops = (...colours: string[]) => colours.map((color, at) => ({ offset: at / (colours.length - 1), color }))
  const three: DrawPaint = { type: 'linear', angle: 30, stops: stops('#112233', '#445566', '#778899') }
  const rows: [DrawPaint, Parameters<typeof paintOfKind>[1], DrawPaint][] = [
    [solid('#1a2b3c', 0.5), 'linear', { type: 'linear', angle: 90, stops: stops('#1a2b3c', '#ffffff') }],
    [three, 'radial', { type: 'radial', stops: stops('#6d5dfc', '#ffffff') }],
    [three, 'solid', solid('#112233')],
    [{ type: 'swatch', id: 's' }, 'solid', solid('#6d5dfc')],
    [three, 'linear', three],
  ]
  for (const [paint, kind, expected] of rows) expect(paintOfKind(paint, kind)).toEqual(expected)
  expect(withAddedStop(three)).toMatchObject({ stops: [{}, { color: '#445566' }, { color: '#888888' }, {}] })
})
