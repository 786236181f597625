import { cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { MapPerson, MemberProfile, Office, OrgMember, PeopleMapData } from '../../../shared/service/orgs.ts'
import { answerCalls } from '../lib/api/fakeApi.ts'
import { takeServiceAddress } from '../lib/cloud/endpoints.ts'
import { flushDrafts } from '../lib/drafts.ts'
import { usePromptStore } from '../lib/prompt/prompts.ts'
import { useAccountStore } from '../lib/stores/account.ts'
import { inviteToOrganisation } from './admin/invite.ts'
import { MemberProfileEditor } from './admin/MemberProfileEditor.tsx'
import { findPeople, roleLine } from './home/PeopleHomeView.tsx'
import { type LivePeople, type LivePerson, withPresence } from './livePeople.ts'
import { peopleWithOwnPin } from './map/GlobalMapView.tsx'
import { HierarchyView } from './map/HierarchyView.tsx'
import { PeopleMapRail } from './map/PeopleMapRail.tsx'

const person = (accountId: string, more: Partial<LivePerson> = {}): LivePerson => ({
  accountId,
  handle: accountId,
  firstName: accountId[0]?.toUpperCase() + accountId.slice(1),
  lastName: null,
  photoUrl: null,
  role: 'member',
  title: null,
  department: null,
  officeId: null,
  managerAccountId: null,
  city: null,
  lat: null,
  lng: null,
  tzOffsetMin: null,
  workWindow: { start: 9, end: 17 },
  relationships: [],
  isSelf: false,
  liveStatus: 'online',
  liveWorkingOn: null,
  ...more,
})
const office: Office = {
  id: 'lane',
  name: 'Mill Lane',
  kind: 'studio',
  city: null,
  lat: 51,
  lng: 0,
  tzOffsetMin: 0,
  accent: null,
  workStart: null,
  workEnd: null,
}
const team = (people: LivePerson[], offices = [office]): LivePeople => ({
  orgId: 'o',
  defaultHours: { start: 9, end: 17 },
  offices,
  people,
})

let sent: { path: string; body: unknown }[]
beforeEach(() => {
  sent = []
  answerCalls({})
  takeServiceAddress('https://account.test')
  vi.stubGlobal('fetch', async (address: string, { body }: { body?: string }) => {
    sent.push({ path: new URL(address).pathname, body: body && JSON.parse(body) })
    return Response.json({ ok: true, added: false })
  })
  useAccountStore.setState({ sessionToken: 'token', account: { id: 'ada', email: 'ada@example.org' } })
})
afterEach(() => {
  cleanup()
  vi.unstubAllGlobals()
})

test.each([
  ['  Nora@Other.org ', 'member', 'fern.org', true],
  ['nora@fern.org', 'member', 'Fern.org', false],
  ['nora@fern.org', 'guest', 'fern.org', true],
  ['nora@other.org', 'member', null, false],
] as const)('inviting %s as a %s of %s asks first: %s', async (email, role, domain, asks) => {
  const invited = inviteToOrganisation({ token: 'token', org: { id: 'o', domain }, email, role })
  expect(usePromptStore.getState().req?.title).toBe(asks ? `Invite ${email.trim().toLowerCase()}?` : undefined)
  if (asks) usePromptStore.getState().settle('yes')
  expect((await invited)?.notice).toContain('Access granted')
  expect(sent).toEqual([{ path: '/orgs/o/members', body: { email: email.trim().toLowerCase(), role } }])
})

test('declining sends nothing', async () => {
  const invited = inviteToOrganisation({ token: 'token', org: { id: 'o' }, email: 'x@y.org', role: 'guest' })
  usePromptStore.getState().settle(null)
  expect([await invited, sent]).toEqual([null, []])
})

test('oneself has the own status without being among the peers', () => {
  const { isSelf: _, liveStatus: __, liveWorkingOn: ___, ...stored } = person('ada')
  const data: PeopleMapData = { ...team([]), people: [stored as MapPerson, { ...(stored as MapPerson), accountId: 'nora' }] }
  const live = withPresence(data, { id: 'ada', status: 'focus', workingOn: 'Glaze' }, {})
  expect(live.people.map(({ isSelf, liveStatus, liveWorkingOn }) => [isSelf, liveStatus, liveWorkingOn])).toEqual([
    [true, 'focus', 'Glaze'],
    [false, 'offline', null],
  ])
})

test('people are found by role and team, those who are here first', () => {
  const people = [person('zoe', { liveStatus: 'offline', department: 'Kiln' }), person('tom', { title: 'Kiln keeper' }), person('ada')]
  expect(findPeople(people, ' kiln ').map(({ accountId }) => accountId)).toEqual(['tom', 'zoe'])
  expect([roleLine(person('a', { role: 'guest' })), roleLine(person('a', { title: 'Potter', department: 'Studio' }))]).toEqual([
    'Guest',
    'Potter · Studio',
  ])
})

test('whoever has an office on the map has no pin of their own', () => {
  const at = { lat: 1, lng: 1 }
  const people = [
    person('in', { ...at, officeId: 'lane' }),
    person('out', at),
    person('lost', { ...at, officeId: 'nowhere' }),
    person('none'),
  ]
  const nowhere = { ...office, id: 'nowhere', lat: null }
  expect(peopleWithOwnPin(team(people, [office, nowhere])).map(({ accountId }) => accountId)).toEqual(['out', 'lost'])
})

test('seven people are six and one more', () => {
  const people = Array.from({ length: 7 }, (_, at) => person(`p${at}`))
  render(<PeopleMapRail data={team(people)} now={0} />)
  fireEvent.click(screen.getByRole('button', { name: 'Show 1 more online' }))
  screen.getByRole('button', { name: 'Show less' })
})

test('a field of a profile saves when it is left or the page goes away, and an empty one as nothing', async () => {
  const member: OrgMember = { accountId: 'tom', handle: 'tom', firstName: 'Tom', lastName: null, name: 'Tom', email: '', role: 'member' }
  const profile: MemberProfile = {
    orgId: 'o',
    accountId: 'tom',
    title: 'Potter',
    department: null,
    officeId: null,
    managerAccountId: 'ada',
    workStart: 8,
    workEnd: null,
  }
  const saved: unknown[] = []
  render(
    <MemberProfileEditor
      {...{ member, profile }}
      offices={[office]}
      managers={[]}
      onSave={(patch) => saved.push(patch)}
      onUploadPhoto={async () => {}}
    />,
  )
  const leave = (label: string, value: string) => {
    fireEvent.change(screen.getByLabelText(label), { target: { value } })
    fireEvent.blur(screen.getByLabelText(label))
  }
  fireEvent.blur(screen.getByLabelText('Title'))
  leave('Title', ' ')
  leave('Start of the day', '')
  leave('End of the day', '16.5')
  fireEvent.change(screen.getByLabelText('Reports to'), { target: { value: '' } })
  expect(saved).toEqual([{ title: null }, { workStart: null }, { workEnd: 16.5 }, { managerAccountId: null }])
  fireEvent.change(screen.getByLabelText('Start of the day'), { target: { value: '7' } })
  saved.length = 0
  await flushDrafts()
  expect(saved).toContainEqual({ workStart: 7 })
})

test('an admin drags a person to a new manager; a member sees the same tree without any of it', async () => {
  const people = [
    person('ada', { isSelf: true, role: 'admin' }),
    person('tom', { relationships: [{ toAccountId: 'gone', kind: 'matrix' }] }),
  ]
  const { rerender } = render(<HierarchyView data={team(people)} now={0} refresh={async () => {}} />)
  const cardOf = (name: string) => screen.getByText(name).closest('[draggable]') as Element
  const dataTransfer = { setData: () => {}, effectAllowed: '' }
  fireEvent.dragStart(cardOf('Tom'), { dataTransfer })
  fireEvent.drop(cardOf('Tom'), { dataTransfer })
  fireEvent.dragStart(cardOf('Tom'), { dataTransfer })
  fireEvent.drop(cardOf('Ada (you)'), { dataTransfer })
  await waitFor(() => expect(sent).toEqual([{ path: '/orgs/o/members/tom/profile', body: { managerAccountId: 'ada' } }]))
  screen.getByText(/Loops are blocked/)
  rerender(
    <HierarchyView
      data={team([{ ...(people[0] as LivePerson), role: 'member' }, people[1] as LivePerson])}
      now={0}
      refresh={async () => {}}
    />,
  )
  expect(screen.queryByText(/Loops are blocked/)).toBeNull()
  screen.getByText('matrix · unknown')
  expect(screen.queryByRole('button', { name: 'Remove dotted line' })).toBeNull()
  expect(cardOf('Tom').getAttribute('draggable')).toBe('false')
})
