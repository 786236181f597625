import { cleanup, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { afterEach, expect, test, vi } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../api/fakeApi.ts'
import { bodyOfKind } from '../widgetBodies.ts'
import { WidgetBody } from './WidgetBody.tsx'

afterEach(cleanup)

let isBroken = true
function Body() {
  if (isBroken) throw new Error('No such shelf')
  return 'All well'
}

test('a widget that fails keeps the line by which it is moved, is reported, and can be tried again', async () => {
  const core = answerCalls({ crash: { report: () => {} } })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  Object.assign(bodyOfKind('note') ?? {}, { component: Body })
  const { container } = render(<WidgetBody widget={{ id: 'w1', kind: 'note', title: 'Kiln', content: 'x' } as Widget} />)
  expect(screen.getByRole('alert').textContent).toMatch(/This Note hit a problem/)
  expect(container.querySelector('[data-widget-header]')?.textContent).toMatch(/Kiln/)
  expect(core.argsOf('crash:report')).toMatchObject([[{ kind: 'widget-error', message: 'No such shelf', context: 'Note (w1)' }]])
  isBroken = false
  await userEvent.setup().click(screen.getByRole('button', { name: /Retry/ }))
  expect(container.textContent).toBe('All well')
})
