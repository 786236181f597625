import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useState } from 'react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { shortcutOf } from '../../../shared/commands.ts'
import { api } from '../lib/api/index.ts'
import { typeIntoNext } from '../lib/earlyKeys.ts'
import { takeKeysFromFields } from '../lib/shortcuts/keysFromFields.early.ts'
import { useUndoStore } from '../lib/undo/undo.ts'
import { noteWork } from '../lib/undo/workOnDesk.ts'
import { AnchoredPopover } from './bar/AnchoredPopover.tsx'
import { matchesKeys } from './bar/commands.ts'
import { followVisits } from './embeds/stepsInWidget.ts'
import {
  BarColorSwatch,
  BarDropdownMenu,
  BarNumberInput,
  BarSelect,
  BarToggle,
  buildContextRow,
  EmbeddingDocument,
  FloatingPanel,
  foldRibbonTabs,
  groupRailItems,
  OfficeMenuBar,
  type OfficeMenuEntry,
  OfficeShellLayout,
  type RailItem,
  READ_ONLY_REASON,
  RibbonBar,
  SidePaneTabs,
  ToolRail,
  takeKeysFromNowhere,
  useOfficeChromePrefs,
  verbCommand,
} from './index.ts'

beforeEach(() => {
  // Nothing is laid out here; what is in the page counts as shown.
  vi.spyOn(Element.prototype, 'getClientRects').mockReturnValue([{}] as unknown as DOMRectList)
})
afterEach(() => {
  cleanup()
  localStorage.clear()
  vi.restoreAllMocks()
})

const item = (id: string, more: Partial<RailItem<object>> = {}): RailItem<object> => ({
  id,
  label: id,
  icon: 'edit',
  kind: 'tool',
  group: 0,
  order: 0,
  onSelect: () => undefined,
  ...more,
})

test('the rail sorts, stacks flyouts and shows the one used last', () => {
  const items = [
    item('pin', { pinned: true, group: 0 }),
    item('line', { flyout: 'draw', group: 1, order: 2 }),
    item('gone', { hidden: () => true }),
    item('box', { flyout: 'draw', group: 1, order: 1 }),
    item('b', { order: 1 }),
    item('a', { order: 1 }),
  ]
  const shown = (lastUsed: Record<string, string>) => groupRailItems(items, {}, lastUsed).map((entry) => `${entry.key}=${entry.shown.id}`)
  expect(shown({ draw: 'line' })).toEqual(['a=a', 'b=b', 'flyout:draw=line', 'pin=pin'])
  expect(shown({ draw: 'removed' })).toContain('flyout:draw=box')
})

test('a narrow ribbon folds menus first, then tabs from the right, never the active or contextual ones', () => {
  const tabs = ['home', 'insert', 'view', 'picture'].map((id) => ({ id, width: 100, keep: id === 'view' || id === 'picture' }))
  const fold = (available: number) => foldRibbonTabs({ available, menuWidth: 300, chrome: 72, tabs })
  expect(fold(772)).toEqual({ foldMenus: false, folded: [] })
  expect(fold(771)).toEqual({ foldMenus: true, folded: [] })
  expect(fold(500)).toEqual({ foldMenus: true, folded: ['insert'] })
  expect(fold(100)).toEqual({ foldMenus: true, folded: ['home', 'insert'] })
})

test('a number field clamps, restores what is no number, and steps by the arrows', () => {
  const onChange = vi.fn()
  render(<BarNumberInput label="Size" value={12} min={1} max={90} onChange={onChange} />)
  const field = screen.getByRole<HTMLInputElement>('textbox')
  const type = (value: string, key = 'Enter', more = {}) => {
    fireEvent.change(field, { target: { value } })
    fireEvent.keyDown(field, { key, ...more })
  }
  type('0')
  // The value did not change, as with the angle of a path.
  expect(field.value).toBe('12')
  type('abc')
  expect(field.value).toBe('12')
  type('12')
  type('12', 'ArrowUp', { shiftKey: true })
  type('85', 'ArrowUp', { shiftKey: true })
  cleanup()
  // Things of several strengths: none of them is nearly invisible at once.
  render(<BarNumberInput label="Opacity" value={undefined} suffix="%" onChange={onChange} />)
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'ArrowDown' })
  fireEvent.change(screen.getByRole('textbox'), { target: { value: '50 %' } })
  fireEvent.keyDown(screen.getByRole('textbox'), { key: 'Enter' })
  expect(onChange.mock.calls.flat()).toEqual([1, 22, 90, 50])
})

