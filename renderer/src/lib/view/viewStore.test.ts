import { beforeEach, expect, test, vi } from 'vitest'
import { readRecentScreens } from './recentScreens.ts'
import { onVisit, replaceView, useViewStore } from './viewStore.ts'
import { readStoredView, type View } from './views.ts'

const state = useViewStore.getState

beforeEach(() => {
  localStorage.clear()
  useViewStore.setState({ view: { kind: 'suite' }, past: [], future: [] })
})

test.each([
  [null, { kind: 'home' }],
  ['{"kind":', { kind: 'home' }],
  ['[1]', { kind: 'home' }],
  ['{"kind":"ombriwork","app":"projects","more":1}', { kind: 'ombridesk', app: 'plans' }],
  ['{"kind":"ombriwork","app":"reports"}', { kind: 'zuderuvoze', app: 'insights' }],
  ['{"kind":"ombriflow","app":"flow"}', { kind: 'zuderuvoze', app: 'flows' }],
  ['{"kind":"ombriconnect","app":"mail"}', { kind: 'office', app: 'mail' }],
  ['{"kind":"ombridesk","app":"ops"}', { kind: 'zuderuvoze', app: 'ops' }],
  ['{"kind":"task","taskId":"t1"}', { kind: 'task', taskId: 't1' }],
  ['{"kind":"unheard-of"}', { kind: 'unheard-of' }],
])('the stored view %s opens %o', (stored, view) => {
  expect(readStoredView(stored)).toEqual(view)
})

test('back and forward lead through what was seen, and a new step ends the future', () => {
  const { goHome, goTask, goDesks, back, forward } = state()
  goHome()
  goTask('a')
  goDesks()
  back()
  back()
  forward()
  expect(state()).toMatchObject({
    view: { kind: 'task', taskId: 'a' },
    past: [{ kind: 'suite' }, { kind: 'home' }],
    future: [{ kind: 'desks' }],
  })
  expect(localStorage.getItem('zv.view.last')).toBe('{"kind":"task","taskId":"a"}')
  goTask('a')
  expect(state().future).toHaveLength(1)
  state().goOmbriDesk('ops')
  expect([state().view, state().future]).toEqual([{ kind: 'zuderuvoze', app: 'ops' }, []])
})

test('fifty earlier views are kept', () => {
  for (let k = 0; k <= 51; k++) state().goTask(String(k))
  expect([state().past.length, state().past[0]]).toEqual([50, { kind: 'task', taskId: '1' }])
})

test('visitors hear every visit before it shows, and one that fails holds nothing up', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const heard: [View, View][] = []
  const remove = [
    onVisit(() => {
      throw new Error('broken')
    }),
    onVisit((view) => void heard.push([view, state().view])),
  ]
  state().goMail()
  state().goMail()
  state().back()
  for (const run of remove) run()
  expect(heard).toEqual([
    [{ kind: 'mail' }, { kind: 'suite' }],
    [{ kind: 'mail' }, { kind: 'mail' }],
  ])
  expect(readRecentScreens()).toEqual(['suite', 'mail'])
})

test('what takes the place of a view is a visit, the next start opens it, and Back leads past it', () => {
  const heard: View[] = []
  state().goHome()
  state().goOmbriDesk('desk')
  const remove = onVisit((view) => void heard.push(view))
  replaceView({ kind: 'task', taskId: 'd' })
  remove()
  expect(heard).toEqual([{ kind: 'task', taskId: 'd' }])
  expect(readStoredView(localStorage.getItem('zv.view.last'))).toEqual({ kind: 'task', taskId: 'd' })
  state().back()
  expect(state().view).toEqual({ kind: 'home' })
})
