import { expect, test } from 'vitest'
import type { ProcessMetric } from '../../../../bridge/families/metrics.ts'
import { deskFigures, largestProcesses, nameProcesses, systemFigures } from './figures.ts'

const process = (pid: number, type: string, memMB: number, cpu = 0, name = ''): ProcessMetric => ({ pid, type, name, cpu, memMB })
const warned = (figures: { label: string; warns?: boolean }[]) => figures.filter(({ warns }) => warns).map(({ label }) => label)

test.each([
  [3072, 80, 60, 7, 50, []],
  [3073, 80.1, 61, 8, 51, ['Total RAM', 'Total CPU', 'Work widgets (desk)', 'Browsers', 'Wires']],
])('%i MB, %d%%, %i widgets, %i browsers and %i wires', (memory, cpu, widgets, browsers, wires, expected) => {
  const desk = Array.from({ length: widgets }, (_, at) => ({ kind: at < browsers ? 'webview' : 'note', archived: false }))
  expect([...warned(systemFigures([process(1, 'Browser', memory, cpu)])), ...warned(deskFigures(desk, wires))]).toEqual(expected)
})

test('a process is named by all it shows, each once, and by its type while that cannot be told', () => {
  const page = (webContentsId: number, osPid: number, url: string) => ({ webContentsId, osPid, type: 'webview', title: 'Page', url })
  const names = nameProcesses(
    [page(1, 7, ''), page(2, 7, 'https://www.example.org/a'), page(3, 7, 'https://example.org/b'), page(4, 0, 'https://hidden.org')],
    (guest) => (guest === 1 ? 'Library' : undefined),
  )
  const rows = largestProcesses([process(9, 'GPU', 90, 1, 'Graphics'), process(7, 'Tab', 2048, 2.5)], names)
  expect(rows.map(({ label, value }) => `${label}: ${value}`)).toEqual([
    'Library, example.org · renderer: 2.0 GB · 2.5%',
    'GPU · Graphics: 90 MB · 1%',
  ])
})
