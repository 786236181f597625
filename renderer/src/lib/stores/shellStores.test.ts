import { beforeEach, expect, test, vi } from 'vitest'
import type { FocusSession } from '../../../../shared/records/focus.ts'
import { answerCalls } from '../api/fakeApi.ts'
import { takeServiceAddress } from '../cloud/endpoints.ts'
import { onFlush } from '../link/flush.ts'
import { useNoticeStore } from '../notice/notices.ts'
import { useUndoStore } from '../undo/undo.ts'
import { useViewStore } from '../view/viewStore.ts'
import { useAccountStore } from './account.ts'
import { countInTitle, isSignInPage, loadStoredAppCounts, loadStoredSignInStates, nextSignInState } from './appLiveness.ts'
import { normaliseFilesPanelPrefs, reservedFilesWidth, useFilesPanelStore } from './filesPanel.ts'
import { useFocusSessionStore } from './focusSession.ts'
import { tellNodeChange } from './nodeChanges.ts'
import { useNodeStore } from './nodes.ts'
import { useOrgStore } from './organisations.ts'
import { usePendingIntentStore } from './pendingIntents.ts'
import { useSyncStatusStore } from './syncStatus.ts'

beforeEach(() => localStorage.clear())

test('trouble with the synchronisation shows as an error only when it lasts', () => {
  const { setOk, setSyncing, setError, setOffline, setDisabled } = useSyncStatusStore.getState()
  const steps: [() => void, string][] = [
    [setSyncing, 'syncing'],
    [setOk, 'ok'],
    [setSyncing, 'ok'],
    [() => setError('first'), 'offline'],
    [() => setError('second'), 'offline'],
    [() => setError('third'), 'error'],
    [setOffline, 'error'],
    [setSyncing, 'syncing'],
    [setOk, 'ok'],
    [() => setError('again'), 'offline'],
    [setDisabled, 'disabled'],
  ]
  for (const [step, state] of steps) {
    step()
    expect(useSyncStatusStore.getState().state).toBe(state)
  }
  expect(useSyncStatusStore.getState()).toMatchObject({ consecutiveErrors: 0, lastError: null, lastOkAt: expect.any(Number) })
})

test('only choices that follow the person are stamped, and pinning docks the panel', () => {
  const state = useFilesPanelStore.getState
  state().openBeside()
  expect([state().open, state().updatedAt]).toEqual([true, 0])
  state().openFloating()
  expect(state().updatedAt).toBeGreaterThan(0)
  state().setDragging(true)
  state().setPinned(false)
  expect(state()).toMatchObject({ pinned: true, mode: 'float' })
  state().setDragging(false)
  state().setPinned(false)
  expect([state().mode, reservedFilesWidth(state())]).toEqual(['beside', 0])
  state().setPinned(true)
  state().setWidth(9000)
  expect(reservedFilesWidth(state())).toBe(560)
  expect(normaliseFilesPanelPrefs({ mode: 'window', updatedAt: 'x', width: 20, float: { x: 1 } })).toMatchObject({
    mode: 'beside',
    updatedAt: 0,
    width: 260,
    float: null,
  })
})

const page = (url: string, title = '', hasPasswordField = false) => ({ url, title, hasPasswordField })

test.each([
  [page('https://mail.example/inbox', 'Inbox (3)'), false],
  [page('https://mail.example/inbox', 'Sign in - Mail'), true],
  [page('https://mail.example/inbox', '', true), true],
  [page('https://accounts.example.com/x'), true],
  [page('https://app.example/login?next=/'), true],
  [page('https://app.example/#/signin?x'), true],
  [page('https://app.example/blog/login-tips'), false],
  [page('about:blank'), false],
])('%o is a sign-in page: %s', (shown, answer) => {
  expect(isSignInPage(shown)).toBe(answer)
})

