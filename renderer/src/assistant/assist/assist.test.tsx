import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import AiAssist from './AiAssist.tsx'
import { useAiAssistStore } from './assistStore.ts'

afterEach(cleanup)
const press = (name: string) =>
  act(async () => {
    fireEvent.click(screen.getByRole('button', { name }))
    await new Promise((done) => setTimeout(done, 30))
  })

test('a marked passage is exchanged as it stands, once the user has seen the result', async () => {
  const widget = { id: 'w', kind: 'note', title: '', content: 'Tea at noon, tea at five.', taskId: 'd', archived: false }
  const written: unknown[] = []
  const core = answerCalls({
    localAi: { getStatus: () => null as never },
    ai: { transformText: () => ({ ok: true, result: 'Tee $& ' }) },
    widgetFiles: { get: () => null },
    widgets: {
      update(_, patch) {
        written.push(patch)
        return { ...widget, ...patch } as never
      },
      get: () => widget as never,
    },
  })
  useWidgetStore.setState({ deskId: 'd', widgets: [widget as never] })
  render(<AiAssist />)
  const request = { label: 'Translate', instruction: 'Into German', text: 'Tea at', widgetId: 'w', widgetKind: 'note' }
  await act(async () => useAiAssistStore.getState().start({ ...request, awaitsInput: true }))
  expect(core.argsOf('ai:transformText')).toHaveLength(0)
  await press('Run')
  expect(screen.getByTestId('ai-assist-result').textContent).toBe('Tee $& ')
  expect(written).toEqual([])
  await press('Apply')
  await vi.waitFor(() => expect(screen.queryByTestId('ai-assist')).toBeNull(), 20_000)
  expect(written).toEqual([{ content: 'Tee $&  noon, tea at five.' }])
})
