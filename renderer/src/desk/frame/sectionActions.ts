// Removing a section leaves its widgets on the desk, where they were seen.
import type { Widget } from '../../../../shared/records/widget.ts'
import { childrenOf, normaliseSectionLayout, SECTION_INSET, sectionCells } from '../../lib/deskGeometry/sections.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { tellNotSaved } from './moveWidgets.ts'

/** Each child at its place on the desk, without the section. */
export function freedChildren(section: Widget, widgets: readonly Widget[]) {
  const children = childrenOf(section.id, widgets)
  const cells = sectionCells(children, normaliseSectionLayout(section.layout))
  return children.map((child, index) => {
    const cell = cells[index] ?? child
    const [x, y] = [Math.round(section.x + SECTION_INSET + cell.x), Math.round(section.y + SECTION_INSET + cell.y)]
    return { id: child.id, patch: { parentSectionId: null, x, y } }
  })
}

export async function confirmRemoveSection(id: string): Promise<void> {
  const section = widgetById(id)
  if (!section) return
  const count = childrenOf(id, useWidgetStore.getState().widgets).length
  const title = section.title || 'Section'
  const sure = await askToConfirm({
    title: `Remove section “${title}”?`,
    ...(count && { body: `Its ${count} work ${count === 1 ? 'widget' : 'widgets'} will remain on the canvas.` }),
    confirmLabel: 'Remove section',
    danger: true,
  })
  if (sure) await removeSection(id)
}

/** One step to undo. */
export async function removeSection(id: string): Promise<void> {
  const section = widgetById(id)
  if (!section) return
  const { beginBatch, endBatch } = useUndoStore.getState()
  await flushDrafts()
  beginBatch()
  try {
    const { widgets, updateMany, remove } = useWidgetStore.getState()
    const freed = freedChildren(widgetById(id) ?? section, widgets)
    if (freed.length) await updateMany(freed)
    await remove(id)
  } catch {
    tellNotSaved()
  } finally {
    endBatch(`Remove section “${section.title || 'Section'}”`)
  }
}