function Angles({ onTurn }: { onTurn: (what: string) => void }) {
  const [angles, setAngles] = useState<Readonly<Record<string, number>>>({ left: 0, right: 0 })
  const [chosen, choose] = useState('left')
  const turn = (angle: number) => {
    onTurn(`${chosen} ${angle}`)
    setAngles({ ...angles, [chosen]: angle })
  }
  return (
    <>
      <BarNumberInput label="Rotation" value={angles[chosen]} onChange={turn} />
      <button
        type="button"
        onPointerDown={() => {
          choose('right')
          // A canvas takes the keyboard at once.
          if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
        }}
      >
        Right
      </button>
      <textarea aria-label="Words" />
    </>
  )
}
test('a figure that is typed belongs to what was chosen then, also when a press beside the field chooses another thing', () => {
  const onTurn = vi.fn()
  render(<Angles onTurn={onTurn} />)
  const field = screen.getByLabelText<HTMLInputElement>('Rotation')
  act(() => field.focus())
  fireEvent.change(field, { target: { value: '30' } })
  fireEvent.pointerDown(screen.getByText('Right'))
  expect(onTurn.mock.calls.flat()).toEqual(['left 30'])
  expect(field.value).toBe('0')
  // Nothing may move from under a press into words: they hear of it when the field is left.
  act(() => field.focus())
  fireEvent.change(field, { target: { value: '45' } })
  fireEvent.pointerDown(screen.getByLabelText('Words'))
  expect(onTurn).toHaveBeenCalledTimes(1)
  act(() => field.blur())
  expect(onTurn.mock.calls.flat()).toEqual(['left 30', 'right 45'])
})

test('a field of the bar leads back to where the hand was before the bar, and Escape keeps nothing of what was typed', () => {
  const onChange = vi.fn()
  const tab = {
    id: 'home',
    label: 'Home',
    render: () => (
      <>
        <BarSelect label="Blend" value="a" options={['a', 'b', 'c'].map((value) => ({ value, label: value }))} onChange={onChange} />
        <BarNumberInput label="Size" value={12} onChange={onChange} />
      </>
    ),
  }
  const bar = <RibbonBar tabs={[tab]} ctx={null} activeTab="home" onTabChange={() => {}} onCollapsedChange={() => {}} testid="bar" />
  render(
    <>
      <button type="button">Work</button>
      {bar}
    </>,
  )
  const work = screen.getByText('Work')
  const use = (field: HTMLElement, value: string, key: string) => {
    work.focus()
    screen.getByRole('tab').focus()
    field.focus()
    fireEvent.change(field, { target: { value } })
    fireEvent.keyDown(field, { key })
    return document.activeElement
  }
  expect(use(screen.getByRole('textbox'), '33', 'Escape')).toBe(work)
  expect(onChange).not.toHaveBeenCalled()
  expect(use(screen.getByRole('textbox'), '34', 'Enter')).toBe(work)
  const list = screen.getByRole('combobox')
  list.focus()
  // With the list closed every arrow key chooses: the next one is still for it.
  for (const value of ['b', 'c']) {
    fireEvent.keyDown(list, { key: 'ArrowDown' })
    fireEvent.change(list, { target: { value } })
    expect(document.activeElement).toBe(list)
  }
  fireEvent.keyDown(list, { key: 'Enter' })
  expect([document.activeElement, onChange.mock.calls.flat()]).toEqual([work, [34, 'b', 'c']])
})

