import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import type { TableColumn } from '../../../../shared/records/table.ts'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { flushDrafts } from '../../lib/drafts.ts'
import { useTableStore } from '../../lib/stores/tables.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { currentStep, useUndoStore } from '../../lib/undo/undo.ts'
import { FieldEditor } from './FieldEditor.tsx'
import FieldWidget from './FieldWidget.tsx'
import { readField } from './fieldContent.ts'
import { OptionListEditor } from './options.tsx'

afterEach(cleanup)

/** A field over a value that takes what is committed, as a table does. */
function Host({ def, first, commits, typed }: { def: TableColumn; first: unknown; commits: unknown[]; typed?: string }) {
  const [value, setValue] = useState(first)
  const commit = (next: unknown) => {
    commits.push(next)
    setValue(next)
  }
  const isCell = typed !== undefined
  return <FieldEditor def={def} value={value} variant={isCell ? 'cell' : 'widget'} autoFocus={isCell} typed={typed} onCommit={commit} />
}
function show(type: TableColumn['type'], first: unknown, config: TableColumn['config'] = {}) {
  const commits: unknown[] = []
  render(<Host def={{ id: 'f', type, label: 'Field', config }} first={first} commits={commits} />)
  return commits
}

test('a number is stored when the field is left, and only when it is one', async () => {
  const user = userEvent.setup()
  const commits = show('number', 12)
  const field = screen.getByRole('textbox')
  await user.type(field, ' kg{Tab}')
  expect([commits, (field as HTMLInputElement).value, field.getAttribute('aria-invalid')]).toEqual([[], '12 kg', 'true'])
  await user.clear(field)
  await user.tab()
  await user.type(field, '1,200{Enter}')
  expect(commits).toEqual([null, 1200])
})

test('text is kept when its field goes away before it is left; Escape gives up a line, and no longer text', async () => {
  const user = userEvent.setup()
  const commits = show('text-long', 'old')
  await user.type(screen.getByRole('textbox'), ' and new{Escape}')
  cleanup()
  expect(commits).toEqual(['old and new'])
  const others = show('text-short', 'old')
  await user.type(screen.getByRole('textbox'), 'x{Escape}{Tab}')
  expect(others).toEqual([])
})

test('what somebody else writes in the field meanwhile stands beside the words that are being typed', async () => {
  const def = { id: 'f', type: 'text-short' as const, label: 'Field', config: {} }
  const editor = (value: string) => <FieldEditor def={def} value={value} variant="cell" onCommit={() => {}} />
  const { rerender } = render(editor('Cakes'))
  await userEvent.setup().type(screen.getByRole('textbox'), ' and tea')
  rerender(editor('Home-made Cakes'))
  expect(screen.getByRole<HTMLInputElement>('textbox').value).toBe('Home-made Cakes and tea')
})

test('Escape takes back one’s own words, and not what somebody else has written in the cell meanwhile', async () => {
  const user = userEvent.setup()
  const commits: unknown[] = []
  const def = { id: 'f', type: 'text-short' as const, label: 'Field', config: {} }
  const editor = (value: string) => <FieldEditor def={def} value={value} variant="cell" onCommit={(text) => commits.push(text)} />
  const { rerender } = render(editor('Cakes'))
  await user.type(screen.getByRole('textbox'), ' and tea')
  rerender(editor('Home-made Cakes'))
  await user.keyboard('{Escape}')
  expect([screen.getByRole<HTMLInputElement>('textbox').value, commits.at(-1) ?? 'Home-made Cakes']).toEqual(
    Array(2).fill('Home-made Cakes'),
  )
})

