// What the user makes through the window is whole after the trash, after a kill, and in an export.
import { readFileSync, rmSync } from 'node:fs'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { type Application, startApplication } from './application.ts'

let application: Application
beforeAll(async () => {
  application = await startApplication()
})
afterAll(async () => {
  await application.end()
  rmSync(application.folder, { recursive: true, force: true })
})
const inPage = <T>(code: string) => application.page.evaluate(code) as Promise<T>

const readDesk = (deskId: string) =>
  inPage(`(async () => {
    const widgets = await api.widgets.listByTask('${deskId}')
    const of = (kind) => widgets.find((widget) => widget.kind === kind)?.content
    const file = await api.files.read(of('file'))
    return {
      desk: await api.nodes.get('${deskId}'),
      widgets,
      rows: await api.tables.listRows(of('table')),
      document: await api.documents.get(of('doc')),
      file: file && [file.mimeType, [...file.buffer]],
    }
  })()`)

test('a desk with a note, a table, a document and a file survives trash, kill and restart, and can be exported', async () => {
  const deskId = await inPage<string>(`(async () => {
    const desk = await api.nodes.create({ kind: 'task', title: 'Summer fair' })
    const table = await api.tables.create({ title: 'Stalls', schema: { columns: [{ id: 'name', name: 'Name', type: 'text' }] } })
    for (const name of ['Cakes', 'Books']) await api.tables.createRow({ tableId: table.id, cells: { name } })
    const page = await api.documents.create({ docType: 'doc', title: 'Programme' })
    const file = await api.files.ingestBuffer({ buffer: new Uint8Array([0, 255, 7]), originalName: 'plan.bin' })
    const contents = { note: 'Ask for tents', table: table.id, doc: page.id, file: file.id }
    for (const [kind, content] of Object.entries(contents)) {
      await api.widgets.create({ taskId: desk.id, kind, title: kind, content, x: 40, y: 40, width: 300, height: 200 })
    }
    const [note] = await api.widgets.listByTask(desk.id)
    await api.widgets.update(note.id, { title: 'Tents', x: 400 })
    return desk.id
  })()`)
  const made = await readDesk(deskId)
  expect(made).toMatchObject({ desk: { title: 'Summer fair' }, rows: [{ cells: { name: 'Cakes' } }, { cells: { name: 'Books' } }] })

  await inPage(`api.nodes.delete('${deskId}')`)
  expect(await inPage(`api.nodes.list().then((nodes) => nodes.some(({ id }) => id === '${deskId}'))`)).toBe(false)
  await inPage(`api.nodes.restoreTree('${deskId}')`)
  const restored = await readDesk(deskId)
  const withoutTimes = (value: unknown) => JSON.parse(JSON.stringify(value, (key, item) => (key === 'updatedAt' ? undefined : item)))
  expect(withoutTimes(restored)).toEqual(withoutTimes(made))

  await application.stop('SIGKILL')
  application = await startApplication({ folder: application.folder })
  expect(await readDesk(deskId)).toEqual(restored)

  const { page } = application
  const exported = inPage<{ path: string }>('api.workspaceExport.exportJson()')
  await page.getByTestId('file-picker').getByRole('button', { name: 'Save' }).click()
  const { path } = await exported
  const text = readFileSync(path, 'utf8')
  rmSync(path)
  expect(['Summer fair', 'Ask for tents', 'Cakes', 'Programme'].filter((word) => !text.includes(word))).toEqual([])
})