test('F6 leads to the bar, the tools and back to the work, and what is chosen there by keys leaves the keyboard in the work', () => {
  const run = vi.fn(() => document.activeElement?.textContent)
  const menus = [{ id: 'data', label: 'Data', build: () => [{ kind: 'item' as const, label: 'Sort', run }] }]
  const field = <BarNumberInput label="Size" value={12} onChange={vi.fn()} />
  const tab = { id: 'home', label: 'Home', render: () => field }
  const tool = { id: 'table', label: 'Table', icon: 'table', kind: 'action' as const, group: 0, order: 0, onSelect: () => {} }
  const given = { ctx: null, activeTab: 'home', onTabChange: () => {}, onCollapsedChange: () => {}, testid: 'bar' }
  render(
    <OfficeShellLayout
      bar={<RibbonBar tabs={[tab]} menuBar={<OfficeMenuBar menus={menus} testid="menus" />} {...given} />}
      rail={<ToolRail items={[tool]} ctx={null} testid="rail" />}
      testid="shell"
    >
      <button type="button">Work</button>
    </OfficeShellLayout>,
  )
  const press = (key: string, shiftKey = false) => {
    fireEvent.keyDown(document.activeElement ?? document.body, { key, shiftKey })
    return document.activeElement
  }
  const work = screen.getByText('Work')
  act(() => work.focus())
  expect([press('F6'), press('F6'), press('F6')]).toEqual([screen.getByRole('tab'), screen.getByLabelText('Table'), work])
  expect([press('F6', true), press('F6', true)]).toEqual([screen.getByLabelText('Table'), screen.getByRole('tab')])
  act(() => screen.getByLabelText('Size').focus())
  expect(press('F6')).toBe(screen.getByLabelText('Table'))
  const data = screen.getByText('Data')
  act(() => data.focus())
  expect(press('Escape')).toBe(work)
  act(() => data.focus())
  press('ArrowDown')
  press('Enter')
  expect(run).toHaveReturnedWith('Work')
})

test('the keys belong to a list or palette that the mouse has opened, and the work gets them back', () => {
  const inWork = vi.fn()
  const run = vi.fn()
  const items = ['Normal', 'Heading', 'Quote'].map((label, at) => ({ label, active: at === 1, run: () => run(label) }))
  render(
    <>
      <button type="button" onKeyDown={(event) => inWork(event.key)}>
        Work
      </button>
      <BarDropdownMenu label="Style" items={items} />
      <BarColorSwatch label="Fill" value="#00ff00" palette={['#ff0000', '#00ff00', '#0000ff']} onChange={run} />
    </>,
  )
  const work = screen.getByText('Work')
  work.focus()
  const press = (...keys: string[]) => {
    for (const key of keys) fireEvent.keyDown(document.activeElement ?? document.body, { key })
    return document.activeElement
  }
  const open = (name = 'Style') => fireEvent.click(screen.getByRole('button', { name }), { detail: 1 })
  open('Fill')
  expect(press('Delete')?.getAttribute('aria-label')).toBe('#00ff00')
  expect(press('ArrowRight')?.getAttribute('aria-label')).toBe('#0000ff')
  expect(press('Escape')).toBe(work)
  open()
  expect(press('Enter')?.textContent).toContain('Heading')
  expect(press('Escape')).toBe(work)
  open()
  const row = press('ArrowDown', 'ArrowDown') as HTMLElement
  act(() => row.click())
  expect([run.mock.calls, inWork.mock.calls, document.activeElement]).toEqual([[['Quote']], [], work])
  press('ArrowDown')
  expect(inWork).toHaveBeenCalledOnce()
  open('Fill')
  press('a', 'Enter')
  expect(inWork.mock.calls.flat()).toEqual(['ArrowDown', 'a', 'Enter'])
})

test('whoever takes back a letter of a text while a palette is open writes on there', () => {
  render(
    <>
      <textarea defaultValue="Wordss" />
      <BarColorSwatch label="Fill" value="#00ff00" palette={['#ff0000', '#00ff00']} onChange={() => {}} />
    </>,
  )
  const text = screen.getByRole('textbox')
  text.focus()
  fireEvent.click(screen.getByRole('button', { name: 'Fill' }), { detail: 1 })
  expect(fireEvent.keyDown(text, { key: 'Backspace' })).toBe(true)
  expect([document.activeElement, screen.queryByRole('dialog')]).toEqual([text, null])
})

test('a colour that is no plain hex colour starts the picker at black', () => {
  const onChange = vi.fn()
  render(<BarColorSwatch label="Text colour" value="rgb(1,2,3)" palette={['#ff0000']} allowNone onChange={onChange} />)
  fireEvent.click(screen.getByRole('button', { name: 'Text colour' }))
  expect(screen.getByLabelText<HTMLInputElement>('Text colour: custom').value).toBe('#000000')
  fireEvent.click(screen.getByText('None'))
  expect(onChange).toHaveBeenCalledWith(undefined)
  expect(screen.queryByText('None')).toBeNull()
})

