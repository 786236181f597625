import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { paperIn, SizesHub, widthsOnShelf } from './SizesHub.tsx'

test('papers keep the proportions of the page', () => {
  expect(paperIn({ width: 56, height: 44 }, { w: 1080, h: 1080 })).toEqual({ width: 44, height: 44 })
  expect(paperIn({ width: 56, height: 44 }, { w: 728, h: 91 })).toEqual({ width: 56, height: 7 })
  const widths = widthsOnShelf([
    { w: 2, h: 1 },
    { w: 1, h: 1 },
  ])
  expect(widths[0]).toBeCloseTo((widths[1] ?? 0) * 2, -1)
})

test('two quick presses begin one document', async () => {
  const made: unknown[] = []
  const create = vi.fn(async (draft: object) => {
    made.push(draft)
    return { id: 'new', ...draft }
  })
  answerCalls({ documents: { create: create as never, list: async () => [] } })
  const size = (id: string) => ({ id, label: `Size ${id}`, w: 10, h: 20, build: () => ({ id }) })
  render(
    <SizesHub
      docType="draw"
      title="Studio"
      intro="Draw."
      groups={[{ id: 'g', label: 'Print', icon: 'print', tone: 'sky', blurb: 'Paper', sizes: [size('a'), size('b')] }]}
      own={{ title: 'Yours', none: 'Nothing here.', untitled: 'Untitled' }}
    />,
  )
  fireEvent.click(screen.getByTestId('hub-size-a'))
  fireEvent.click(screen.getByTestId('hub-size-b'))
  await vi.waitFor(() => expect(made).toEqual([{ docType: 'draw', title: 'Size a', body: { id: 'a' } }]))
  screen.getByText('Nothing here.')
})
