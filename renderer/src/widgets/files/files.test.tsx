import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Widget } from '../../../../shared/records/widget.ts'
import { answerCalls, type FakeCore } from '../../lib/api/fakeApi.ts'
import { useNoticeStore } from '../../lib/notice/notices.ts'
import { scheduleChangeNotice } from '../../lib/storeKit/changeNotice.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import DriveWidget, { readDrive } from './DriveWidget.tsx'
import { FolderPickerDialog } from './FolderPickerDialog.tsx'
import { asWebAddress, hostOf, pictureFit, readFileContent } from './fileContent.ts'
import { addPictures } from './gallery.ts'
import { readGallery } from './galleryContent.ts'
import { PdfPreview } from './PdfPreview.tsx'

vi.mock('../../lib/pastePayload/drawMarkup.ts', async (original) => ({
  ...(await original<object>()),
  pictureInFile: async (file: File) => (file.size ? 'data:image/png,' : null),
}))

let core: FakeCore
beforeEach(() => {
  core = answerCalls()
})
afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

test.each([
  [1600, 400, { width: 784, height: 228 }],
  [100, 1000, { width: 124, height: 632 }],
  [10_000, 100, { width: 800, height: 71 }],
  [0, 100, null],
])('a picture of %i x %i gets its size', (width, height, size) => expect(pictureFit(width, height)).toEqual(size))

test('a widget holds a link, a file or nothing', () => {
  expect([' HTTP://x.org/a ', 'zv-file://ab-1', ' '].map(readFileContent)).toEqual([
    { kind: 'link', address: 'HTTP://x.org/a' },
    { kind: 'stored', id: 'ab-1' },
    { kind: 'empty' },
  ])
  expect([asWebAddress('drive.example.com/x'), hostOf('https://www.example.com/x')]).toEqual(['https://drive.example.com/x', 'example.com'])
  expect(['', '/', 'f1'].map(readDrive)).toEqual([
    { bound: false, parentId: null },
    { bound: true, parentId: null },
    { bound: true, parentId: 'f1' },
  ])
})

test('pictures are added to what is there when they have been stored, in one step', async () => {
  const widget = { id: 'w', content: '{"fileIds":["old"]}' } as Widget
  useWidgetStore.setState({ widgets: [widget] })
  core.answer({
    files: {
      ingestBuffer: ({ originalName }) => {
        if (originalName === 'bad.png') throw new Error('full')
        // Another drop ends while this one is stored.
        useWidgetStore.setState({ widgets: [{ ...widget, content: '{"fileIds":["old","other"]}' }] })
        return { id: originalName } as never
      },
    },
    widgets: { update: (_, patch) => ({ ...widget, ...patch }) as Widget },
  })
  const file = (name: string, type = 'image/png', words = 'x') => new File([words], name, { type })
  const empty = file('empty.png', 'image/png', '')
  await addPictures(widget, [file('a.png'), file('bad.png'), file('b.txt', 'text/plain'), empty, file('c.png')])
  const shown = () => readGallery(useWidgetStore.getState().widgets[0]?.content ?? '')
  expect(shown()).toEqual(['old', 'other', 'a.png', 'c.png'])
  expect(useNoticeStore.getState().notice?.text).toBe(
    'Not added to the gallery, which holds pictures: “b.txt”. Could not be read as a picture: “empty.png”. Could not be stored: “bad.png”.',
  )
  expect(useUndoStore.getState().past.at(-1)?.label).toBe('Add 2 pictures')
  // Somebody else adds one too.
  useWidgetStore.setState({ widgets: [{ ...widget, content: '{"fileIds":["old","other","a.png","c.png","theirs"]}' }] })
  await useUndoStore.getState().undo()
  expect(shown()).toEqual(['old', 'other', 'theirs'])
  await useUndoStore.getState().redo()
  expect([...shown()].sort()).toEqual(['a.png', 'c.png', 'old', 'other', 'theirs'])
})