test('the colours below a button are reached by Tab, and lead back to it', () => {
  render(<BarColorSwatch label="Text colour" palette={['#ff0000']} onChange={() => {}} />)
  const button = screen.getByRole('button', { name: 'Text colour' })
  button.focus()
  fireEvent.click(button)
  fireEvent.keyDown(button, { key: 'Tab' })
  expect(document.activeElement?.getAttribute('aria-label')).toBe('#ff0000')
  fireEvent.keyDown(document.activeElement as Element, { key: 'Tab', shiftKey: true })
  expect(document.activeElement).toBe(button)
})

test('menus open by the pointer and by keys, and answer the shared shortcuts only for items worded like them', () => {
  const ran: string[] = []
  const find = verbCommand('x-find', 'find', () => ran.push('find'))
  const entry = (label: string, shortcut?: string): OfficeMenuEntry => ({
    kind: 'item',
    label,
    ...(shortcut && { shortcut }),
    run: () => ran.push(label),
  })
  const menus = [
    { id: 'file', label: 'File', build: () => [entry('New'), { kind: 'submenu', label: 'More', items: [entry('Inner')] } as const] },
    { id: 'edit', label: 'Edit', build: () => [entry(find.label, shortcutOf('find', api.platform)), entry('Print…', 'other')] },
  ]
  render(
    <>
      <OfficeMenuBar menus={menus} testid="bar" />
      <input aria-label="field" />
    </>,
  )
  fireEvent.pointerEnter(screen.getByTestId('bar-edit'))
  expect(screen.queryByTestId('bar-edit-list')).toBeNull()
  fireEvent.click(screen.getByTestId('bar-file'), { detail: 1 })
  fireEvent.pointerEnter(screen.getByTestId('bar-edit'))
  expect(screen.getByTestId('bar-edit-list')).toBeTruthy()
  fireEvent.pointerEnter(screen.getByTestId('bar-file'))
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowRight', 'Enter']) fireEvent.keyDown(document.body, { key })
  expect(ran).toEqual(['Inner'])
  expect(screen.queryByTestId('bar-file-list')).toBeNull()

  const mod = api.platform === 'darwin' ? { metaKey: true } : { ctrlKey: true }
  fireEvent.keyDown(screen.getByLabelText('field'), { key: 'f', ...mod })
  fireEvent.keyDown(document.body, { key: 'p', ...mod })
  expect(ran).toHaveLength(1)
  expect(fireEvent.keyDown(document.body, { key: 'f', ...mod })).toBe(false)
  expect(ran).toEqual(['Inner', find.label])
})

test('a field of the editor keeps the keys for finding, but not the one for printing: the cells of a sheet are a field', () => {
  const ran: string[] = []
  const item = (verb: 'find' | 'print'): OfficeMenuEntry => {
    const { label } = verbCommand(verb, verb, () => undefined)
    return { kind: 'item', label, shortcut: shortcutOf(verb, api.platform) ?? '', run: () => ran.push(verb) }
  }
  render(
    <>
      <div>
        <OfficeMenuBar menus={[{ id: 'file', label: 'File', build: () => [item('find'), item('print')] }]} testid="bar" />
        <textarea aria-label="cell" />
      </div>
      <input aria-label="elsewhere" />
    </>,
  )
  const mod = api.platform === 'darwin' ? { metaKey: true } : { ctrlKey: true }
  for (const field of ['cell', 'elsewhere']) for (const key of ['f', 'p']) fireEvent.keyDown(screen.getByLabelText(field), { key, ...mod })
  expect(ran).toEqual(['print'])
})

test('a read-only ribbon turns its controls off and says why', () => {
  const tabs = [
    {
      id: 'home',
      label: 'Home',
      render: () => (
        <>
          <BarToggle label="Bold" icon="format_bold" pressed={false} onChange={() => undefined} />
          <BarToggle label="Ruler" icon="straighten" readOnlySafe pressed onChange={() => undefined} />
          <BarDropdownMenu label="More" items={[{ label: 'One', run: () => undefined }]} />
        </>
      ),
    },
    { id: 'view', label: 'View', render: () => null },
  ]
  const onCollapsedChange = vi.fn()
  const onTabChange = vi.fn()
  const bar = (collapsed: boolean) => (
    <RibbonBar {...{ tabs, collapsed, onCollapsedChange, onTabChange }} ctx={{}} activeTab="home" readOnly testid="ribbon" />
  )
  const shown = render(bar(false))
  const bold = screen.getByRole<HTMLButtonElement>('button', { name: /^Bold/ })
  expect([bold.disabled, bold.dataset.tip]).toEqual([true, `Bold\n${READ_ONLY_REASON}`])
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Ruler' }).disabled).toBe(false)
  shown.rerender(bar(true))
  fireEvent.click(screen.getByTestId('ribbon-tab-home'))
  expect(onCollapsedChange).not.toHaveBeenCalled()
  fireEvent.click(screen.getByTestId('ribbon-tab-view'))
  expect([onTabChange.mock.calls, onCollapsedChange.mock.calls]).toEqual([[['view']], [[false]]])
})

