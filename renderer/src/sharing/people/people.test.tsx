import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DocComment } from '../../../../shared/records/document.ts'
import { answerCalls } from '../../lib/api/fakeApi.ts'
import { cloudEndpoints } from '../../lib/cloud/endpoints.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { liveSchema } from '../../liveDocuments/index.ts'
import { useMessagingStore } from '../../messages/index.ts'
import { convertAnchorsToLive, describeCommentCopy } from './copyComments.ts'
import { LiveDeskSharingSection } from './LiveDeskSharingSection.tsx'
import { findPeople, type PickedPerson } from './people.ts'
import { SharePeoplePicker } from './SharePeoplePicker.tsx'
import { shareDeskLive } from './shareDesk.ts'
import ViewOnlyDesk from './ViewOnlyDesk.tsx'

const member = (accountId: string, firstName: string) => ({
  accountId,
  firstName,
  lastName: null,
  handle: firstName.toLowerCase(),
  email: `${firstName.toLowerCase()}@example.org`,
  role: 'member',
})
const people = [member('1', 'Ada'), member('2', 'Ben')]

beforeEach(() => void answerCalls({ people: { setDirectory: () => undefined } }))
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
  useAccountStore.setState({ sessionToken: null, account: null })
})

test.each([
  ['', ['Ada', 'Ben'], null],
  ['be', ['Ben'], null],
  ['ben@example.org', ['Ben'], null],
  ['Eve@Example.org', [], 'eve@example.org'],
  ['known@example.org', [], null],
  ['eve@', [], null],
])('whoever looks for "%s" finds them', (query, names, address) => {
  const leftOut = { accounts: new Set<string>(), emails: new Set(['known@example.org']) }
  const found = findPeople(query, { people, picked: [], leftOut })
  expect([found.matches.map(({ firstName }) => firstName), found.address]).toEqual([names, address])
})

test('an address that was only typed is shared with too, and stays when that fails', async () => {
  const shared: (readonly PickedPerson[])[] = []
  let ok = false
  const onShare = async (picked: readonly PickedPerson[]) => {
    shared.push(picked)
    return { ok }
  }
  render(<SharePeoplePicker permission="edit" onPermission={() => {}} busy={false} onShare={onShare} />)
  const field = screen.getByRole<HTMLInputElement>('textbox', { name: 'People to share with' })
  fireEvent.change(field, { target: { value: 'eve@example.org' } })
  const button = screen.getByRole('button', { name: 'Share with 1 person' })
  fireEvent.click(button)
  await waitFor(() => expect(shared).toEqual([[{ email: 'eve@example.org', name: 'eve@example.org' }]]))
  expect(field.value).toBe('eve@example.org')
  ok = true
  fireEvent.click(button)
  await waitFor(() => expect(field.value).toBe(''))
})

test('the whole address of somebody known means them', async () => {
  useMessagingStore.setState({ conversations: [{ members: [{ ...member('2', 'Ben'), name: 'Ben' }] }] as never })
  const onShare = vi.fn(async () => ({ ok: true }))
  render(<SharePeoplePicker permission="edit" onPermission={() => {}} busy={false} onShare={onShare} />)
  fireEvent.change(screen.getByRole('textbox', { name: 'People to share with' }), { target: { value: 'Ben@example.org' } })
  fireEvent.click(screen.getByRole('button', { name: 'Share with 1 person' }))
  expect(onShare).toHaveBeenCalledWith([expect.objectContaining({ accountId: '2' })])
  useMessagingStore.setState({ conversations: [] })
})

test('the list of people stays until a press beside it has reached its button', async () => {
  render(
    <>
      <SharePeoplePicker permission="edit" onPermission={() => {}} busy={false} onShare={async () => ({ ok: true })} />
      <button type="button">Create link</button>
    </>,
  )
  const field = screen.getByRole('textbox', { name: 'People to share with' })
  const isOpen = () => screen.queryByText('Type an email to invite someone.') !== null
  field.focus()
  await waitFor(() => expect(isOpen()).toBe(true))
  const link = screen.getByRole('button', { name: 'Create link' })
  fireEvent.pointerDown(link)
  link.focus()
  expect(isOpen()).toBe(true)
  fireEvent.pointerUp(link)
  await waitFor(() => expect(isOpen()).toBe(false))
})

