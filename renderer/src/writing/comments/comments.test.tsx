import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import { Editor } from '@tiptap/core'
import { afterEach, expect, test, vi } from 'vitest'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { buildDocEditorExtensions } from '../../lib/richText/extensions.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { commentDecorations, commentRanges } from '../extensions/commentDecorations.ts'
import { CommentsPane } from '../panes/CommentsPane.tsx'
import { useDocComments } from './useDocComments.ts'

afterEach(cleanup)

const comment = {
  id: 'c',
  docId: 'd',
  parentId: null,
  anchorId: null,
  anchor: JSON.stringify({ quote: 'cup', before: 'a ', after: ' of tea', at: 2 }),
  author: 'Ada',
  body: 'Which one?',
  resolved: false,
  createdAt: 0,
}

test('a comment keeps to its words while they are rewritten, also for the next time, and can be resolved', async () => {
  const setCommentAnchor = vi.fn((_id: string, _anchor: string | null) => true)
  const resolveComment = vi.fn(() => true)
  answerCalls({ documents: { listComments: () => [comment], setCommentAnchor, resolveComment } })
  const content = { type: 'doc', content: [{ type: 'paragraph', content: [{ type: 'text', text: 'a cup of tea' }] }] }
  const extensions = buildDocEditorExtensions({ more: [commentDecorations] })
  const editor = new Editor({ element: document.createElement('div'), extensions, content })
  const { result, unmount } = renderHook(() => useDocComments('d', editor))
  await waitFor(() => expect(commentRanges(editor.state).get('c')).toEqual({ from: 3, to: 6 }))
  act(() => void editor.commands.insertContentAt({ from: 4, to: 5 }, 'l'))
  await waitFor(() => expect(JSON.parse(setCommentAnchor.mock.lastCall?.[1] ?? '{}').quote?.text).toBe('clp'))
  await act(async () => result.current.onResolve?.('c', true))
  expect(result.current.threads[0]?.resolved).toBe(true)
  expect(commentRanges(editor.state).size).toBe(0)
  unmount()
  editor.destroy()
})

test('a reply that could not be stored stays where it was written', async () => {
  const onReply = vi.fn(async () => false)
  const thread = { ...comment, you: true, replies: [] }
  const rest = { canComment: true, onSignIn: vi.fn(), onAdd: vi.fn(), onJump: vi.fn() }
  render(<CommentsPane commenting={{ threads: [thread], onReply, ...rest }} />)
  fireEvent.click(screen.getByRole('button', { name: 'Reply' }))
  fireEvent.change(screen.getByRole('textbox', { name: 'Reply' }), { target: { value: 'The blue one' } })
  await act(async () => void fireEvent.click(screen.getByRole('button', { name: 'Reply' })))
  expect(onReply).toHaveBeenCalledWith('c', 'The blue one')
  expect(screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Reply' }).value).toBe('The blue one')
})

test('people stand out by their handle, and are offered behind "@"', () => {
  useAccountStore.setState({ account: { handle: 'ada' } as never })
  const thread = { ...comment, body: 'Ask @Ada, not @bob.', you: true, replies: [] }
  const rest = { canComment: true, onSignIn: vi.fn(), onAdd: vi.fn(), onJump: vi.fn(), onReply: vi.fn(async () => true) }
  render(<CommentsPane commenting={{ threads: [thread], ...rest }} />)
  expect([...document.querySelectorAll('p > span')].map((one) => one.textContent)).toEqual(['@Ada'])
  fireEvent.click(screen.getByRole('button', { name: 'Reply' }))
  const field = screen.getByRole<HTMLTextAreaElement>('textbox', { name: 'Reply' })
  fireEvent.change(field, { target: { value: 'Hi @a' } })
  expect(screen.getByRole('option').textContent).toBe('@ada')
  fireEvent.keyDown(field, { key: 'Enter' })
  expect(field.value).toBe('Hi @ada ')
  expect(rest.onReply).not.toHaveBeenCalled()
  useAccountStore.setState({ account: null })
})