function Rail() {
  const prefs = useOfficeChromePrefs('test')
  const [tool, setTool] = useState('')
  const items = ['box', 'line'].map((id, order) => item(id, { flyout: 'draw', order, onSelect: () => setTool(id) }))
  return <ToolRail items={items} ctx={{}} activeId={tool} lastUsed={prefs.lastUsed} onFlyoutPick={prefs.onFlyoutPick} testid="rail" />
}

test('a flyout of the rail remembers its pick, and its tool in hand is the face', () => {
  localStorage.setItem('ombrix.test.railLastUsed', '[]')
  const shown = render(<Rail />)
  fireEvent.click(screen.getByTestId('rail-flyout-draw'))
  fireEvent.click(screen.getByTestId('rail-line-flyout'))
  expect(screen.getByTestId('rail-line').getAttribute('aria-pressed')).toBe('true')
  shown.unmount()
  render(<Rail />)
  expect(screen.getByTestId('rail-line').getAttribute('aria-pressed')).toBe('false')
})

test('a flyout that was only looked at leaves the keyboard with the work', () => {
  render(
    <>
      <input aria-label="Work" />
      <Rail />
    </>,
  )
  const work = screen.getByLabelText('Work')
  work.focus()
  fireEvent.click(screen.getByTestId('rail-flyout-draw'))
  fireEvent.keyDown(screen.getByTestId('rail-line-flyout'), { key: 'Escape' })
  expect(document.activeElement).toBe(work)
})

test('an open panel closes by a press elsewhere unless it is pinned', () => {
  const onClose = vi.fn()
  const panel = (pinned: boolean) => (
    <>
      <p>outside</p>
      <button type="button" aria-controls="shell-panel-styles">
        opener
      </button>
      <FloatingPanel id="styles" title="Styles" open pinnable pinned={pinned} onClose={onClose} testid="panel">
        inside
      </FloatingPanel>
    </>
  )
  const shown = render(panel(true))
  const press = (text: string) => fireEvent.pointerDown(screen.getByText(text))
  press('outside')
  fireEvent.keyDown(screen.getByText('inside'), { key: 'Escape' })
  shown.rerender(panel(false))
  press('inside')
  press('opener')
  expect(onClose).not.toHaveBeenCalled()
  press('outside')
  expect(onClose).toHaveBeenCalledOnce()
})

const panes = ['one', 'two', 'history'].map((id) => ({ id, title: id, icon: 'edit', render: () => <p>{`pane ${id}`}</p> }))

function Panes({ start = 'one' }: { start?: string | null }) {
  const [active, setActive] = useState(start)
  return <SidePaneTabs panes={panes} activeId={active} onChange={setActive} testid="side" />
}

test('a folded side pane comes back with the pane shown last', () => {
  render(<Panes />)
  fireEvent.click(screen.getByTestId('side-tab-two'))
  fireEvent.click(screen.getByTestId('side-collapse'))
  expect(screen.queryByText('pane two')).toBeNull()
  act(() => screen.getByTestId('side-expand').click())
  expect(screen.getByText('pane two')).toBeTruthy()
})

test('the versions of a document stay open while a new editor begins with one of them', () => {
  const editorOf = (id: string, turn: number) => (
    <EmbeddingDocument value={[id]}>
      <Panes key={`${id} ${turn}`} start={null} />
    </EmbeddingDocument>
  )
  const { rerender } = render(editorOf('plan', 1))
  fireEvent.click(screen.getByTestId('side-open-history'))
  rerender(editorOf('plan', 2))
  expect(screen.getByText('pane history')).toBeTruthy()
  rerender(editorOf('other', 1))
  expect(screen.queryByText('pane history')).toBeNull()
})

