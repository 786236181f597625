import { fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import LocationMapWidget from './LocationMapWidget.tsx'
import { readLocation } from './location.ts'
import { fromPixels, mapTilesForView, toPixels } from './mapTiles.ts'

afterEach(() => vi.unstubAllGlobals())

test('a place and its pixels belong together, and the world goes on in the east but not in the north', () => {
  // The known tile of a known tower.
  const tower = { lat: 48.8584, lon: 2.2945 }
  const { x, y } = toPixels(tower, 16)
  expect([Math.floor(x / 256), Math.floor(y / 256)]).toEqual([33185, 22545])
  const back = fromPixels({ x, y }, 16)
  expect([back.lat, back.lon].map((value) => value.toFixed(4))).toEqual(['48.8584', '2.2945'])
  expect(fromPixels({ x: 1100, y: 512 }, 2).lon).toBeCloseTo(-153.28, 1)
  const tiles = mapTilesForView({ lat: 85, lon: 179 }, 2, { width: 400, height: 400 })
  expect(new Set(tiles.map(({ column }) => column))).toEqual(new Set([3, 0, 1]))
  expect(Math.min(...tiles.map(({ row }) => row))).toBe(0)
})

test('a place needs both of its numbers', () => {
  expect(readLocation('{"query":"Mill Lane","lon":2,"zoom":40}')).toEqual({ query: 'Mill Lane', pin: null, label: '', zoom: 19 })
})

test('only the newest search counts, and the rest of the content stays', async () => {
  const widget = { id: 'w', taskId: 't', kind: 'location-map', content: '{"note":1}', title: '' } as Widget
  useWidgetStore.setState({ widgets: [widget] })
  const saved: unknown[] = []
  answerCalls({
    widgets: {
      update: (_, { content = '' }) => {
        saved.push(JSON.parse(content))
        return { ...widget, content }
      },
    },
  })
  const waiting: ((answer: Response) => void)[] = []
  vi.stubGlobal('fetch', () => new Promise((done) => waiting.push(done)))
  render(<LocationMapWidget widget={widget} />)
  const field = screen.getByRole('textbox', { name: 'Address or place' })
  const find = (text: string) => {
    fireEvent.change(field, { target: { value: text } })
    fireEvent.submit(field)
  }
  find('Old Mill')
  find('New Mill')
  waiting[0]?.(Response.json([{ lat: '1', lon: '1', display_name: 'Old' }]))
  waiting[1]?.(Response.json([{ lat: '2.5', lon: '3', display_name: 'New Mill, Kent' }]))
  await expect.poll(() => saved).toEqual([{ note: 1, query: 'New Mill', lat: 2.5, lon: 3, label: 'New Mill, Kent', zoom: 16 }])
  find('Nowhere')
  waiting[2]?.(Response.json([]))
  expect(await screen.findByText('No match for “Nowhere”')).toBeTruthy()
})
