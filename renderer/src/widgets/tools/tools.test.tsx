import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import type { ComponentType } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Node } from '../../../../shared/records/node.ts'
import type { Widget, WidgetLink } from '../../../../shared/records/widget.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../lib/stores/wires.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import type { WidgetBodyProps } from '../../lib/widgetBodies.ts'
import CalculatorWidget from './CalculatorWidget.tsx'
import { describeHex } from './ColorWidget.tsx'
import { evaluateCalcExpression, formatCalcResult, plainExpression, resultOf } from './calculate.ts'
import ImageWidget from './ImageWidget.tsx'
import PortalWidget from './PortalWidget.tsx'
import TimerWidget from './TimerWidget.tsx'
import { clockText } from './timer.ts'
import WebhookWidget from './WebhookWidget.tsx'

const tones = vi.hoisted(() => ({ playTone: vi.fn(), playSuccessChime: vi.fn() }))
vi.mock('../../lib/sound/sounds.ts', async (real) => ({ ...(await real<object>()), ...tones }))

let core: FakeCore
beforeEach(() => {
  vi.useFakeTimers({ now: 1_000_000 })
  vi.clearAllMocks()
  core = answerCalls({
    snapshots: { create: () => null as never },
    widgets: { update: (id, patch) => ({ ...widgetNow(), id, ...patch }) as Widget, listByTask: () => [] },
  })
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

const widgetNow = () => useWidgetStore.getState().widgets[0] as Widget
/** The body as its frame shows it: drawn anew whenever the store has changed. */
function show(Body: ComponentType<WidgetBodyProps>, kind: string, content: string) {
  useWidgetStore.setState({ widgets: [{ id: 'w', taskId: 'desk', kind, content, title: '' } as Widget] })
  const Shown = () => {
    const widget = useWidgetStore(({ widgets }) => widgets[0])
    return widget ? <Body widget={widget} /> : null
  }
  render(<Shown />)
}
const press = (text: string) => act(async () => void fireEvent.click(screen.getByText(text)))
async function wait(ms: number) {
  for (let gone = 0; gone < ms; gone += 250) await act(() => vi.advanceTimersByTimeAsync(250))
}

test.each([
  ['2+3*4', '14'],
  ['(1+2)*3', '9'],
  ['--2', '2'],
  ['-2*-3', '6'],
  ['7%4', '3'],
  ['0.1 + 0.2', '0.3'],
  ['1/0', 'err'],
  ['1+', 'err'],
  ['.', 'err'],
  ['1 2', 'err'],
  ['alert(1)', 'err'],
])('%s is %s', (text, result) => expect(formatCalcResult(evaluateCalcExpression(text))).toBe(result))

test('a comma parts decimals or thousands, as the region has it', () => {
  const [german, english] = [true, false].map((decimalComma) => plainExpression('1,5 × 1,200 − 2.5', { decimalComma, monthFirst: false }))
  expect([german, english]).toEqual(['1.5 * 1.2 - 2.5', '1.5 * 1200 - 2.5'])
})

test.each([
  ['1.250 + 1', true, '1251'],
  ['1.250,50 * 2', true, '2501'],
  ['1,2 + 0,034', true, '1,234'],
  ['1,234 + 1', true, '2,234'],
  [',5 + 5,', true, '5,5'],
  ['1.250 + 1', false, '2.25'],
  ['0.0000001 * 10000000', false, '1'],
  ['3,5e-8 * 2', true, '7e-8'],
])('%s with a comma before decimals (%s) is %s', (text, decimalComma, result) =>
  expect(resultOf(text, { decimalComma, monthFirst: false })).toBe(result),
)

test('brackets without an end are no value', () => expect(evaluateCalcExpression('('.repeat(50_000))).toBeNull())

test('"=" is the key that works it out, typed or pasted', () => {
  show(CalculatorWidget, 'calculator', '12*4')
  const field = screen.getByRole('textbox') as HTMLInputElement
  fireEvent.keyDown(field, { key: '=' })
  expect(field.value).toBe('48')
  fireEvent.change(field, { target: { value: '7*6=' } })
  expect(screen.getByRole('status').textContent).toBe('42')
})

test('a figure behind a total begins the next sum, typed or pressed, and a sign goes on with it', () => {
  show(CalculatorWidget, 'calculator', '80+6.5')
  const field = screen.getByRole('textbox') as HTMLInputElement
  const typed = (text: string) => {
    fireEvent.keyDown(field, { key: 'Enter' })
    for (const letter of text) fireEvent.change(field, { target: { value: field.value + letter } })
    return field.value
  }
  expect([typed('40*2'), typed('+5')]).toEqual(['40*2', '80+5'])
  for (const name of ['Equals', '7']) fireEvent.click(screen.getByRole('button', { name }))
  expect(field.value).toBe('7')
  // Pasted over a total, or after it was cleared, it is the whole number.
  for (const leave of [() => field.select(), () => fireEvent.click(screen.getByRole('button', { name: 'Clear' }))]) {
    fireEvent.keyDown(field, { key: 'Enter' })
    leave()
    fireEvent.paste(field)
    fireEvent.change(field, { target: { value: '7250' } })
    expect(field.value).toBe('7250')
    fireEvent.change(field, { target: { value: '7' } })
  }
})

test('who has pressed a key of the calculator types on in the sum', async () => {
  show(CalculatorWidget, 'calculator', '')
  const key = screen.getByRole('button', { name: '7' })
  expect(fireEvent.mouseDown(key)).toBe(false)
  expect(document.activeElement).toBe(screen.getByRole('textbox'))
})

test('colours and clocks read well', () => {
  expect([describeHex('#fbbf24'), describeHex('xyz')]).toEqual(['rgb(251, 191, 36)', null])
  expect([3909, 1500, 6.2].map(clockText)).toEqual(['1:05:09', '25:00', '0:07'])
})

test('a timer pauses, goes on without repeating its tones, and ends once', async () => {
  show(TimerWidget, 'timer', '{"targetSec":32}')
  await press('Start')
  await wait(20_500)
  expect(tones.playTone).toHaveBeenCalledTimes(1)
  await press('Pause')
  await wait(60_000)
  await press('Resume')
  await wait(2000)
  expect(tones.playTone.mock.calls.map(([tone]) => tone)).toEqual([660, 760])
  await wait(12_000)
  expect(tones.playSuccessChime).toHaveBeenCalledTimes(1)
  expect(JSON.parse(widgetNow().content)).toEqual({ targetSec: 32, elapsedSec: 32, state: 'done', startedAt: null })
})

test('the minutes and seconds of a timer are typed one after the other', async () => {
  show(TimerWidget, 'timer', '{"targetSec":1500}')
  const [minutes, seconds] = screen.getAllByRole('spinbutton') as [HTMLElement, HTMLElement]
  minutes.focus()
  fireEvent.change(minutes, { target: { value: '0' } })
  await act(async () => seconds.focus())
  expect(document.activeElement).toBe(seconds)
  fireEvent.change(seconds, { target: { value: '45' } })
  await act(async () => seconds.blur())
  expect(JSON.parse(widgetNow().content)).toMatchObject({ targetSec: 45, state: 'idle' })
})

test('a timer that ended while nobody looked ends silently', async () => {
  show(TimerWidget, 'timer', JSON.stringify({ targetSec: 60, elapsedSec: 0, state: 'running', startedAt: 5 }))
  await wait(300)
  expect([tones.playSuccessChime.mock.calls.length, JSON.parse(widgetNow().content).state]).toEqual([0, 'done'])
})

test('a linked picture is kept, unless another one was chosen meanwhile', async () => {
  let store: (answer: never) => void = () => {}
  core.answer({
    files: {
      ingestUrl: () =>
        new Promise<never>((done) => {
          store = done
        }),
    },
  })
  show(ImageWidget, 'image', 'https://x.org/a.png')
  // Its server would hear who looks at this desk.
  expect(document.querySelector('img')).toBeNull()
  await press('Show the picture from x.org')
  await press('edit')
  fireEvent.change(screen.getByLabelText('Image URL'), { target: { value: 'data:image/png;base64,AA' } })
  await press('Load')
  await act(async () => store({ ok: true, file: { id: 'kept' } } as never))
  expect(widgetNow().content).toBe('data:image/png;base64,AA')
  await act(() => useUndoStore.getState().undo())
  expect(widgetNow().content).toBe('https://x.org/a.png')
})

test('a picture that is pasted over another gives it back with Undo', async () => {
  core.answer({ files: { ingestBuffer: () => ({ id: 'new' }) as never } })
  show(ImageWidget, 'image', 'zv-file://old')
  const files = [new File(['x'], 'new.png', { type: 'image/png' })]
  await act(async () => void fireEvent.paste(screen.getByRole('figure'), { clipboardData: { files, types: ['Files'], getData: () => '' } }))
  await vi.waitFor(() => expect(widgetNow().content).toBe('zv-file://new'))
  await act(() => useUndoStore.getState().undo())
  expect(widgetNow().content).toBe('zv-file://old')
})

test('a portal gathers what is wired to it until it is pointed at a desk', async () => {
  useNodeStore.setState({ nodes: [{ id: 'other', kind: 'task', title: 'Garden', archived: false } as Node] })
  useWidgetLinkStore.setState({ links: [{ sourceWidgetId: 'gone', targetWidgetId: 'w' } as WidgetLink] })
  show(PortalWidget, 'portal', '{}')
  screen.getByText('Combines 1 source into one feed:')
  screen.getByText('a source')
  await act(async () => void fireEvent.click(screen.getByLabelText('Point at a desk instead')))
  await press('Garden')
  expect(widgetNow().content).toBe('{"targetTaskId":"other"}')
  screen.getByLabelText('Open Garden')
  const { undo, redo } = useUndoStore.getState()
  await act(undo)
  expect(widgetNow().content).toBe('{}')
  await act(redo)
  screen.getByLabelText('Open Garden')
  useWidgetLinkStore.setState({ links: [] })
})

test('a webhook is tried with what stands in the field', async () => {
  const send = vi.fn(() => ({ ok: true, status: 204, error: null }))
  core.answer({ webhooks: { send } })
  show(WebhookWidget, 'webhook', '')
  await press('Send test')
  screen.getByText('Enter a URL first.')
  fireEvent.change(screen.getByLabelText('Address'), { target: { value: 'https://x.org/hook' } })
  await press('Send test')
  screen.getByText('Sent OK (204)')
  expect(send).toHaveBeenCalledWith(expect.objectContaining({ url: 'https://x.org/hook' }))
  await act(async () => cleanup())
  expect(widgetNow().content).toBe('{"url":"https://x.org/hook"}')
})
