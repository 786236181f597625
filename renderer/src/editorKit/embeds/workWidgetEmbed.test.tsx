import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import type { WidgetFile } from '../../../../shared/records/widgetFile.ts'
import { widgetFromWidgetFile } from '../../../../shared/widgetFiles.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { isOpenHere } from '../../lib/drafts.ts'
import { tellWidgetChange } from '../../lib/stores/widgetChanges.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { WorkWidgetEmbed } from './WorkWidgetEmbed.tsx'

afterEach(cleanup)

test('a widget that has left its desk is shown as it was last, not as it was when the text was opened', async () => {
  const note = { id: 'note', kind: 'note', taskId: 'desk', title: 'Bulbs', content: 'Tulips', width: 200, height: 200 } as Widget
  answerCalls({ widgets: { get: () => note }, nodes: { get: () => null } })
  const show = (widgets: Widget[]) => act(async () => useWidgetStore.setState({ widgets }))
  await show([note])
  render(<WorkWidgetEmbed widgetId="note" display="object" />)
  await screen.findByText('Tulips')
  await show([{ ...note, content: 'Tulips and lilies' }])
  await show([])
  expect(await screen.findByText('Tulips and lilies')).toBeTruthy()
  // What is written in it from here on, or undone, comes from no desk.
  await act(async () => tellWidgetChange({ ...note, content: 'Lilies' }, { type: 'updated', isOpen: false }))
  expect(await screen.findByText('Lilies')).toBeTruthy()
})

test('what its desk has forgotten is shown from Files, and follows what is written on a desk', async () => {
  const file = { id: 'file-of-old', kind: 'note', title: 'Bulbs', content: 'Tulips', color: null } as WidgetFile
  answerCalls({ widgets: { get: () => null }, widgetFiles: { get: (id) => (id === file.id ? file : null) } })
  render(
    <>
      <WorkWidgetEmbed widgetId="old" display="object" />
      <WorkWidgetEmbed widgetId="wf:file-of-old" display="object" />
    </>,
  )
  expect(await screen.findAllByText('Tulips')).toHaveLength(2)
  const placed = { ...widgetFromWidgetFile(file), id: 'placed', content: 'Lilies' }
  await act(async () => tellWidgetChange(placed, { type: 'updated', isOpen: true }))
  expect(await screen.findAllByText('Lilies')).toHaveLength(2)
})

test('taking back what was done in a widget opens no desk while its output is seen in a text', async () => {
  const note = { id: 'note', kind: 'note', taskId: 'desk', title: '', content: 'Tulips' } as Widget
  answerCalls({ widgets: { get: () => note }, nodes: { get: () => null } })
  const { unmount } = render(<WorkWidgetEmbed widgetId="note" display="data" />)
  await screen.findByText('Tulips')
  expect(isOpenHere('note')).toBe(true)
  unmount()
  expect(isOpenHere('note')).toBe(false)
})
