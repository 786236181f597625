import { expect, test } from 'vitest'
import type { WidgetFile } from '../../../../shared/records/widgetFile.ts'
import { widgetFromWidgetFile } from '../../../../shared/widgetFiles.ts'
import { heightAbove, neededHeight } from './useAutoHeight.ts'

const file: WidgetFile = {
  id: 'f',
  kind: 'note',
  title: '',
  content: '',
  color: null,
  titleSource: 'user',
  orgId: null,
  trashed: false,
  createdAt: 1,
  updatedAt: 1,
}
const at = (id: string, x: number, y: number) => ({ ...widgetFromWidgetFile(file, { width: 200, height: 200 }), id, x, y })

test('a widget grows with its text, but not over what stands below it', () => {
  const [own, beside, below] = [at('own', 0, 0), at('beside', 220, 250), at('below', 100, 300)]
  expect(heightAbove(own, [own, beside, below])).toBe(284)
  expect(heightAbove(own, [own, beside])).toBe(Number.POSITIVE_INFINITY)
  expect([neededHeight(200, 500, 180, 284), neededHeight(200, 500, 180, 184), neededHeight(200, 182, 180)]).toEqual([284, null, null])
})
