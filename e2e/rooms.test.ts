// The way to a first desk, and back to one that was deleted, as somebody finds it who opens the application for the first time.
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

let application: Application
beforeAll(async () => {
  application = await startApplication()
})
afterAll(() => application.end())

test('a room and its desks are made, renamed, moved, archived, deleted and brought back', async () => {
  const { page } = application
  const press = (name: string | RegExp, role: 'button' | 'menuitem' = 'button') =>
    page.getByRole(role, { name, exact: true }).first().click()
  const fill = async (label: string, text: string) => {
    await page.getByLabel(label, { exact: true }).fill(text)
    await page.keyboard.press('Enter')
  }
  const card = (name: string) => page.getByRole('article').getByRole('button', { name, exact: true })
  const chooseOn = async (thing: string, action: string) => {
    await card(thing).click({ button: 'right' })
    await press(action, 'menuitem')
  }
  const heading = (name: string) => page.getByRole('heading', { level: 1, name }).waitFor()
  const widgets = () => page.evaluate('__zvWidgets.getState().widgets.map(({ kind }) => kind)')
  const rooms = () =>
    page
      .getByRole('button', { name: /^Rooms/ })
      .first()
      .click()

  await rooms()
  await press('New room')
  await expect.poll(() => page.getByRole('dialog').getByRole('textbox').inputValue()).toBe('New room')
  // The name is marked, so typing takes its place.
  await page.keyboard.type('Mill Lane')
  await page.keyboard.press('Enter')
  await heading('Desks in Mill Lane')

  // From a template by mouse, and an empty one from the keyboard alone.
  await press('New desk')
  await press(/^Brainstorm/)
  await press('Create desk')
  await page.getByTestId('node-details').waitFor({ state: 'detached' })
  await expect.poll(widgets).toEqual(['mindmap', 'sticky', 'sticky'])
  await rooms()
  await card('Mill Lane').press('Enter')
  await page.getByRole('button', { name: 'New desk', exact: true }).press('Enter')
  await fill('Name', 'Kiln')
  await page.getByTestId('node-details').waitFor({ state: 'detached' })
  await expect.poll(widgets).toEqual([])

  await rooms()
  await card('Mill Lane').click()
  await chooseOn('Kiln', 'Rename')
  await page.getByRole('dialog').getByRole('textbox').fill('Kiln tests')
  await page.keyboard.press('Enter')
  await chooseOn('Kiln tests', 'Archive')
  await press('Archived (1)')
  await chooseOn('Kiln tests', 'Unarchive')
  await press('Live desks')

  await press('Select')
  await card('Kiln tests').click()
  await press('Move to room…')
  await press(/^Top level/)
  await expect.poll(() => card('Kiln tests').count()).toBe(0)

  // Deleting the room takes the desk in it along; both come back from the Trash after a restart.
  await rooms()
  await chooseOn('Mill Lane', 'Move to Trash')
  await expect.poll(() => page.evaluate('api.nodes.list().then((all) => all.map(({ title }) => title))')).toEqual(['Kiln tests'])
  await application.stop()
  application = await startApplication({ folder: application.folder })
  await application.page.evaluate(`__zvView.getState().goTrash()`)
  await application.page.getByRole('button', { name: 'Restore' }).click()
  await application.page.getByText('Trash is empty').waitFor()
  await application.page.evaluate(`__zvView.getState().goDesks()`)
  await application.page.getByRole('article').getByRole('button', { name: 'Brainstorm', exact: true }).click()
  await expect.poll(() => application.page.evaluate('__zvWidgets.getState().widgets.length')).toBe(3)
})
