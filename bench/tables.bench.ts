// A large table in the real window: opening it, scrolling it, writing one cell and pasting a block.
import { startApplication } from '../e2e/application.ts'
import { computeChartData } from '../shared/charts/chartData.ts'
import { groupLabeller } from '../shared/charts/groupLabels.ts'
import { computeMetric } from '../shared/charts/metric.ts'
import type { TableColumn } from '../shared/records/table.ts'
import type { Row } from './row.ts'

export const title = 'Tables'

const RUNS = 5
const middle = (times: readonly number[]) => times.toSorted((a, b) => a - b)[Math.floor(times.length / 2)] ?? 0

const DAY = 86_400_000

/** What charts and figures work out anew with every change of their table. */
function figures(): Row[] {
  const columns: TableColumn[] = [
    { id: 'day', type: 'date', label: 'Day', config: {} },
    { id: 'cost', type: 'number', label: 'Cost', config: {} },
  ]
  const rows = Array.from({ length: 10_000 }, (_, at) => ({ id: `r${at}`, cells: { day: (20_000 + (at % 400)) * DAY, cost: at } }))
  const time = (work: () => unknown) =>
    middle(
      Array.from({ length: RUNS }, () => {
        const start = performance.now()
        work()
        return performance.now() - start
      }),
    )
  const chart = { tableId: 't', type: 'bar', xColumnId: 'day', series: [{ columnId: 'cost', agg: 'sum' }] } as const
  const binding = {
    source: { kind: 'table', tableId: 't' },
    agg: 'sum',
    columnId: 'cost',
    groupBy: { columnId: 'day', bucket: 'week' },
  } as const
  return [
    {
      name: 'chart of 10,000 rows by day, worked out',
      value: time(() => computeChartData({ ...chart, series: [...chart.series] }, rows, columns, groupLabeller(columns))),
      unit: 'ms',
      target: 50,
    },
    { name: 'figure of 10,000 rows with its weeks', value: time(() => computeMetric(rows, binding, columns)), unit: 'ms', target: 50 },
  ]
}

export async function run(): Promise<Row[]> {
  const { page, end } = await startApplication()
  const inPage = <T>(code: string) => page.evaluate(`(async () => { ${code} })()`) as Promise<T>
  try {
    await inPage(`
      const desk = await api.nodes.create({ kind: 'task', title: 'Bench' })
      const columns = Array.from({ length: 12 }, (_, k) => ({ id: 'c' + k, type: k % 3 ? 'text-short' : 'number', label: 'Column ' + k, config: {} }))
      const table = await api.tables.create({ taskId: desk.id, title: 'Large', schema: { columns } })
      const cells = (row) => Object.fromEntries(columns.map(({ id, type }, k) => [id, type === 'number' ? row * k : 'Row ' + row + ' of ' + k]))
      await api.tables.change(table.id, { create: Array.from({ length: 5000 }, (_, row) => ({ id: 'r' + row, cells: cells(row) })) })
      Object.assign(window, { benchDesk: desk.id, benchTable: table.id })
      __zvView.getState().goTask(desk.id)
      window.painted = () => new Promise((done) => requestAnimationFrame(() => { const { port1, port2 } = new MessageChannel(); port1.onmessage = done; port2.postMessage(0) }))
      window.until = async (test) => { while (!test()) await painted() }
      await until(() => __zvWidgets.getState().layoutHydratedFor === desk.id)
      // The code of the table is loaded with the first one that shows.
      const first = await __zvWidgets.getState().create({ taskId: desk.id, kind: 'table', x: 20, y: 20, width: 300, height: 200 })
      await until(() => document.querySelector('[role=gridcell]'))
      await __zvWidgets.getState().remove(first.id)
    `)
    const opened = await inPage<number>(`
      const { create } = __zvWidgets.getState()
      const widget = await create({ taskId: benchDesk, kind: 'table', title: 'Large', content: benchTable, x: 20, y: 80, width: 1000, height: 600 })
      const start = performance.now()
      await until(() => document.querySelector('[data-cell="9 0"]')?.textContent)
      return performance.now() - start
    `)
    const frames = await inPage<number[]>(`
      const grid = document.querySelector('[role=grid]')
      const gaps = []
      let last = performance.now()
      for (let k = 0; k < 120; k++) {
        grid.scrollTop += 120
        await new Promise((done) => requestAnimationFrame(done))
        const now = performance.now()
        gaps.push(now - last)
        last = now
      }
      grid.scrollTop = 0
      await painted()
      return gaps.slice(10)
    `)
    const commits: number[] = []
    for (let turn = 0; turn < RUNS; turn++) {
      await page.getByTestId(`table-cell-${turn}-1`).click()
      await page.keyboard.type(`new ${turn}`)
      commits.push(
        await inPage(`
          const field = document.activeElement
          const start = performance.now()
          field.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', bubbles: true, cancelable: true }))
          await until(() => document.querySelector('[data-cell="${turn} 1"]').textContent === 'new ${turn}')
          await painted()
          return performance.now() - start
        `),
      )
    }
    const pastes: number[] = []
    for (let turn = 0; turn < RUNS; turn++) {
      await page.getByTestId('table-cell-0-1').click()
      pastes.push(
        await inPage(`
          const data = new DataTransfer()
          data.setData('text/plain', Array.from({ length: 500 }, (_, r) => Array.from({ length: 10 }, (_, c) => '${turn}' + r + c).join('\\t')).join('\\n'))
          const start = performance.now()
          document.activeElement.dispatchEvent(new ClipboardEvent('paste', { clipboardData: data, bubbles: true, cancelable: true }))
          await until(() => document.querySelector('[data-cell="0 1"]').textContent === '${turn}00')
          for (;;) {
            const rows = await api.tables.listRows(benchTable)
            if (String(rows[499].cells.c10) === '${turn}4999') break
          }
          await painted()
          return performance.now() - start
        `),
      )
    }
    return [
      { name: 'first rows of 5,000 x 12 cells', value: opened, unit: 'ms', target: 300 },
      { name: 'a frame while scrolling, middle', value: middle(frames), unit: 'ms', target: 17 },
      { name: 'a frame while scrolling, slowest of 110', value: Math.max(...frames), unit: 'ms' },
      { name: 'one cell typed, shown', value: middle(commits), unit: 'ms', target: 50 },
      { name: '500 x 10 cells pasted and stored', value: middle(pastes), unit: 'ms', target: 1000 },
      ...figures(),
    ]
  } finally {
    await end()
  }
}