test('a row that is off says why', () => {
  const command = verbCommand('x-undo', 'undo', () => undefined, { enabled: () => false, reason: () => 'Nothing to undo.' })
  expect(buildContextRow(command, { icon: 'undo' })).toMatchObject({
    testid: 'ctx-x-undo',
    disabled: true,
    hint: 'Nothing to undo.',
    icon: 'undo',
  })
  expect(() => buildContextRow({ ...command, reason: () => undefined })).toThrow('without a reason')
})

test('a stage takes the keys that belong to nobody, but for those of a document that was just asked for', async () => {
  const taken: string[] = []
  const stage = document.body.appendChild(document.createElement('textarea'))
  stage.onkeydown = ({ key }) => taken.push(key)
  const end = takeKeysFromNowhere(() => stage)
  fireEvent.keyDown(document.body, { key: 'a' })
  stage.blur()
  await typeIntoNext(async () => {
    fireEvent.keyDown(document.body, { key: 'b' })
    return null
  })
  expect(taken).toEqual(['a'])

  const panel = document.body.appendChild(document.createElement('section'))
  panel.dataset.panelId = 'themes'
  panel.innerHTML = '<button></button><select></select><input />'
  for (const target of panel.children) {
    fireEvent.keyDown(target, { key: 'z', ctrlKey: true })
    fireEvent.keyDown(target, { key: 'c' })
    fireEvent.keyDown(target, { key: 'a', ctrlKey: true })
  }
  expect(taken, 'what was chosen in a panel is taken back, what is typed there is its own').toEqual(['a', 'z', 'a', 'z'])
  end()
  panel.remove()
  stage.remove()
})

test('beside a text, letters typed on a button are written in it; the keys of the button, and letters in a menu of its own, are not', () => {
  const taken: string[] = []
  const text = document.body.appendChild(document.createElement('textarea'))
  text.onkeydown = ({ key }) => taken.push(key)
  const bar = document.body.appendChild(document.createElement('section'))
  bar.innerHTML =
    '<button></button><div role="listbox"><button></button></div><div contenteditable="true"><button></button><span data-note-mark="[1]"><button></button></span></div>'
  const end = takeKeysFromNowhere(() => text, true)
  for (const button of bar.querySelectorAll('button')) for (const key of ['Enter', ' ', 'ä']) fireEvent.keyDown(button, { key })
  expect(taken, 'from the bar and a footnote').toEqual(['ä', 'ä'])
  end()
  bar.remove()
  text.remove()
})

test('a key of the window gets there from a field of the work that keeps its keys, and only once', async () => {
  const field = document.body.appendChild(document.createElement('textarea'))
  const inField = vi.fn((event: Event) => event.stopPropagation())
  field.onkeydown = inField
  const inWindow = vi.fn()
  const ends = [takeKeysFromFields(), takeKeysFromNowhere(() => field)]
  addEventListener('keydown', inWindow)
  fireEvent.keyDown(field, { key: ',', ctrlKey: true })
  await new Promise((done) => setTimeout(done, 20))
  expect([inField.mock.calls.length, inWindow.mock.calls.length]).toEqual([1, 1])
  removeEventListener('keydown', inWindow)
  for (const end of ends) end()
  field.remove()
})

test('what was chosen around the work is taken back there, and hidden from a desk around it; what is typed is the field’s own', () => {
  const undo = vi.fn()
  const onDesk = vi.fn()
  addEventListener('keydown', onDesk)
  const menus = [
    {
      id: 'edit',
      label: 'Edit',
      build: () => [{ kind: 'item' as const, label: 'Undo Shadow', shortcut: shortcutOf('undo', api.platform), run: undo }],
    },
  ]
  const ribbon = (
    <>
      <OfficeMenuBar menus={menus} testid="bar" />
      <BarSelect label="Shadow" value="a" options={[{ value: 'a', label: 'a' }]} onChange={vi.fn()} />
      <AnchoredPopover anchor={document.body} role="dialog" label="Fill" onClose={vi.fn()}>
        <button type="button">Red</button>
      </AnchoredPopover>
      <input aria-label="Words" />
    </>
  )
  render(
    <OfficeShellLayout testid="shell" rail={null} bar={ribbon}>
      {null}
    </OfficeShellLayout>,
  )
  for (const name of ['Shadow', 'Words']) fireEvent.keyDown(screen.getByLabelText(name), { key: 'z', ctrlKey: true })
  fireEvent.keyDown(screen.getByText('Red'), { key: 'z', ctrlKey: true })
  expect([undo.mock.calls.length, onDesk.mock.calls.length]).toEqual([2, 1])
  removeEventListener('keydown', onDesk)
})

