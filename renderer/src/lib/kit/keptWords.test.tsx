import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { useKeptWords } from './keptWords.ts'

beforeEach(() => {
  vi.useFakeTimers()
  localStorage.clear()
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

type Save = (title: string) => Promise<boolean>
function Line({ name, isSecret, save = async () => true }: { name: string; isSecret?: boolean; save?: Save }) {
  const [text, setText] = useKeptWords(name, '', { isSecret })
  const add = async () => {
    setText('')
    if (!(await save(text))) setText((newer) => newer || text)
  }
  return <input aria-label="line" value={text} onChange={({ target }) => setText(target.value)} onKeyDown={add} />
}
const line = () => screen.getByLabelText<HTMLInputElement>('line')
const write = (value: string) => fireEvent.change(line(), { target: { value } })
const stored = () => Object.values({ ...localStorage }).join()

test('half-typed words are on the disk soon, but not what may be a secret, and not once they are used', async () => {
  render(<Line name="task" />)
  write('Call the agent ab')
  await act(() => vi.advanceTimersByTimeAsync(700))
  expect(stored()).toContain('Call the agent ab')
  fireEvent.keyDown(line(), { key: 'Enter' })
  await act(() => vi.advanceTimersByTimeAsync(700))
  expect(stored()).toBe('')
  cleanup()
  render(<Line name="code" isSecret />)
  write('hunter2')
  act(() => vi.advanceTimersByTime(4000))
  expect(stored()).toBe('')
})

test('what could not be saved comes back, also when one has gone elsewhere meanwhile', async () => {
  let refuse = (_saved: boolean) => {}
  const { unmount } = render(<Line name="other" save={() => new Promise((done) => (refuse = done))} />)
  write('Book the van')
  fireEvent.keyDown(line(), { key: 'Enter' })
  unmount()
  await act(async () => refuse(false))
  render(<Line name="other" />)
  expect(line().value).toBe('Book the van')
})

function Wish({ first }: { first: string }) {
  const [text, setText, , spend] = useKeptWords('wish', first)
  return <input aria-label="line" value={text} onChange={({ target }) => setText(target.value)} onKeyDown={spend} />
}

test('words that were used stay in sight only, and a text that nobody has changed is not kept in place of a newer one', () => {
  const again = (first: string) => {
    cleanup()
    render(<Wish first={first} />)
    return line().value
  }
  again('')
  write('a poster')
  fireEvent.keyDown(line(), { key: 'Enter' })
  expect(line().value).toBe('a poster')
  expect(again('')).toBe('')
  write('a poster')
  fireEvent.keyDown(line(), { key: 'Enter' })
  write('a poster in red')
  expect(again('')).toBe('a poster in red')
  write('')
  expect(again('As it is')).toBe('As it is')
  expect(again('As it is now')).toBe('As it is now')
})

test('no two places keep what is begun under one name: either would open with the words of the other', () => {
  const root = join(import.meta.dirname, '../..')
  const files = readdirSync(root, { recursive: true, encoding: 'utf8' }).filter((file) => /(?<!\.test)\.tsx$/.test(file))
  const names = files.flatMap((file) =>
    [...readFileSync(join(root, file), 'utf8').matchAll(/use(?:KeptWords|BegunEdits)(?:<[^(]+>)?\(\s*(['`].*?['`])[,)]/g)].map(
      ([, name]) => name,
    ),
  )
  expect(names.length).toBeGreaterThan(40)
  expect(names.filter((name, at) => names.indexOf(name) !== at)).toEqual([])
})