test.each([
  ['', 'bring aprons'],
  ['Ida Moss', 'Ida Moss bring aprons'],
])('a sentence that is begun in an empty cell stays whole when its row is somebody else’s, who wrote "%s" there', async (theirs, whole) => {
  const user = userEvent.setup()
  const commits: unknown[] = []
  const def = { id: 'f', type: 'text-short' as const, label: 'Field', config: {} }
  const editor = (value: string) => <FieldEditor def={def} value={value} variant="cell" onCommit={(text) => commits.push(text)} />
  const { rerender } = render(editor(''))
  const show = (...values: string[]) => values.forEach((value) => void rerender(editor(value)))
  await user.type(screen.getByRole('textbox'), 'bring')
  await expect.poll(() => commits).toEqual(['bring'])
  show('bring', theirs)
  await user.type(screen.getByRole('textbox'), ' aprons')
  await expect.poll(() => commits).toEqual(['bring', whole])
  show(whole, theirs)
  await user.tab()
  expect([commits.length, screen.getByRole<HTMLInputElement>('textbox').value]).toEqual([2, theirs])
})

test('a year that is still being typed is not stored', () => {
  const commits = show('date', null)
  const field = screen.getByLabelText('Field')
  for (const value of ['0002-03-01', '0202-03-01', '2026-03-01']) fireEvent.change(field, { target: { value } })
  expect(commits).toEqual([Date.UTC(2026, 2, 1)])
})

test('the days that a date goes through while it is typed are one step of Undo, until the field is entered anew', () => {
  const steps: unknown[] = []
  const def = { id: 'f', type: 'date' as const, label: 'Field', config: {} }
  render(<FieldEditor def={def} value={0} variant="cell" onCommit={() => steps.push(currentStep())} />)
  const field = screen.getByLabelText('Field')
  const type = (value: string) => fireEvent.change(field, { target: { value } })
  fireEvent.focus(field)
  type('2026-07-14')
  type('2026-07-04')
  fireEvent.focus(field)
  type('2026-08-04')
  expect(steps.map((step) => steps.indexOf(step))).toEqual([0, 0, 2])
  expect(steps).not.toContain(undefined)
})

test('a date that is emptied part by part is gone with its last part', () => {
  const commits = show('date', Date.UTC(2026, 2, 1))
  const field = screen.getByLabelText<HTMLInputElement>('Field')
  let isPartial = true
  Object.defineProperty(field, 'validity', { get: () => ({ badInput: isPartial }) })
  fireEvent.change(field, { target: { value: '' } })
  expect(commits).toEqual([])
  isPartial = false
  fireEvent.keyUp(field)
  expect(commits).toEqual([null])
})

test('a choice that is gone shows as none, and can be cleared', async () => {
  const user = userEvent.setup()
  const commits = show('single-select', 'gone', { options: [{ id: 'o1', label: 'Now' }] })
  const button = screen.getByRole('button', { name: 'Field: none' })
  await user.click(button)
  await user.click(screen.getByRole('menuitemcheckbox', { name: '(none)' }))
  await user.click(button)
  await user.click(screen.getByRole('menuitemcheckbox', { name: 'Now' }))
  expect([commits, screen.queryByRole('menu')]).toEqual([[null, 'o1'], null])
})

test.each([
  ['Orchard{Enter}', ['a']],
  ['Roof{Enter}', ['c']],
  ['Roof 2{Enter}', ['d']],
  ['rr{Enter}', ['d']],
  ['Roof 2{Tab}', ['d']],
  ['Roof{ArrowUp}{Tab}', []],
])('the name of an option that is typed in its list chooses it: %s', async (typed, chosen) => {
  const user = userEvent.setup()
  const options = ['Orchard', 'Forest', 'Roof', 'Roof 2'].map((label, at) => ({ id: 'abcd'.charAt(at), label }))
  const commits = show('single-select', null, { options })
  await user.click(screen.getByRole('button', { name: 'Field: none' }))
  await user.keyboard(typed)
  expect(commits).toEqual(chosen)
})

test('a choice that was reached by the Tab key takes the name of an option without being opened first', async () => {
  const user = userEvent.setup()
  const options = ['City', 'E-Bike'].map((label) => ({ id: label, label }))
  const commits = show('single-select', 'City', { options })
  await user.keyboard('{Tab}e-b{Enter}')
  expect([commits, screen.queryByRole('menu')]).toEqual([['E-Bike'], null])
})

