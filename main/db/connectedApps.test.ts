import { beforeEach, expect, test } from 'vitest'
import {
  createConnectedApp,
  deleteConnectedApp,
  findConnectedAppByHostname,
  listConnectedApps,
  reorderConnectedApps,
  touchConnectedApp,
  updateConnectedApp,
} from './connectedApps.ts'
import { setActiveOrgId } from './session.ts'
import { openTestDatabase } from './testing.ts'

beforeEach(() => openTestDatabase())
const titles = () => listConnectedApps().map((app) => app.title)
const add = (title: string, url = 'https://www.Mail.example/in') => createConnectedApp({ title, url })

test('each organisation sees its own applications, the personal scope all of them', () => {
  add('Mine')
  setActiveOrgId('org')
  const first = add('Theirs')
  expect([first.sortOrder, add('Second').sortOrder]).toEqual([0, 1])
  reorderConnectedApps([listConnectedApps()[1]?.id ?? '', first.id])
  expect(titles()).toEqual(['Second', 'Theirs'])
  expect(findConnectedAppByHostname('WWW.mail.example')?.title).toBe('Second')
  setActiveOrgId('personal')
  expect(titles().sort()).toEqual(['Mine', 'Second', 'Theirs'])
  expect(findConnectedAppByHostname('mail.example')?.title).toBe('Mine')
  const mine = listConnectedApps().find((app) => app.title === 'Mine')
  setActiveOrgId('org')
  expect([updateConnectedApp(mine?.id ?? '', { title: 'x' }), deleteConnectedApp(mine?.id ?? '')]).toEqual([null, false])
})

test('only what a change names is written', () => {
  const app = createConnectedApp({ title: 'Mail', url: 'https://mail.example', pinned: true, notifications: false, color: '#ea4335' })
  expect(app).toMatchObject({ pinned: true, notifications: false, autofillEnabled: true, icon: 'apps', kind: 'web', useCount: 0 })
  expect(updateConnectedApp(app.id, {})?.updatedAt).toBe(app.updatedAt)
  expect(updateConnectedApp(app.id, { color: null, pinned: false })).toMatchObject({ color: null, pinned: false, title: 'Mail' })
  expect(touchConnectedApp(app.id)?.useCount).toBe(1)
  expect(() => createConnectedApp({ title: 'Bad', url: 'javascript:x()' })).toThrow('web address')
})
