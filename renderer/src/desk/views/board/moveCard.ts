// Putting a card into another column changes what the column stands for: its place, its status, its colour or its section.
import type { Widget } from '../../../../../shared/records/widget.ts'
import { useWidgetStore } from '../../../lib/stores/widgets.ts'
import { changeSection } from '../../frame/dropWidget.ts'
import { type BoardConfig, changeBoard, type Grouping } from './boardConfig.ts'
import type { BoardColumn } from './groupBoard.ts'

/** The other groupings follow from the widgets alone. */
export const canMoveCards = (groupBy: Grouping) => ['freeform', 'status', 'color', 'section'].includes(groupBy)

/** `beforeId`: the card it is put above, null for the end. Only the user's own columns have an order. */
export async function moveCard(card: Widget, column: BoardColumn, config: BoardConfig, beforeId: string | null = null): Promise<void> {
  const { update } = useWidgetStore.getState()
  const value = column.value ?? null
  // Put back into its column it stays as it is: a widget without a status stands in the first one, and gets none by that.
  if (config.groupBy !== 'freeform' && column.items.some(({ id }) => id === card.id)) return
  if (config.groupBy === 'status') return card.status === value ? undefined : update(card.id, { status: value })
  if (config.groupBy === 'color') return (card.color ?? null) === value ? undefined : update(card.id, { color: value })
  if (config.groupBy === 'section') return card.parentSectionId === value ? undefined : changeSection(card, value)
  const others = column.items.map(({ id }) => id).filter((id) => id !== card.id)
  const at = beforeId ? others.indexOf(beforeId) : -1
  others.splice(at < 0 ? others.length : at, 0, card.id)
  const order = { ...config.order, ...Object.fromEntries(others.map((id, index) => [id, index])) }
  const assign = { ...config.assign, [card.id]: column.id }
  await changeBoard('Move card', { assign, order })
}