test.each([
  ['no options', [], 'Pear{Enter}', ['Pear']],
  ['no such option', ['Plum'], 'Pe{Tab}', ['Pe']],
  ['one that exists', ['Plum'], 'Pear{Backspace>4/}plum{Enter}', ['a']],
  ['taken back', [], 'Pear{Escape}', []],
])('a word typed in the list of a choice becomes an option: %s', async (_case, labels, typed, expected) => {
  const user = userEvent.setup()
  const options = labels.map((label) => ({ id: 'a', label }))
  const chosen: unknown[] = []
  const def = { id: 'f', type: 'single-select' as const, label: 'Field', config: { options } }
  const commit = (value: unknown, added?: { label: string }) => chosen.push(added?.label ?? value)
  render(<FieldEditor def={def} value={null} variant="cell" takesOptions onCommit={commit} />)
  await user.click(screen.getByRole('button', { name: 'Field: none' }))
  await user.keyboard(typed)
  expect(chosen).toEqual(expected)
})

test.each([
  ['{Tab}', [], [['t']]],
  ['{Tab}', ['t'], []],
  ['{Enter}', ['t'], []],
  ['{Backspace}{ArrowUp}{ArrowDown}{ArrowUp}{Enter}', ['t'], [['t', 'p']]],
])('a name that is typed into a list of several is chosen, and never taken away: %s with %j', async (key, first, expected) => {
  const options = [
    { id: 'p', label: 'Pruning' },
    { id: 't', label: 'Tractor' },
  ]
  const commits: unknown[] = []
  const def = { id: 'f', type: 'multi-select' as const, label: 'Field', config: { options } }
  render(<button type="button">Cell</button>)
  screen.getByText('Cell').focus()
  render(<FieldEditor def={def} value={first} variant="cell" autoFocus typed="T" onCommit={(value) => commits.push(value)} />)
  await userEvent.setup().keyboard(`ractor${key}`)
  expect(commits).toEqual(expected)
})

test('names typed one after the other into a list of several are chosen each for itself', async () => {
  const user = userEvent.setup()
  const options = ['Basic', 'Radio', 'Pump'].map((label) => ({ id: label, label }))
  const commits = show('multi-select', [], { options })
  await user.click(screen.getByRole('button', { name: 'Field: none' }))
  await user.keyboard('Basic{Enter}Radio{Enter}')
  expect(commits).toEqual([['Basic'], ['Basic', 'Radio']])
})

/** A cell whose column takes new options, opened by the first letter of one. */
function NamingCell({ commits, onDone }: { commits: unknown[]; onDone: () => void }) {
  const [options, setOptions] = useState([{ id: 'b', label: 'Basic' }])
  const [value, setValue] = useState<unknown>([])
  const commit = (next: unknown, added?: { id: string; label: string }) => {
    const known = added ? [...options, added] : options
    commits.push((next as string[]).map((id) => known.find((option) => option.id === id)?.label))
    setOptions(known)
    setValue(next)
  }
  const def = { id: 'f', type: 'multi-select' as const, label: 'Field', config: { options } }
  return <FieldEditor def={def} value={value} variant="cell" autoFocus typed="P" takesOptions onCommit={commit} onDone={onDone} />
}

test('a name that is new to a list of several leaves it open for the next one, as a known name does', async () => {
  const commits: unknown[] = []
  const done = vi.fn()
  render(<NamingCell commits={commits} onDone={done} />)
  const user = userEvent.setup()
  await user.keyboard('ump{Enter}Basic{Enter}Radio{Enter}')
  expect([commits.at(-1), done.mock.calls.length]).toEqual([['Pump', 'Basic', 'Radio'], 0])
  await user.keyboard('{Enter}')
  expect([commits.length, done.mock.calls.length]).toEqual([3, 1])
})

