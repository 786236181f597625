import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { useOpenMenu } from '../../lib/menu/openMenu.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { ReplyBlockView } from '../answer/ReplyBlockView.tsx'
import PinTray from './PinTray.tsx'
import { usePinTrayStore } from './pinTrayStore.ts'

test('what is pinned is there until it is taken off, and needs an open desk to go to one', () => {
  const { pin } = usePinTrayStore.getState()
  pin({ id: 'a', kind: 'link', url: 'https://kiln.example/', title: 'Kiln prices', source: 'Mail' })
  pin({ id: 'a', kind: 'link', title: 'Twice' })
  useNodeStore.setState({ activeTaskId: null })
  render(<PinTray />)
  fireEvent.click(screen.getByRole('button', { name: '1 pinned item' }))
  expect(screen.getByRole<HTMLButtonElement>('button', { name: 'Add to desk' }).disabled).toBe(true)
  screen.getByRole('button', { name: 'Open' })
  usePinTrayStore.getState().markPlaced('a', 'desk')
  expect(usePinTrayStore.getState().items[0]?.placedOn).toEqual(['desk'])
  fireEvent.click(screen.getByRole('button', { name: 'Remove from pins' }))
  expect(screen.queryByTestId('pin-tray')).toBeNull()
})

test('what an answer cites can be pinned, with the desk that a widget is on', async () => {
  answerCalls({ widgets: { get: (id) => ({ id, taskId: 'kiln' }) as never } })
  const source = { n: 1, docId: 'w1', docType: 'sticky', title: 'Firing times', snippet: '' }
  render(
    <ReplyBlockView
      block={{ type: 'sources', sources: [source] }}
      activeTaskId={null}
      uiEnabled={false}
      onConsumeProposal={() => {}}
      onOpenSource={() => {}}
    />,
  )
  const choose = (label: string) => {
    fireEvent.contextMenu(screen.getByRole('button', { name: /Firing times/ }))
    const row = useOpenMenu.getState().menu?.items.find((item) => 'label' in item && item.label === label)
    if (row && 'onClick' in row) row.onClick?.()
  }
  choose('Pin for later')
  await vi.waitFor(() =>
    expect(usePinTrayStore.getState().items).toMatchObject([{ kind: 'widget', deskId: 'kiln', title: 'Firing times' }]),
  )
  choose('Remove from pins')
  expect(usePinTrayStore.getState().items).toEqual([])
})
