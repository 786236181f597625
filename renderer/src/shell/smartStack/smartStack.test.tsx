import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import OpenSmartStack from './SmartStackDialog.tsx'
import { closeSmartStack, openSmartStack, proposedFor } from './smartStackStore.ts'

let core: FakeCore
const widget = (id: string) =>
  ({ id, taskId: 'd', kind: 'note', title: id, content: '', archived: false, pinned: false, parentSectionId: null }) as Widget
beforeEach(() => {
  core = answerCalls({
    smartStack: { propose: () => ({ ok: true, groups: [{ name: 'Kiln', widgetIds: ['a', 'b'], reason: 'Both fire.' }] }) },
  })
  useNodeStore.setState({ activeTaskId: 'd', nodes: [{ id: 'd', kind: 'task', title: 'Studio', archived: false }] as never })
  useWidgetStore.setState({ deskId: 'd', widgets: ['a', 'b', 'c'].map(widget) })
  render(<OpenSmartStack />)
})
afterEach(() => {
  act(closeSmartStack)
  cleanup()
  proposedFor.clear()
})
const open = () => act(async () => openSmartStack())

test('an unchanged desk is asked about once, and again only on request', async () => {
  await open()
  expect(screen.getByText(/Kiln/)).toBeTruthy()
  expect(screen.queryByText('cached')).toBeNull()
  act(closeSmartStack)
  await open()
  expect(screen.getByText('cached')).toBeTruthy()
  expect(core.argsOf('smartStack:propose')).toEqual([['d']])
  await act(async () => void fireEvent.click(screen.getByLabelText('Generate a fresh proposal')))
  expect(core.argsOf('smartStack:propose')).toHaveLength(2)
})

test('the shown groups stay while the desk changes under them', async () => {
  await open()
  await act(async () => useWidgetStore.setState({ widgets: [widget('a')] }))
  expect(screen.getByText(/Kiln/)).toBeTruthy()
  expect(core.argsOf('smartStack:propose')).toHaveLength(1)
})

test('without a key it says where to paste one', async () => {
  core.answer({ smartStack: { propose: () => ({ ok: false, error: 'No Anthropic API key set.', needsApiKey: true }) } })
  await open()
  expect(screen.getByRole('alert').textContent).toContain('Settings → AI · API keys')
})