test('somebody who never signed in was not signed out', () => {
  const [login, inbox] = [page('https://a.example/login'), page('https://a.example/inbox')]
  expect(nextSignInState(undefined, login, 1)).toMatchObject({ state: { everSignedIn: false, signedOut: false }, transition: null })
  const first = nextSignInState(undefined, inbox, 2)
  expect(first.transition).toBeNull()
  const out = nextSignInState(first.state, login, 3)
  expect(out).toEqual({ state: { everSignedIn: true, signedOut: true, since: 3 }, transition: 'signed-out' })
  expect(nextSignInState(out.state, inbox, 4)).toEqual({ state: { everSignedIn: true, signedOut: false }, transition: 'signed-in' })
})

test('stored counts and sign-ins are read entry by entry', () => {
  localStorage.setItem(
    'zv.connectedApps.counts',
    JSON.stringify({ a: { count: 12000, at: 1, unit: 'x' }, b: { count: 0, at: 1 }, c: { count: 2 } }),
  )
  localStorage.setItem('zv.connectedApps.signIn', JSON.stringify({ a: { everSignedIn: false, signedOut: true }, b: 5 }))
  expect(loadStoredAppCounts()).toEqual({ a: { count: 9999, at: 1, unit: 'unknown' } })
  expect(loadStoredSignInStates()).toEqual({ a: { everSignedIn: false, signedOut: false } })
  expect(['(3) Mail', 'Inbox (1,204) - Mail', 'Chat', '5 new messages'].map(countInTitle)).toEqual([3, 1204, 0, 5])
})

test('another organisation: what was typed is saved first, and nothing of the old one stays', async () => {
  const order: string[] = []
  answerCalls({
    session: {
      setActiveOrg: (id) => {
        order.push(`org ${id}`)
        return id
      },
    },
    nodes: {
      list: () => {
        order.push('nodes')
        return []
      },
    },
    connectedApps: { list: () => [] },
  })
  const end = onFlush(() => order.push('saved'))
  useNodeStore.getState().setActive('a')
  useViewStore.getState().goTask('a')
  useUndoStore.getState().record({ label: 'x', undo: vi.fn(), redo: vi.fn() })
  await useOrgStore.getState().setActive('org')
  end()
  expect(order).toEqual(['saved', 'org org', 'nodes'])
  expect([useNodeStore.getState().activeTaskId, useViewStore.getState().view.kind]).toEqual([null, 'home'])
  expect(useUndoStore.getState().past).toEqual([])
})

test('without a network the organisations stay as they were', async () => {
  answerCalls({ session: { getActiveOrg: () => 'org' } })
  const orgs = [{ id: 'org', name: 'Fern', personal: false }]
  useOrgStore.setState({ orgs, activeOrgId: 'org' })
  useAccountStore.setState({ sessionToken: 'token' })
  await useOrgStore.getState().load()
  expect(useOrgStore.getState()).toMatchObject({ orgs, activeOrgId: 'org' })
})

test('whoever leaves an organisation, or is only a guest there, works in their own workspace and is told so', async () => {
  answerCalls({ session: { getActiveOrg: () => 'fern', setActiveOrg: (id) => id }, nodes: { list: () => [] } })
  const listed = [
    { id: 'fern', name: 'Fern', role: 'guest' },
    { id: 'moss', name: 'Moss', role: 'member' },
  ]
  takeServiceAddress('https://account.test')
  vi.stubGlobal('fetch', async () => Response.json({ ok: true, orgs: listed }))
  useOrgStore.setState({ orgs: [{ id: 'fern', name: 'Fern', personal: false }], activeOrgId: 'fern' })
  useAccountStore.setState({ sessionToken: 'token' })
  await useOrgStore.getState().load()
  vi.unstubAllGlobals()
  takeServiceAddress('')
  const { orgs, activeOrgId } = useOrgStore.getState()
  expect([orgs.map(({ name }) => name), activeOrgId]).toEqual([['Personal', 'Moss'], 'personal'])
  expect(useNoticeStore.getState().notice?.text).toContain('Fern')
})