test('links to rows that are gone stay in the value, and an empty row is none to link to', async () => {
  const row = (id: string, name: string) => ({ id, tableId: 't', cells: { n: name }, sortOrder: 0, createdAt: 0, updatedAt: 0 })
  const schema = { columns: [{ id: 'n', type: 'text-short' as const, label: 'Name', config: {} }] }
  answerCalls({
    tables: {
      get: () => ({ id: 't', taskId: null, title: 'People', schema, createdAt: 0, updatedAt: 0 }),
      listRows: () => [row('r1', 'Maya'), row('r2', 'Noor'), row('r3', '')],
    },
  })
  const user = userEvent.setup()
  const commits = show('relation', ['gone'], { tableId: 't' })
  await user.click(await screen.findByRole('button', { name: /link/ }))
  await user.click(screen.getByRole('menuitem', { name: 'Maya' }))
  await user.click(screen.getByRole('menuitem', { name: 'Noor' }))
  expect([commits.at(-1), screen.getByText('All rows linked.').textContent]).toEqual([['gone', 'r1', 'r2'], 'All rows linked.'])
})

test.each([2, 20])('names typed into a column of links are linked, others are not taken for them: %d further records', async (more) => {
  const names = ['Maya', 'Noor', ...Array.from({ length: more }, (_, at) => `Zoe ${at}`)]
  const rows = names.map((n) => ({ id: n, tableId: 'p', cells: { n }, sortOrder: 0, createdAt: 0, updatedAt: 0 }))
  const schema = { columns: [{ id: 'n', type: 'text-short' as const, label: 'Name', config: {} }] }
  const table = { id: 'p', taskId: null, title: 'People', schema, createdAt: 0, updatedAt: 0 }
  useTableStore.setState({ tables: { p: table }, rows: { p: rows } })
  const def = { id: 'f', type: 'relation' as const, label: 'Field', config: { tableId: 'p' } }
  const write = async (keys: string) => {
    const commits: unknown[] = []
    const { unmount } = render(<Host def={def} first={[]} commits={commits} typed={keys[0] ?? ''} />)
    await userEvent.setup().keyboard(keys.slice(1))
    unmount()
    return commits.at(-1)
  }
  expect([await write('Maya{Tab}'), await write('Maya{Enter}Noor{Tab}'), await write('Mira{Enter}'), await write('Mira{Tab}')]).toEqual([
    ['Maya'],
    ['Maya', 'Noor'],
    undefined,
    undefined,
  ])
})

test('lines that were imported into a short text stay apart when it is written on', async () => {
  const commits = show('text-short', 'Jetty 2\nKiel')
  await userEvent.setup().type(screen.getByRole('textbox'), '!{Tab}')
  expect(commits).toEqual(['Jetty 2\nKiel!'])
})

test('Enter after the last record was linked links no further one, and a long list tells of those it leaves out', async () => {
  const rows = Array.from({ length: 150 }, (_, at) => ({
    id: `r${at}`,
    tableId: 'm',
    cells: { n: `Rower ${at}` },
    sortOrder: at,
    createdAt: 0,
    updatedAt: 0,
  }))
  const schema = { columns: [{ id: 'n', type: 'text-short' as const, label: 'Name', config: {} }] }
  useTableStore.setState({
    tables: { m: { id: 'm', taskId: null, title: 'Members', schema, createdAt: 0, updatedAt: 0 } },
    rows: { m: rows },
  })
  const commits: unknown[] = []
  render(<Host def={{ id: 'f', type: 'relation', label: 'Crew', config: { tableId: 'm' } }} first={[]} commits={commits} typed="" />)
  screen.getByText('50 more: type to find them.')
  await userEvent.setup().keyboard('Rower 140{Enter}{Enter}')
  expect([commits, screen.queryByRole('menu')]).toEqual([[['r140']], null])
})

test('a field of a later version is kept, not offered to be made anew', () => {
  const stored = { def: { id: 'f1', type: 'colour-wheel', label: 'Glaze', config: { depth: 2 } }, value: [1] }
  expect(readField(JSON.stringify(stored))).toEqual(stored)
})