test('a dialog opens for somebody to be named, and shows its list only then', () => {
  render(
    <ModalDialog onClose={() => {}}>
      <button type="button">Close</button>
      <SharePeoplePicker permission="edit" onPermission={() => {}} busy={false} onShare={async () => ({ ok: true })} />
    </ModalDialog>,
  )
  const field = screen.getByRole('textbox', { name: 'People to share with' })
  expect(document.activeElement).toBe(field)
  expect(screen.queryByText('Type an email to invite someone.')).toBeNull()
  fireEvent.mouseDown(field)
  screen.getByText('Type an email to invite someone.')
})

test('a desk that the service refuses to share stays private', async () => {
  const core = answerCalls({ workspaceSync: { stampSharedDesk: () => [], localSharedRoots: () => [] } })
  vi.spyOn(cloudEndpoints, 'httpUrl', 'get').mockReturnValue('https://service.example')
  vi.stubGlobal('fetch', async () => new Response(JSON.stringify({ ok: false, error: 'Not yours.' }), { status: 403 }))
  expect(await shareDeskLive('desk', [])).toEqual({ ok: false, error: 'Not signed in.' })
  useAccountStore.setState({ sessionToken: 'token' })
  expect(await shareDeskLive('desk', [])).toEqual({ ok: false, error: 'Not yours.' })
  expect(core.argsOf('workspaceSync:stampSharedDesk')).toEqual([])
})

test.each([
  ['is shared already changes at once', ['desk'], 0],
  ['nobody shares yet is synced first', [], 1],
])('who may do what on a desk that %s', async (_, roots, passes) => {
  const beginPass = () => ({ otherOwner: 'somebody@example.org', refused: 0 })
  const core = answerCalls({ workspaceSync: { beginPass, localSharedRoots: () => roots } })
  vi.spyOn(cloudEndpoints, 'httpUrl', 'get').mockReturnValue('https://service.example')
  const passesBefore: number[] = []
  vi.stubGlobal('fetch', async () => {
    passesBefore.push(core.argsOf('workspaceSync:beginPass').length)
    return new Response(JSON.stringify({ ok: false, error: 'Not yours.' }), { status: 403 })
  })
  useAccountStore.setState({ sessionToken: 'token', account: { id: '1', email: 'ada@example.org' } })
  await shareDeskLive('desk', [{ accountId: '2', permission: 'view' }])
  expect(passesBefore[0]).toBe(passes)
})

test('what somebody with access may do is changed by adding them again', async () => {
  const ben = { accountId: '2', name: 'Ben', handle: 'ben', email: 'ben@example.org' }
  answerCalls({ people: { setDirectory: () => undefined }, workspaceSync: { orgsOfDocumentsOn: () => [] } })
  vi.spyOn(cloudEndpoints, 'httpUrl', 'get').mockReturnValue('https://service.example')
  const access = { owner: '1', grants: [{ ...ben, permission: 'edit' }], pending: [] }
  vi.stubGlobal(
    'fetch',
    async () => new Response(JSON.stringify({ ok: true, access }), { headers: { 'content-type': 'application/json' } }),
  )
  useAccountStore.setState({ sessionToken: 'token' })
  useMessagingStore.setState({ conversations: [{ members: [ben] }] as never })
  render(<LiveDeskSharingSection rootId="desk" />)
  await screen.findByText('live')
  const field = screen.getByRole('textbox', { name: 'People to share with' })
  fireEvent.focus(field)
  fireEvent.change(field, { target: { value: 'ben@example.org' } })
  screen.getByText('They have access already.')
  fireEvent.change(screen.getByRole('combobox', { name: 'What the people you add can do' }), { target: { value: 'view' } })
  screen.getByRole('button', { name: 'Share with 1 person' })
  useMessagingStore.setState({ conversations: [] })
})

