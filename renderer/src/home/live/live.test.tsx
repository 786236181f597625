import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Node } from '../../../../shared/records/node.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { isOpenHere } from '../../lib/drafts.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { cardForKind } from '../grid/useDropOnGrid.ts'
import { DeskObjectEmbed } from './DeskObjectEmbed.tsx'
import DeskObjectPicker from './DeskObjectPicker.tsx'
import { DocumentEmbed } from './DocumentEmbed.tsx'
import { PinnedPageEmbed } from './PinnedPageEmbed.tsx'

const widget = (id: string, kind: string, title: string) =>
  ({ id, kind, title, taskId: 'd', content: '', zIndex: 0, archived: false }) as Widget
beforeEach(() => {
  answerCalls({
    widgets: {
      get: (id) => (id === 'note' ? widget('note', 'kind-of-tomorrow', 'Ideas') : null),
      listByTask: () => [widget('m', 'minimap', 'The map'), widget('note', 'sticky', 'Ideas')],
    },
    documents: { get: (id) => (id === 'w' ? ({ id, docType: 'widget', title: 'Timer' } as never) : null) },
  })
  useNodeStore.setState({ nodes: [{ id: 'd', kind: 'task', title: 'Studio', archived: false, updatedAt: 0 } as Node], loaded: true })
})
afterEach(cleanup)

test('an object is chosen from its desk, without the minimap', async () => {
  const answer = vi.fn()
  render(<DeskObjectPicker answer={answer} />)
  fireEvent.click(screen.getByText('Studio'))
  fireEvent.click(await screen.findByText('Ideas'))
  expect(answer).toHaveBeenCalledWith({ deskId: 'd', widgetId: 'note', label: 'Ideas' })
  expect(screen.queryByText('The map')).toBeNull()
})

test('a card that is pointed at something else forgets what was gone', async () => {
  const choose = vi.fn()
  const { rerender } = render(<DeskObjectEmbed deskId="d" widgetId="gone" onChoose={choose} />)
  await screen.findByText('Object unavailable')
  fireEvent.click(screen.getByText('Choose another'))
  expect(choose).toHaveBeenCalled()
  rerender(<DeskObjectEmbed deskId="d" widgetId="note" onChoose={choose} />)
  await screen.findByText('Open ↗')
  // Undo has no need to go to its desk.
  expect(isOpenHere('note')).toBe(true)
})

test('a document that is gone or has no editor says so, and only web addresses are opened', async () => {
  const { rerender } = render(<DocumentEmbed documentId="x" documentTitle="Budget" />)
  await screen.findByText('"Budget" is unavailable')
  rerender(<DocumentEmbed documentId="w" documentTitle={null} />)
  await screen.findByText('"Timer" can\'t be edited here')
  rerender(<PinnedPageEmbed url="file:///etc/passwd" />)
  screen.getByText('No page pinned')
})

test.each([
  ['inbox', { widget: 'app-mail' }],
  ['sheet', { widget: 'office-document' }],
  ['sticky', { widget: 'work-widget', make: 'sticky' }],
  ['minimap', 'A minimap arranges a desk, so it only lives on one.'],
])('a dropped %s becomes a card, or says why not', (kind, expected) => expect(cardForKind(kind)).toEqual(expected))