test('a field that was named before its type was chosen keeps the name', async () => {
  const widget = { id: 'w', kind: 'field', title: 'Deadline', content: '', syncGroupId: null } as Widget
  const core = answerCalls({ widgets: { get: () => widget, update: (_id, patch) => ({ ...widget, ...patch }) } })
  useWidgetStore.setState({ deskId: 'desk', widgets: [widget] })
  render(<FieldWidget widget={widget} />)
  fireEvent.click(screen.getByRole('button', { name: 'Date' }))
  expect(screen.getByLabelText<HTMLInputElement>('Field label').value).toBe('Deadline')
  await expect.poll(() => core.argsOf('widgets:update').length).toBeGreaterThan(0)
  expect(core.argsOf('widgets:update').at(-1)?.[1]).toMatchObject({ content: expect.stringContaining('"label":"Deadline"') })
})

test('an option that was typed is there although nobody pressed “Add”', async () => {
  const onChange = vi.fn()
  render(<OptionListEditor id="f1" options={[]} onChange={onChange} />)
  const field = screen.getByLabelText('New option')
  await userEvent.type(field, 'Pl')
  // Another window comes to the front: the word goes on afterwards.
  fireEvent.blur(field)
  await userEvent.type(field, 'um{Tab}')
  expect(onChange.mock.calls).toEqual([[[expect.objectContaining({ label: 'Plum' })]]])
})

test('a new name and an option that was taken out of a field are taken back, each by itself', async () => {
  const def = { id: 'f1', type: 'single-select', label: 'Fruit', config: { options: [{ id: 'a', label: 'Plum' }] } }
  const field = (content: string) => ({ id: 'w', kind: 'field', title: 'Fruit', content, syncGroupId: null }) as Widget
  const widget = field(JSON.stringify({ def, value: 'a' }))
  answerCalls({ widgets: { get: () => widget, update: (_id, { content = '' }) => field(content) } })
  useWidgetStore.setState({ deskId: 'desk', widgets: [widget] })
  useUndoStore.getState().clear()
  render(<FieldWidget widget={widget} />)
  fireEvent.click(screen.getByRole('button', { name: 'Remove' }))
  fireEvent.change(screen.getByLabelText('Field label'), { target: { value: 'Fruits' } })
  const stored = () => readField(useWidgetStore.getState().widgets[0]?.content ?? '')
  await useUndoStore.getState().undo()
  expect(stored().def).toEqual({ ...def, config: { options: [] } })
  await useUndoStore.getState().undo()
  expect(stored()).toEqual({ def, value: 'a' })
})

test('what came into a field while it was being named stays when the name is taken back', async () => {
  const def = { id: 'f', type: 'text' as const, label: 'Text', config: {} }
  const widget = { id: 'w', taskId: 't', kind: 'field', title: '', content: JSON.stringify({ def, value: null }) } as Widget
  const stored = () => useWidgetStore.getState().widgets[0] as Widget
  useWidgetStore.setState({ widgets: [widget] })
  answerCalls({ widgets: { update: async (_, patch) => ({ ...stored(), ...patch }) as Widget } })
  const { rerender } = render(<FieldWidget widget={widget} />)
  const name = screen.getByLabelText('Field label')
  name.focus()
  fireEvent.change(name, { target: { value: 'Co' } })
  await flushDrafts()
  const content = JSON.stringify({ ...readField(stored().content), value: 'Theirs' })
  useWidgetStore.setState({ widgets: [{ ...stored(), content }] })
  rerender(<FieldWidget widget={stored()} />)
  fireEvent.change(name, { target: { value: 'Cost' } })
  await flushDrafts()
  for (const label of ['Co', 'Text']) {
    await useUndoStore.getState().undo()
    expect(readField(stored().content)).toMatchObject({ def: { label }, value: 'Theirs' })
    rerender(<FieldWidget widget={stored()} />)
  }
})