test('folders are searched when the typing has paused, and one made here is opened', async () => {
  vi.useFakeTimers()
  const folder = (id: string) => ({ id, name: id, kind: 'folder' }) as never
  core.answer({
    fileManager: {
      list: () => [folder('Bills')],
      path: (id) => (id ? [{ id, name: id }] : []),
      search: (text) => [folder(`${text} found`)],
      createFolder: () => folder('New'),
    },
  })
  const onPick = vi.fn()
  render(<FolderPickerDialog onPick={onPick} onClose={() => {}} />)
  const type = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } })
  const wait = (ms: number) => act(() => vi.advanceTimersByTimeAsync(ms))
  await wait(0)
  screen.getByText('Bills')
  type('Search folders', 'a')
  type('Search folders', 'ab')
  await wait(200)
  screen.getByText('ab found')
  expect(core.argsOf('fileManager:search')).toEqual([['ab', 'folder']])
  type('Search folders', '')
  await wait(200)
  type('New folder name', ' New ')
  fireEvent.click(screen.getByText('Create'))
  await wait(0)
  fireEvent.click(screen.getByText('File in New'))
  expect(onPick).toHaveBeenCalledWith('New')
})

test('a folder that went to the Trash takes nothing more on a desk, and is there again when it is back', async () => {
  vi.useFakeTimers()
  const folder = { id: 'f1', name: 'Drafts', kind: 'folder' } as never
  let isThere = true
  core.answer({ fileManager: { list: () => [], get: () => (isThere ? folder : null) } })
  const widget = { id: 'w', kind: 'drive', title: 'Drafts', content: 'f1' } as Widget
  render(<DriveWidget widget={widget} inline={false} />)
  const shown = async () => {
    scheduleChangeNotice()
    await act(() => vi.advanceTimersByTimeAsync(1000))
    return [!!screen.queryByLabelText('Add files to this folder'), !!screen.queryByText(/^This folder is no longer in Files/)]
  }
  expect(await shown()).toEqual([true, false])
  isThere = false
  expect(await shown()).toEqual([false, true])
  isThere = true
  expect(await shown()).toEqual([true, false])
})

class NoObserver {
  observe() {}
  disconnect() {}
}

test('a PDF opens again where one was in it', async () => {
  core.answer({ files: { pdfPages: () => [{ width: 600, height: 800 }], pdfWords: () => [] } })
  vi.stubGlobal('IntersectionObserver', NoObserver)
  const height = vi.spyOn(Element.prototype, 'scrollHeight', 'get').mockReturnValue(1000)
  const pages = async () => screen.findByRole('region', { name: 'Critique' })
  const { unmount } = render(<PdfPreview fileId="critique" title="Critique" />)
  fireEvent.scroll(await pages(), { target: { scrollTop: 400 } })
  unmount()
  // Wider, as in the full view.
  height.mockReturnValue(2000)
  render(<PdfPreview fileId="critique" title="Critique" />)
  expect((await pages()).scrollTop).toBe(800)
  height.mockRestore()
  vi.unstubAllGlobals()
})

test('what is copied out of a PDF is words, without the mark on what was looked for', async () => {
  core.answer({ files: { pdfPages: () => [{ width: 600, height: 800 }], pdfWords: () => [] } })
  vi.stubGlobal('IntersectionObserver', NoObserver)
  render(<PdfPreview fileId="f" title="Timetable" />)
  const pages = await screen.findByRole('region', { name: 'Timetable' })
  pages.insertAdjacentHTML('beforeend', '<p style="font-size: 25px">Not on <mark>Mondays</mark></p>')
  getSelection()?.selectAllChildren(pages.lastElementChild as Element)
  const setData = vi.fn()
  // The browser adds its own markup unless it is told not to.
  expect(fireEvent.copy(pages, { clipboardData: { setData } })).toBe(false)
  getSelection()?.removeAllRanges()
  expect(fireEvent.copy(pages, { clipboardData: { setData } })).toBe(true)
  expect(setData.mock.calls).toEqual([['text/plain', 'Not on Mondays']])
  vi.unstubAllGlobals()
})