test('whoever may only look at a desk cannot write in its documents either, wherever they are opened', async () => {
  answerCalls({ workspaceSync: { sharedDeskOfDocument: (id) => (id === 'menu' ? 'desk' : null) } })
  vi.spyOn(cloudEndpoints, 'httpUrl', 'get').mockReturnValue('https://service.example')
  const access = { owner: '1', grants: [{ accountId: '2', name: 'Ben', handle: 'ben', email: '', permission: 'view' }], pending: [] }
  vi.stubGlobal(
    'fetch',
    async () => new Response(JSON.stringify({ ok: true, access }), { headers: { 'content-type': 'application/json' } }),
  )
  useAccountStore.setState({ sessionToken: 'token', account: { id: '2' } as never })
  useViewStore.setState({ view: { kind: 'document', documentId: 'menu' } })
  render(
    <>
      <button type="button">Fair</button>
      <main data-testid="document-view">
        <textarea aria-label="Text" />
        <textarea data-talk="" aria-label="Message" />
        <Button icon="open_in_new">Open in Mail</Button>
        <Button icon="refresh">Check for replies</Button>
        <ViewOnlyDesk />
      </main>
    </>,
  )
  const canWrite = (field = 'Text') =>
    fireEvent(screen.getByLabelText(field), new InputEvent('beforeinput', { bubbles: true, cancelable: true }))
  await screen.findByTestId('view-only-desk')
  expect([canWrite(), canWrite('Message')]).toEqual([false, true])
  expect(['Open in Mail', 'Check for replies'].map((name) => fireEvent.click(screen.getByText(name)))).toEqual([true, false])
  // On a desk "b" adds a browser, also from the button that has opened it.
  const fair = screen.getByText('Fair')
  fair.focus()
  expect(fireEvent.keyDown(fair, { key: 'b' })).toBe(false)
  expect(fireEvent.keyDown(fair, { key: 'Enter' })).toBe(true)
  act(() => useViewStore.setState({ view: { kind: 'document', documentId: 'own' } }))
  await waitFor(() => expect(canWrite()).toBe(true))
})

test('whoever shares a desk hears which of its documents stay behind', async () => {
  answerCalls({ people: { setDirectory: () => undefined }, workspaceSync: { orgsOfDocumentsOn: () => ['kiln'] } })
  useOrgStore.setState({ orgs: [{ id: 'kiln', name: 'Kiln & Co', personal: false }] })
  render(<LiveDeskSharingSection rootId="desk" />)
  await screen.findByText(/^Documents of Kiln & Co on this desk stay with the organisation/)
})

test('comments go along with their words, and whoever has none is named', async () => {
  const paragraph = (text: string) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
  const body = JSON.stringify({ type: 'doc', content: [paragraph('a cup of tea'), paragraph('x y x')] })
  const comment = (id: string, anchor: unknown): Pick<DocComment, 'id' | 'anchor'> => ({
    id,
    anchor: anchor ? JSON.stringify(anchor) : null,
  })
  const { converted, unanchored } = await convertAnchorsToLive(body, liveSchema(), [
    comment('moved', { kind: 'local', from: 9, to: 12, quote: { text: 'cup' } }),
    comment('twice', { kind: 'local', from: 0, to: 1, quote: { text: 'x' } }),
    comment('bare', { kind: 'local', from: 0, to: 1 }),
    comment('none', null),
  ])
  expect(converted.get('moved')).toMatchObject({ kind: 'yjs', quote: { text: 'cup', before: 'a ' } })
  expect(unanchored).toEqual([
    { id: 'twice', reason: 'ambiguous' },
    { id: 'bare', reason: 'no-quote' },
    { id: 'none', reason: 'malformed' },
  ])
  const tally = { threads: 1, replies: 1, unanchored: 1, timeNotKept: 0, notResolved: 0, failedThreads: 0, failedReplies: 1 }
  expect(describeCommentCopy(tally)).toBe('2 comments shared · 1 without a highlight (the text had changed) · 1 could not be copied')
})
