import { expect, test } from 'vitest'
import type { ClusterLayout, PaneSource } from '../../../../../shared/records/focus.ts'
import {
  addPaneToCluster,
  clusterGridTemplate,
  EMPTY_LAYOUT,
  previewDropWells,
  removePaneFromCluster,
  settle,
  singlePane,
} from './layout.ts'

const widget = (widgetId: string): PaneSource => ({ type: 'widget', widgetId })
const add = (layout: ClusterLayout, id: string, cell?: string) => addPaneToCluster(layout, widget(id), id, cell)
const one = singlePane(widget('a'), 'a')
const four = add(add(add(one, 'b'), 'c'), 'd')
const cells = ({ shape, panes }: Pick<ClusterLayout, 'shape' | 'panes'>) => `${shape} ${panes.map(({ id, cell }) => id + cell).join(' ')}`

test.each([
  ['the first pane', add(EMPTY_LAYOUT, 'a'), 'single aC0'],
  ['a second one at the right', add(one, 'b', 'R'), 'halves aL bR'],
  ['a second one at the left, which then comes first', add(one, 'b', 'L'), 'halves bL aR'],
  ['a third one', add(add(one, 'b'), 'c'), 'left-2stack aL bR1 cR2'],
  ['a cell that is taken', add(add(one, 'b'), 'c', 'L'), 'left-2stack aL bR1 cR2'],
  ['a fourth one keeps the others where they were', four, 'quad aQ1 bQ2 dQ3 cQ4'],
  ['a fifth one changes nothing', add(four, 'e'), 'quad aQ1 bQ2 dQ3 cQ4'],
  ['one less', removePaneFromCluster(four, 'd'), 'left-2stack aL bR1 cR2'],
  ['the first of three gone', removePaneFromCluster(add(add(one, 'b'), 'c'), 'a'), 'halves bL cR'],
  ['one that is not there', removePaneFromCluster(four, 'x'), 'quad aQ1 bQ2 dQ3 cQ4'],
  ['the last one gone', removePaneFromCluster(one, 'a'), 'single '],
])('%s', (_what, layout, expected) => {
  expect(cells(layout)).toBe(expected)
})

test('the new pane is the active one, and a removed one hands that on', () => {
  expect(four.activePaneId).toBe('d')
  expect(removePaneFromCluster(four, 'b').activePaneId).toBe('d')
  expect(removePaneFromCluster(four, 'd').activePaneId).toBe('a')
  expect(removePaneFromCluster(one, 'a').activePaneId).toBe('')
})

test('what a drag shows is what the drop does', () => {
  for (const side of ['left', 'right'] as const) {
    for (const layout of [EMPTY_LAYOUT, one, add(one, 'b'), add(add(one, 'b'), 'c')]) {
      const { shape, panes, wells } = previewDropWells(layout, side)
      const dropped = add(layout, 'new', wells[0])
      expect(cells({ shape, panes: dropped.panes.filter(({ id }) => id !== 'new') })).toBe(cells({ shape, panes: [...panes] }))
      expect(dropped.panes.find(({ id }) => id === 'new')?.cell).toBe(wells[0])
    }
  }
  expect(previewDropWells(one, 'left').wells).toEqual(['L'])
  expect(previewDropWells(four, 'left').wells).toEqual([])
})

test('a stored group whose cells do not fit is put in order, a sound one stays', () => {
  expect(settle(four)).toEqual(four)
  const broken = {
    ...four,
    shape: 'halves',
    panes: four.panes.slice(0, 3).map((pane) => ({ ...pane, cell: 'L' })),
    activePaneId: 'gone',
  } as const
  expect([cells(settle(broken)), settle(broken).activePaneId]).toEqual(['left-2stack aL bR1 dR2', 'a'])
})

test('the grid keeps its columns and rows in bounds', () => {
  expect(clusterGridTemplate('left-2stack', { x: 1 / 3, yRight: 7 })).toMatchObject({
    columns: '33.3333% 66.6667%',
    rows: '80.0000% 20.0000%',
    areas: '"L R1" "L R2"',
  })
  expect(clusterGridTemplate('single', { x: 0.3 })).toMatchObject({ columns: '100%', rows: '100%' })
})
