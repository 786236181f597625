import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { Document } from '../../../../shared/records/document.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { findWidgetKind, type WidgetKindEntry } from '../../lib/widgetKinds.ts'
import { spawnLinkedWidget } from '../menus/spawnWidgets.ts'
import { useDeskViewModeStore } from '../stores/viewMode.ts'
import { addObject } from './addObject.ts'
import { OfficeChooser } from './OfficeChooser.tsx'
import { chooseOfficeDocument, useOfficeChoice } from './officeChoice.ts'

afterEach(cleanup)

test('whoever writes on while asked which document gets a new one, with every letter', async () => {
  const core = answerCalls({
    documents: { list: () => [], create: () => ({ id: 'letter' }) as Document },
    widgets: { create: (draft: object) => ({ id: 'new', createdAt: 0, ...draft }) as Widget },
  })
  useNodeStore.setState({ activeTaskId: 'desk' })
  document.execCommand = (_command, _ui, text = '') => {
    ;(document.activeElement as HTMLTextAreaElement).value += text
    return true
  }
  render(<OfficeChooser />)
  act(() => chooseOfficeDocument({ entry: findWidgetKind('doc') as WidgetKindEntry, x: 0, y: 0 }))
  for (const key of 'Dear') fireEvent.keyDown(document.activeElement ?? document.body, { key })
  await expect.poll(() => core.argsOf('widgets:create').length).toBe(1)
  expect(screen.queryByRole('menu')).toBeNull()
  document.body.insertAdjacentHTML('beforeend', '<div data-widget-id="new"><div data-hosted-document><textarea></textarea></div></div>')
  await expect.poll(() => document.querySelector('textarea')?.value).toBe('Dear')
})

test('in a view that does not show the canvas nobody is asked: a new document opens', async () => {
  const core = answerCalls({
    documents: { list: () => [], create: () => ({ id: 'letter' }) as Document },
    widgets: { create: (draft: object) => ({ id: 'listed', createdAt: 0, ...draft }) as Widget },
  })
  useNodeStore.setState({ activeTaskId: 'desk' })
  useDeskViewModeStore.getState().set('desk', 'list')
  await addObject(findWidgetKind('doc') as WidgetKindEntry)
  expect(core.argsOf('widgets:create').map(([draft]) => (draft as Widget).content)).toEqual(['letter'])
  expect([useOfficeChoice.getState().choice, useWidgetStore.getState().focusedWidgetId]).toEqual([null, 'listed'])
})

test('what is added while another widget is in full view is not covered by it', async () => {
  answerCalls({
    documents: { list: () => [{ id: 'lease', docType: 'doc', title: 'Lease', updatedAt: 1 } as Document] },
    widgets: { create: (draft: object) => ({ id: 'added', createdAt: 0, ...draft }) as Widget },
    widgetLinks: { create: () => null },
  })
  useNodeStore.setState({ activeTaskId: 'desk' })
  useDeskViewModeStore.getState().set('desk', 'canvas')
  const table = { id: 'table', kind: 'table', taskId: 'desk' } as Widget
  render(<OfficeChooser />)
  for (const add of [
    () => addObject(findWidgetKind('sticky') as WidgetKindEntry),
    () => spawnLinkedWidget({ sourceWidgetId: 'table', kind: 'webview', content: 'https://example.org' }),
    async () => {
      act(() => chooseOfficeDocument({ entry: findWidgetKind('doc') as WidgetKindEntry, x: 0, y: 0 }))
      fireEvent.click(await screen.findByText('Lease'))
    },
  ]) {
    useWidgetStore.setState({ widgets: [table], activeWidgetId: null, focusedWidgetId: 'table' })
    await add()
    const shown = () => [useWidgetStore.getState().activeWidgetId, useWidgetStore.getState().focusedWidgetId]
    await expect.poll(shown).toEqual(['added', null])
  }
})

test('the question stands beside the sidebar when the new widget would lie under it', () => {
  answerCalls({ documents: { list: () => [] } })
  useWidgetStore.setState({ dockInset: 260, panX: 260 })
  render(<OfficeChooser />)
  act(() => chooseOfficeDocument({ entry: findWidgetKind('slides') as WidgetKindEntry, x: -500, y: 0 }))
  expect(screen.getByRole('menu').style.left).toBe('268px')
})
