import { expect, test, vi } from 'vitest'
import type { Widget } from '../../../../../shared/records/widget.ts'
import { copyOntoDesk } from '../../../lib/stores/widgetCopies.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { bringSyncedCopy } from './bringCopy.ts'

vi.mock('../../../lib/stores/widgetCopies.ts', () => ({ copyOntoDesk: vi.fn(async () => []), syncGroupOf: async () => 'group' }))

const widget = (id: string, x: number, y: number): Widget =>
  ({ id, kind: 'sticky', x, y, width: 200, height: 200, pinned: false, archived: false, parentSectionId: null }) as Widget

test.each([
  ['free', [widget('a', 900, 900)], { x: 96, y: 96 }],
  ['taken', [widget('a', 60, 60)], { x: 280, y: 96 }],
])('where the usual place is %s, a synced copy covers nothing', async (_, widgets, spot) => {
  useWidgetStore.setState({ widgets })
  await bringSyncedCopy(widget('from', 0, 0), 'desk')
  expect(vi.mocked(copyOntoDesk).mock.lastCall?.[1][0]).toMatchObject(spot)
})
