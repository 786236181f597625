import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { solid } from '../../../../shared/draw/doc/paints.ts'
import type { DrawDocV2 } from '../../../../shared/draw/doc/types.ts'
import { rectanglePath } from '../../../../shared/draw/geometry/path.ts'
import { seededDrawing } from '../../../../shared/draw/seededDrawing.ts'
import { TestHand } from '../core/testStudio.ts'
import { DrawDialogs } from '../shell/DrawDialogs.tsx'

afterEach(cleanup)

function open(): TestHand {
  const blank = seededDrawing(0, [800, 600])
  const objects = [{ id: 'a', type: 'path', path: rectanglePath({ x: 100, y: 100, w: 50, h: 50 }), fill: solid('#000000') }]
  const hand = new TestHand({ ...blank, layers: blank.layers.slice(0, 1).map((layer) => ({ ...layer, objects })) } as unknown as DrawDocV2)
  hand.studio.select(['a'])
  render(<DrawDialogs editor={hand.studio} />)
  return hand
}
const type = (label: string, text: string) => {
  const field = screen.getByLabelText(label)
  fireEvent.focus(field)
  fireEvent.change(field, { target: { value: text } })
  return field
}
const press = (name: string) => fireEvent.click(screen.getByRole('button', { name }))

test('a transform is seen while its dialog is open, and only OK makes a step of it', async () => {
  const hand = open()
  hand.studio.run('object.transform.move')
  await screen.findByRole('dialog', { name: 'Move' })
  type('Horizontal', '20*2')
  expect(hand.boxes).toEqual([[140, 100, 50, 50]])
  press('Cancel')
  expect([hand.boxes, hand.labels, hand.kept]).toEqual([[[100, 100, 50, 50]], [], []])

  hand.studio.run('object.transform.scale')
  await screen.findByRole('dialog', { name: 'Scale' })
  const scale = screen.getAllByLabelText('Scale').find((element) => element.tagName === 'INPUT') as HTMLInputElement
  expect(document.activeElement).toBe(scale)
  fireEvent.change(scale, { target: { value: '0' } })
  expect(screen.getByText('A scale of 0% would flatten the artwork to nothing.')).toBeTruthy()
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'OK' }).disabled).toBe(true)
  fireEvent.change(scale, { target: { value: '200%' } })
  press('Copy')
  expect([hand.boxes, hand.labels]).toEqual([
    [
      [100, 100, 50, 50],
      [75, 75, 100, 100],
    ],
    ['Scale copy'],
  ])
  expect(hand.studio.get().dialog).toBeNull()
})
