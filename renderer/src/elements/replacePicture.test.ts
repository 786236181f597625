import { afterEach, expect, test, vi } from 'vitest'
import type { ImageElement, SlideElement } from '../../../shared/slides/types.ts'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { useNoticeStore } from '../lib/notice/notices.ts'
import type { ElementHost } from './host.ts'
import { replacePicture } from './replacePicture.ts'

afterEach(() => vi.unstubAllGlobals())

test('a picture that was inserted twice is replaced wherever it stands', async () => {
  const picture = (id: string, src: string): ImageElement => {
    return { id, type: 'image', src, naturalW: 40, naturalH: 20, x: 0, y: 0, w: 40, h: 20, z: 1 }
  }
  const stored: Record<string, string> = { logo: 'old logo', again: 'old logo', other: 'new hall' }
  vi.stubGlobal('fetch', async (address: string) => new Response(stored[/(\w+)$/.exec(address)?.[1] ?? '']))
  vi.stubGlobal(
    'Image',
    class {
      onload = () => {}
      set src(_: string) {
        queueMicrotask(() => this.onload())
      }
    },
  )
  const dataUrl = 'data:image/png;base64,AAAA'
  answerCalls({
    office: { pickImage: async () => ({ ok: true, dataUrl }) as never },
    files: { ingestBuffer: async () => ({ id: 'fresh' }) as never },
  })
  let all: SlideElement[] = [picture('a', 'zv-file://logo'), picture('b', 'zv-file://again'), picture('c', 'zv-file://other')]
  const changeAll = (change: (element: SlideElement) => SlideElement) => {
    all = all.map(change)
    return true
  }
  const host = {
    pageId: 'p',
    get all() {
      return all
    },
    changeAll,
    changeElement: (id: string, change: (element: SlideElement) => SlideElement) =>
      changeAll((element) => (element.id === id ? change(element) : element)),
    focus: () => {},
  } as unknown as ElementHost
  await replacePicture(host, all[0] as ImageElement)
  const { notice } = useNoticeStore.getState()
  expect(notice?.text).toBe('The old picture still stands in 1 other place.')
  notice?.action?.run()
  expect(all.map((element) => (element as ImageElement).src)).toEqual(['zv-file://fresh', 'zv-file://fresh', 'zv-file://other'])
})

test.each([
  [{ ok: true, dataUrl: 'data:image/png;base64,AAAA' }, /damaged/],
  [{ ok: false, error: 'It is larger than 40 MB.' }, /larger than 40 MB/],
])('a picture that cannot be used changes nothing, and says why', async (picked, reason) => {
  vi.stubGlobal(
    'Image',
    class {
      onerror = () => {}
      set src(_: string) {
        queueMicrotask(() => this.onerror())
      }
    },
  )
  answerCalls({ office: { pickImage: async () => picked as never } })
  const changeElement = vi.fn()
  await replacePicture({ pageId: 'p', changeElement, focus: () => {} } as unknown as ElementHost, { id: 'a' } as ImageElement)
  expect(changeElement).not.toHaveBeenCalled()
  expect(useNoticeStore.getState().notice?.text).toMatch(reason)
})