test('after signing out and in again one works in the same organisation', async () => {
  answerCalls({ session: { getActiveOrg: () => 'moss', setActiveOrg: (id) => id }, nodes: { list: () => [] } })
  takeServiceAddress('https://account.test')
  vi.stubGlobal('fetch', async () => Response.json({ ok: true, orgs: [{ id: 'moss', name: 'Moss', role: 'member' }] }))
  useOrgStore.setState({ activeOrgId: 'moss' })
  const seen: string[] = []
  for (const sessionToken of [null, 'token']) {
    useAccountStore.setState({ sessionToken })
    await useOrgStore.getState().load()
    seen.push(useOrgStore.getState().activeOrgId)
  }
  vi.unstubAllGlobals()
  takeServiceAddress('')
  expect(seen).toEqual(['personal', 'moss'])
})

test('a request is taken once, by the screen it is for', () => {
  const { request, consume } = usePendingIntentStore.getState()
  request('forms')
  expect([consume('mail'), consume('forms'), consume('forms')]).toEqual([false, true, false])
})

test('two quick presses begin one focus session, and end it once', async () => {
  let made = 0
  const core = answerCalls({
    focus: {
      start: (draft) => ({ ...draft, id: `s${++made}`, startedAt: 0 }) as never,
      complete: (id) => ({ id }) as never,
    },
    trail: { record: () => true },
    haptics: { fire: () => true },
  })
  const { start, finish } = useFocusSessionStore.getState()
  await Promise.all([start('d', 300), start('d', 300)])
  expect(core.argsOf('focus:start')).toHaveLength(1)
  const ended = await Promise.all([finish('done'), finish('done')])
  expect([ended.filter(Boolean).length, core.argsOf('focus:complete').length]).toEqual([1, 1])
})

test('a session ends with the desk that goes to the trash', async () => {
  const session = { id: 's', taskId: 'd', kind: '5min', plannedSeconds: 300 } as FocusSession
  const core = answerCalls({
    focus: { start: () => session, complete: () => session },
    trail: { record: () => true },
    haptics: { fire: () => true },
  })
  await useFocusSessionStore.getState().start('d', 300)
  tellNodeChange({ type: 'removed', ids: ['other'] })
  expect(useFocusSessionStore.getState().active).toEqual(session)
  tellNodeChange({ type: 'removed', ids: ['room', 'd'] })
  await vi.waitFor(() => expect(useFocusSessionStore.getState().active).toBeNull())
  expect(core.argsOf('focus:complete')).toEqual([['s', { actualSeconds: 0, outcome: 'abandoned' }]])
})

test('a session goes on where the window was closed; after a long break its minutes still count', async () => {
  const session = {
    id: 's',
    taskId: null,
    kind: '5min',
    plannedSeconds: 300,
    startedAt: 0,
    completedAt: null,
    actualSeconds: null,
    outcome: null,
  }
  const core = answerCalls({
    focus: { recent: () => [session], complete: (id) => ({ id }) as never },
    trail: { record: () => true },
    haptics: { fire: () => true },
  })
  const { resume, abandon } = useFocusSessionStore.getState()
  const leave = (ago: number) =>
    localStorage.setItem(
      'zv:focus-session',
      JSON.stringify({ id: 's', at: Date.now() - ago, activeSeconds: 120, pausedSeconds: 5, earlier: [] }),
    )
  leave(60_000)
  await resume()
  expect(useFocusSessionStore.getState()).toMatchObject({ active: session, activeSeconds: 120, remainingSec: 180, pausedSeconds: 65 })
  await abandon()
  expect(localStorage.getItem('zv:focus-session')).toBe(null)
  leave(24 * 3_600_000)
  await resume()
  expect(useFocusSessionStore.getState().active).toBe(null)
  expect(core.argsOf('focus:complete')).toEqual(Array(2).fill(['s', { actualSeconds: 120, outcome: 'abandoned' }]))
})
