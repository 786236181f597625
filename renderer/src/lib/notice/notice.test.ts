import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { answerCalls, type FakeCore } from '../api/fakeApi.ts'
import { recordUndoWithToast, useUndoStore } from '../undo/undo.ts'
import { postLiveNotification } from './liveNotification.ts'
import { holdNotices, isNoticeWaiting, showNotice, useNoticeStore } from './notices.ts'

const shown: { title: string; tag?: string; onclick?: () => void; close: () => void }[] = []
let core: FakeCore
beforeEach(() => {
  vi.useFakeTimers()
  shown.length = 0
  vi.stubGlobal(
    'Notification',
    class {
      title: string
      tag?: string
      close = () => {}
      constructor(title: string, options: { tag?: string }) {
        this.title = title
        this.tag = options.tag
        shown.push(this)
      }
    },
  )
  core = answerCalls({ notifications: { post: () => ({ posted: true, id: 'n' }) }, app: { focusWindow: () => undefined } })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  useNoticeStore.getState().clear()
  useUndoStore.getState().clear()
})

test('a notice goes after its time, unless another has replaced it', () => {
  const text = () => useNoticeStore.getState().notice?.text
  showNotice({ text: 'one' }, 1000)
  showNotice({ text: 'two' })
  vi.advanceTimersByTime(5000)
  expect(text()).toBe('two')
  showNotice({ text: 'three' }, 1000)
  vi.advanceTimersByTime(1000)
  expect(text()).toBeUndefined()
})

test('what matters comes back after a message that only informs, unless it was taken back meanwhile', () => {
  const text = () => useNoticeStore.getState().notice?.text
  const untold = { text: 'The guests have not been told.', action: { label: 'Write to them', run: () => {} } }
  showNotice(untold, 9000)
  showNotice({ text: 'Copied' }, 1000)
  showNotice({ text: 'Saved' }, 1000)
  expect(text()).toBe('Saved')
  vi.advanceTimersByTime(1000)
  expect(text()).toBe(untold.text)
  vi.advanceTimersByTime(9000)
  expect(text()).toBeUndefined()
  showNotice(untold)
  showNotice({ text: 'Mail from Ann', action: { label: 'Open', run: () => {} } }, 1000)
  showNotice({ text: 'Copied' }, 1000)
  vi.advanceTimersByTime(1000)
  expect(text()).toBe(untold.text)
  showNotice({ text: 'Not saved', icon: 'error' })
  useNoticeStore.getState().clear()
  expect(text()).toBe(untold.text)
  showNotice({ text: 'Copied' })
  useNoticeStore.getState().clear(untold)
  expect(text()).toBe('Copied')
  useNoticeStore.getState().clear()
  expect(text()).toBeUndefined()
})

test('what only informs waits for the undo toast and for an audience, and keeps its whole time', () => {
  const waits = () => isNoticeWaiting(useNoticeStore.getState(), useUndoStore.getState().toast !== null)
  const nothing = async () => {}
  recordUndoWithToast({ label: 'Moved to the Trash', undo: nothing, redo: nothing })
  showNotice({ text: 'Saved' }, 1000)
  expect(waits()).toBe(true)
  vi.advanceTimersByTime(1000)
  useUndoStore.getState().dismissToast()
  const letGo = holdNotices()
  expect(waits()).toBe(true)
  vi.advanceTimersByTime(5000)
  letGo()
  expect(waits()).toBe(false)
  vi.advanceTimersByTime(1000)
  expect(useNoticeStore.getState().notice).toBeNull()

  recordUndoWithToast({ label: 'Moved to the Trash', undo: nothing, redo: nothing })
  showNotice({ text: 'Not saved', icon: 'error' })
  expect(waits()).toBe(false)
})

test('what the undo toast says is not told again', () => {
  const nothing = async () => {}
  recordUndoWithToast({ label: 'Moved to the Trash', undo: nothing, redo: nothing })
  showNotice({ text: 'Moved to the Trash' })
  expect(useNoticeStore.getState().notice).toBeNull()
})

test.each([
  ['in front', true, false, 'ambient', 0],
  ['in front, forced', true, true, 'interruptive', 1],
  ['behind', false, false, 'interruptive', 1],
])('a live notification with the window %s', (_name, focused, force, layer, banners) => {
  vi.spyOn(document, 'hasFocus').mockReturnValue(focused)
  const onClick = vi.fn()
  postLiveNotification('Tea', 'It is ready.', { queue: 'kitchen', tag: 'tea', force, onClick })
  expect(core.argsOf('notifications:post')[0]?.[0]).toMatchObject({ layer, dedupeKey: 'live:kitchen:tea', alreadyDelivered: true })
  expect(shown).toHaveLength(banners)
  shown[0]?.onclick?.()
  expect(onClick).toHaveBeenCalledTimes(banners)
  expect(core.argsOf('app:focus-window')).toHaveLength(banners)
})
