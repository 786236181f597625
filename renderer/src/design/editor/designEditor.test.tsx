import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { normalizeDesignBody } from '../../../../shared/design/body.ts'
import { DEFAULT_BRAND_KIT } from '../../../../shared/records/document.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import DesignEditor from './DesignEditor.tsx'

afterEach(() => {
  cleanup()
  localStorage.clear()
})

function open() {
  answerCalls({ brand: { get: () => ({ ...DEFAULT_BRAND_KIT, isSet: false }) } })
  const body = normalizeDesignBody({ width: 794, height: 1123 })
  render(<DesignEditor documentId="poster" title="Poster" body={body} onChange={() => {}} />)
}

test('every tab opens, also for a design without layers', () => {
  open()
  for (const name of ['Home', 'Arrange', 'Page', 'Brand']) {
    fireEvent.click(screen.getByRole('tab', { name }))
    screen.getByRole('tab', { name, selected: true })
  }
})

test('keys pressed while nothing has the focus are those of the page', () => {
  open()
  const pages = () => screen.getAllByRole('button', { name: /^Page \d+$/ }).length
  fireEvent.click(screen.getByRole('button', { name: 'Add page' }))
  expect(pages()).toBe(2)
  ;(document.activeElement as HTMLElement).blur()
  expect(fireEvent.keyDown(document.body, { key: 'z', ctrlKey: true })).toBe(false)
  expect(pages()).toBe(1)
})

test('a new size is taken back by the key at once', () => {
  open()
  const size = screen.getByTestId('design-size')
  size.focus()
  fireEvent.click(size)
  fireEvent.click(screen.getByRole('menuitem', { name: /A4 landscape/ }))
  expect(size.textContent).toContain('1123 × 794')
  fireEvent.keyDown(document.activeElement ?? document.body, { key: 'z', ctrlKey: true })
  expect(size.textContent).toContain('794 × 1123')
})

test('a text that is pasted onto the page leaves the keys there, also with its story beside it', async () => {
  open()
  fireEvent.click(screen.getByTestId('design-pane-open-story'))
  const stage = screen.getByTestId('design-stage')
  stage.focus()
  const data = new DataTransfer()
  data.setData('text/plain', Array.from({ length: 9 }, (_, index) => `${index} ${'word '.repeat(60)}`).join('\n\n'))
  fireEvent.paste(stage, { clipboardData: data })
  await screen.findByTestId('design-story-source')
  expect(document.activeElement).toBe(stage)
})