test('after a visit to a widget in the work Undo means what was done in it, then the work again', async () => {
  const stage = document.body.appendChild(document.createElement('div'))
  const onStage = vi.fn()
  stage.onkeydown = onStage
  const embed = document.body.appendChild(document.createElement('section'))
  // Around it a text goes on.
  embed.setAttribute('contenteditable', 'true')
  const done = embed.appendChild(document.createElement('button'))
  const grid = embed.appendChild(document.createElement('div'))
  const ends = [takeKeysFromNowhere(() => stage), followVisits(embed)]
  const step = { label: 'Edit', undo: vi.fn(async () => {}), redo: async () => {} }
  const { record, clear } = useUndoStore.getState()
  const press = (target: Element = document.body) => fireEvent.keyDown(target, { key: 'z', ctrlKey: true })
  clear()
  record({ ...step, undo: () => Promise.reject(new Error('a step of elsewhere')) })
  fireEvent.pointerDown(embed)
  press()
  expect(onStage).toHaveBeenCalledTimes(1)
  fireEvent.pointerDown(embed)
  record(step)
  press(done)
  expect([step.undo.mock.calls.length, onStage.mock.calls.length]).toEqual([1, 1])
  await vi.waitFor(() => expect(useUndoStore.getState().busy).toBe(false))
  record(step)
  press(grid)
  expect([step.undo.mock.calls.length, onStage.mock.calls.length]).toEqual([2, 1])
  fireEvent.pointerDown(stage)
  record(step)
  press()
  expect([step.undo.mock.calls.length, onStage.mock.calls.length]).toEqual([2, 2])
  for (const end of ends) end()
  stage.remove()
  embed.remove()
})

test('beside an editor on a desk Undo means what was done last: its work, a step of the desk, and never the whole widget first', () => {
  const done = new Set<string>()
  const put =
    (next: boolean, id = 'w') =>
    () => {
      if (next) done.add(id)
      else done.delete(id)
      noteWork(id)
    }
  const step = (label: string, disabled: boolean, run: () => void) => ({ kind: 'item' as const, label, disabled, run })
  const build = (id: string) => [step('Undo Brush', !done.has(id), put(false, id)), step('Redo', done.has(id), put(true, id))]
  for (const id of ['w', 'other'])
    render(
      <section data-widget-id={id}>
        <OfficeMenuBar menus={[{ id: 'edit', label: 'Edit', build: () => build(id) }]} testid="bar" />
      </section>,
    )
  const onDesk = vi.fn()
  addEventListener('keydown', onDesk)
  const { record, clear } = useUndoStore.getState()
  const press = (shiftKey = false) => {
    fireEvent.keyDown(document.body, { key: 'z', ctrlKey: true, shiftKey })
    return [done.has('w'), onDesk.mock.calls.length]
  }
  const move = { label: 'Move', undo: async () => {}, redo: async () => {} }
  clear()
  record({ ...move, label: 'Add' })
  put(true)()
  expect([press(), press(true), press(), press()]).toEqual([
    [false, 0],
    [true, 0],
    [false, 0],
    [false, 1],
  ])
  put(true)()
  record(move)
  expect([press(), press(true)]).toEqual([
    [true, 2],
    [true, 3],
  ])
  // Of two editors, first the one that was worked in last.
  put(true)()
  put(true, 'other')()
  expect([press(), press(), press()]).toEqual([
    [true, 3],
    [false, 3],
    [false, 4],
  ])
  removeEventListener('keydown', onDesk)
})

test.each([
  ['a German minus in the place of the slash', '-', 'Slash', ['mod', '/'], false],
  ['a German Y in the place of Z', 'y', 'KeyZ', ['mod', 'z'], false],
  ['a German Ü in the place of the bracket', 'ü', 'BracketLeft', ['mod', '['], true],
  ['a French digit', 'à', 'Digit0', ['mod', '0'], true],
])('a shortcut of an editor goes by what the key writes: %s', (_key, key, code, keys, expected) => {
  expect(matchesKeys(keys, new KeyboardEvent('keydown', { key, code, ctrlKey: true }))).toBe(expected)
})
