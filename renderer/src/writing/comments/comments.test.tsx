import { act, cleanup, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import { Editor } from '@tiptap/core'
import { closeHistory } from '@tiptap/pm/history'
import { afterEach, expect, test, vi } from 'vitest'
import type { DocComment, DocCommentDraft } from '../../../../shared/records/document.ts'
import type { Node } from '../../../../shared/records/node.ts'
import { commentMark } from '../../../../shared/writing/commentMarks.ts'
import { defaultPageSetup } from '../../../../shared/writing/pageSetup.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { buildDocEditorExtensions } from '../../lib/richText/extensions.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { commentDecorations, commentRanges, hasLostWords } from '../extensions/commentDecorations.ts'
import { CommentsPane } from '../panes/CommentsPane.tsx'
import { useDocActions } from '../useDocActions.ts'
import { markComments } from './marksForFile.ts'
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
  expect(result.current.threads[0]?.where).toBeUndefined()
  act(() => useNodeStore.setState({ activeTaskId: 'desk', nodes: [{ id: 'desk', sharedRootId: 'desk' } as Node] }))
  expect(result.current.threads[0]?.where).toBe('Only you see this')
  expect(commentRanges(editor.state).size).toBe(0)
  // Not shown any more, it goes on with its words, and into a file.
  act(() => void editor.commands.insertContentAt(1, 'Not '))
  const marked = markComments(editor.state, result.current.threads)
  expect(marked?.doc.textContent).toBe(`Not a ${commentMark(0, false)}clp${commentMark(0, true)} of tea`)
  expect(marked?.comments).toMatchObject([{ author: 'Ada', lines: ['Which one?'], resolved: true }])
  unmount()
  editor.destroy()
})

test('a comment goes along with its words when they are moved, taken back or replaced by an earlier version', () => {
  const lines = ['Serve with capers', 'Rest it', 'Also with capers']
  const contentOf = (texts: string[]) => texts.map((text) => ({ type: 'paragraph', content: [{ type: 'text', text }] }))
  const extensions = buildDocEditorExtensions({ more: [commentDecorations] })
  const editor = new Editor({ element: document.createElement('div'), extensions, content: { type: 'doc', content: contentOf(lines) } })
  const about = () => {
    const place = commentRanges(editor.state).get('c')
    if (!place) return null
    const { parent } = editor.state.doc.resolve(place.from)
    return `${editor.state.doc.textBetween(place.from, place.to)} of ${parent.textContent}`
  }
  editor.commands.setCommentRanges([{ id: 'c', from: 12, to: 18, state: 'open' }])
  editor.commands.deleteRange({ from: 0, to: 19 })
  expect([about(), hasLostWords(editor.state, 'c')]).toEqual([null, true])
  editor.commands.insertContentAt(editor.state.doc.content.size, contentOf(['Serve with capers']))
  expect([about(), commentRanges(editor.state).get('c')?.from]).toEqual(['capers of Serve with capers', 39])
  editor.commands.undo()
  editor.commands.undo()
  expect([about(), commentRanges(editor.state).get('c')?.from]).toEqual(['capers of Serve with capers', 12])
  editor.commands.setContent({ type: 'doc', content: contentOf(['A line more', ...lines]) })
  expect(about()).toBe('capers of Serve with capers')
  // Written over, and taken back.
  const { from = 0, to = 0 } = commentRanges(editor.state).get('c') ?? {}
  editor.view.dispatch(closeHistory(editor.state.tr))
  editor.view.dispatch(editor.state.tr.insertText('s', from, to))
  editor.view.dispatch(editor.state.tr.insertText('alt', from + 1))
  expect(about()).toBe('s of Serve with salt')
  editor.commands.undo()
  expect(about()).toBe('capers of Serve with capers')
  editor.destroy()
})

test('a Word file that comes into a text brings its comments, and leaves the lines at the head and foot alone', async () => {
  const addComment = vi.fn((draft: DocCommentDraft) => ({ ...comment, ...draft, id: 'new' }) as DocComment)
  const importDocx = vi.fn(() => ({
    ok: true as const,
    html: '<p>a cup of tea</p>',
    fileName: 'Two.docx',
    page: { ...defaultPageSetup(), size: 'a4' as const, header: { text: 'Two' }, footer: { text: 'Ada' } },
    comments: [{ author: 'Eve', text: 'Green?', quote: 'cup', before: 'a ', after: ' of tea' }],
  }))
  const removeComment = vi.fn(() => true)
  answerCalls({ documents: { listComments: () => [], addComment, removeComment, setCommentAnchor: () => true }, office: { importDocx } })
  const paragraph = { type: 'paragraph', content: [{ type: 'text', text: 'a cup of tea' }] }
  const extensions = buildDocEditorExtensions({ more: [commentDecorations] })
  const editor = new Editor({
    element: document.createElement('div'),
    extensions,
    content: { type: 'doc', content: [paragraph, paragraph] },
  })
  editor.commands.setTextSelection(14)
  editor.commands.splitBlock()
  const [setPage, onImported] = [vi.fn(), vi.fn()]
  const { result, unmount } = renderHook(() => {
    const { threads, onFile } = useDocComments('d', editor)
    const page = { ...defaultPageSetup(), header: { text: 'The whole book' } }
    const rest = { headingStyles: {}, title: 'Book', onImported, setPageView: vi.fn(), setPane: vi.fn(), setFind: vi.fn() }
    const more = { setDialog: vi.fn(), setFocusMode: vi.fn(), setPicker: vi.fn() }
    return { threads, actions: useDocActions({ editor, page, setPage, threads, onFileComments: onFile, ...rest, ...more }) }
  })
  await act(async () => result.current.actions.importDocx())
  await waitFor(() => expect(result.current.threads).toMatchObject([{ author: 'Eve', body: 'Green?' }]))
  expect(importDocx).toHaveBeenCalledWith(true)
  expect(setPage.mock.lastCall?.[0]).toMatchObject({ size: 'a4', footer: { text: 'Ada' } })
  expect(setPage.mock.lastCall?.[0]).not.toHaveProperty('header')
  expect(onImported).not.toHaveBeenCalled()
  const words = [...commentRanges(editor.state).values()]
  expect(words).toHaveLength(1)
  expect(editor.state.doc.resolve(words[0]?.from ?? 0).index(0)).toBe(1)
  act(() => void editor.commands.undo())
  expect([editor.getText().match(/tea/g)?.length, result.current.threads]).toEqual([2, []])
  expect(removeComment).toHaveBeenCalledWith('new')
  act(() => void editor.commands.redo())
  expect([editor.getText().match(/tea/g)?.length, result.current.threads.length, commentRanges(editor.state).size]).toEqual([3, 1, 1])
  expect(addComment.mock.lastCall?.[0]).toMatchObject({ id: 'new', author: 'Eve', body: 'Green?' })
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
