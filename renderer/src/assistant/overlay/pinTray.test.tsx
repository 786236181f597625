import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test } from 'vitest'
import { useNodeStore } from '../../lib/stores/nodes.ts'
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
