import { expect, test } from 'vitest'
import { suggestDeskPeople } from './suggest.ts'

test('people are suggested by how much they have to do with the desk', () => {
  const mail = (fromAddress: string, count: number) => Array.from({ length: count }, () => ({ fromAddress, fromName: '' }))
  const found = suggestDeskPeople({
    existing: [{ email: 'BO@x.org', accountId: 'b', name: 'Bo' }],
    self: ['ann@x.org'],
    mail: [
      ...mail('maya.lind@x.org', 15),
      ...mail('cy@x.org', 1),
      ...mail('noreply@x.org', 9),
      ...mail('bo@x.org', 9),
      ...mail('ann@x.org', 2),
    ],
    assignees: ['Dee', 'Dee', ' bo ', ''],
    organisers: ['cy@x.org', 'cy@x.org', 'room'],
    orgMembers: [
      { accountId: 'e', name: 'Eve', email: 'eve@x.org' },
      { accountId: 'b', name: 'Bo', email: null },
    ],
  })
  expect(found.map(({ name, reason, weight }) => [name, reason, weight])).toEqual([
    ['Cy', 'emailed you once', 36],
    ['Maya Lind', 'emailed you 15 times', 30],
    ['Dee', 'assigned 2 tasks here', 18],
    ['Eve', 'in your organisation', 8],
  ])
})
