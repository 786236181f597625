import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
import type { Template } from '../../../../shared/records/desk.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { previewOf } from './choice.ts'
import { SaveAsTemplateDialog } from './SaveAsTemplateDialog.tsx'

afterEach(cleanup)
const widget = (id: string, more: Partial<Widget> = {}) =>
  ({ id, taskId: 'd', kind: 'note', title: id, content: '', archived: false, parentSectionId: null, ...more }) as Widget

test('a section brings along what is in it, and each keeps its own tick', async () => {
  const core = answerCalls({ templates: { createFromTask: (_, name) => ({ id: 't', name }) as Template } })
  const widgets = [widget('Loose'), widget('Inside', { parentSectionId: 's' }), widget('s', { kind: 'section', title: 'Group' })]
  useWidgetStore.setState({ deskId: 'd', widgets: [...widgets, widget('Parked', { archived: true })] })
  const onSaved = vi.fn()
  render(<SaveAsTemplateDialog desk={{ id: 'd', title: 'Studio' }} onSaved={onSaved} onClose={() => {}} />)
  const box = (name: string) => screen.getByRole<HTMLInputElement>('checkbox', { name: new RegExp(name) })
  expect(screen.getAllByRole('checkbox').map((one) => one.closest('label')?.querySelector('b')?.textContent)).toEqual([
    ...['Group', 'Inside', 'Loose'],
  ])
  fireEvent.click(screen.getByText('None'))
  fireEvent.click(box('Group'))
  expect([box('Inside').checked, box('Inside').disabled]).toEqual([true, true])
  screen.getByText('What to include (2 of 3)')
  fireEvent.click(box('Group'))
  expect([box('Inside').checked, box('Inside').disabled]).toEqual([false, false])
  fireEvent.click(box('Loose'))
  await act(async () => void fireEvent.click(screen.getByText('Save template')))
  expect(core.argsOf('templates:createFromTask')).toEqual([['d', 'Studio template', undefined, ['Loose']]])
  expect(onSaved).toHaveBeenCalledWith('t')
})

test.each([
  [{ kind: 'webview', content: 'https://example.org/a' }, 'https://example.org/a'],
  [{ content: ' Doors \n at 11 ' }, 'Doors at 11'],
  [{ title: 'Ask Ines', content: 'Ask Ines\nfor chairs' }, 'for chairs'],
  [{ title: 'Bleed the radiators', content: '[x] Bleed the **radiators**\n[ ] 2 right' }, '2 right'],
  [{ kind: 'page', content: '<p>Come on <b>Saturday</b></p>' }, 'Come on Saturday'],
  [{ content: '{"state":"idle"}' }, ''],
  [{ kind: 'contacts' }, 'Begins without people'],
  [{ kind: 'task-list', content: '{"scope":"own","items":[]}' }, ''],
  [{ kind: 'doc', content: '7649b661-9aca-48ec-a819-0898850b6ad8' }, ''],
  [{ kind: 'image', content: 'zv-file://7649b661-9aca-48ec-a819-0898850b6ad8' }, ''],
])('%j is told as "%s"', (more, text) => expect(previewOf(widget('a', more))).toBe(text))
