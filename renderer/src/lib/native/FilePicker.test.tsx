import { fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { useAsked } from './asked.ts'
import FilePicker from './FilePicker.tsx'

const names = ['a.txt', 'b.txt', 'c.txt', 'd.txt', 'e.txt']
const entries = [{ name: 'Old', folder: true }, ...names.map((name) => ({ name, folder: false }))].map((entry) => ({
  ...entry,
  size: 1,
  changed: 0,
}))
vi.mock('../link/pageLink.ts', () => ({
  openLink: async () => ({
    call: async (channel: string) => (channel === '~files.list' ? { folder: '/home', parent: '/', entries } : []),
  }),
}))

test('Shift chooses all files up to the pressed one, on either side of the first; Ctrl one more', async () => {
  const answer = vi.fn()
  useAsked.setState({ picking: { wanted: { what: 'files', title: 'Add files', folder: '/home', name: '' }, answer } })
  render(<FilePicker />)
  const press = async (name: string, keys = {}) => fireEvent.click(await screen.findByRole('button', { name: new RegExp(name) }), keys)
  await press('c.txt')
  await press('e.txt', { shiftKey: true })
  await press('b.txt', { shiftKey: true })
  await press('e.txt', { ctrlKey: true })
  await press('Open')
  expect(answer.mock.lastCall?.[0].toSorted()).toEqual(['/home/b.txt', '/home/c.txt', '/home/e.txt'])
})
