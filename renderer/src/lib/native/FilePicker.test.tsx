import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test, vi } from 'vitest'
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
    call: async (channel: string, [folder]: [string]) =>
      channel === '~files.list' ? { folder, parent: '/', entries: folder === '/home' ? entries : entries.slice(2, 4) } : [],
  }),
}))
afterEach(cleanup)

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

test('a folder that is opened by key leaves the keyboard among what it holds', async () => {
  useAsked.setState({ picking: { wanted: { what: 'file', title: 'Open', folder: '/home', name: '' }, answer: vi.fn() } })
  render(<FilePicker />)
  const folder = await screen.findByRole('button', { name: /Old/ })
  folder.focus()
  fireEvent.click(folder)
  await waitFor(() => expect(document.activeElement?.textContent).toContain('b.txt'))
})
