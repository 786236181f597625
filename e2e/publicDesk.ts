// A desk with a bit of everything, the dialog that makes it public, and a browser as anybody has it, without the application.
import { type Browser, chromium, type Page } from 'playwright-core'
import { findBrowser } from '../main/platform/browser.ts'

export const startPlainBrowser = (): Promise<Browser> => chromium.launch({ executablePath: findBrowser() ?? '' })

/** Sixty widgets. What is private says "SECRET". */
export async function openFilledDesk(page: Page): Promise<string> {
  const deskId = await page.evaluate<string>(`(async () => {
    const desk = await api.nodes.create({ kind: 'task', title: 'Village fair' })
    let at = 0
    const put = (kind, title, content) => api.widgets.create({
      taskId: desk.id, kind, title, content, x: (at % 8) * 320, y: Math.floor(at++ / 8) * 260, width: 300, height: 240,
    })
    const table = await api.tables.create({ title: 'Stalls', schema: { columns: [{ id: 'name', label: 'Name', type: 'text' }] } })
    for (let k = 0; k < 40; k++) await api.tables.createRow({ tableId: table.id, cells: { name: 'Stall ' + k } })
    const line = (text) => ({ type: 'paragraph', content: [{ type: 'text', text }] })
    const programme = await api.documents.create({
      docType: 'doc', title: 'Programme', body: { type: 'doc', content: [line('The band plays at <b>eleven</b>.')] },
    })
    const node = { shape: 'process', color: '#2563eb', width: 200, height: 80, x: 0 }
    const nodes = [{ ...node, id: 'a', y: 0, label: 'Gate' }, { ...node, id: 'b', y: 200, label: 'Stage' }]
    const map = await api.documents.create({
      docType: 'map', title: 'Plan', body: { version: 1, viewport: { x: 0, y: 0, zoom: 1 }, nodes, edges: [{ id: 'e', source: 'a', target: 'b' }] },
    })
    const picture = async (name) => {
      const canvas = new OffscreenCanvas(1200, 800)
      const pen = canvas.getContext('2d')
      const ground = pen.createLinearGradient(0, 0, 1200, 800)
      for (const [place, colour] of [[0, 'teal'], [1, 'gold']]) ground.addColorStop(place, colour)
      pen.fillStyle = ground
      pen.fillRect(0, 0, 1200, 800)
      const blob = await canvas.convertToBlob({ type: 'image/jpeg' })
      const buffer = new Uint8Array(await blob.arrayBuffer())
      return (await api.files.ingestBuffer({ buffer, originalName: name, mimeType: 'image/jpeg' })).id
    }
    await put('table', 'Stalls', table.id)
    await put('doc', 'Programme', programme.id)
    await put('map', 'Plan', map.id)
    for (const name of ['Meadow.jpg', 'Poster.jpg']) await put('file', name, await picture(name))
    await put('agent', 'Helper', JSON.stringify({ instruction: 'SECRET instruction' }))
    await put('chat-thread', 'Chat', 'SECRET chat')
    await put('webhook', 'Hook', JSON.stringify({ url: 'https://hooks.example.org/SECRET' }))
    for (let k = 0; k < 12; k++) await put('markdown', 'List ' + k, '# Part ' + k + '\\n\\n- one\\n- **two**')
    while (at < 60) await put('sticky', '', 'Note ' + at)
    await __zvNodes.getState().refresh()
    __zvView.getState().goTask(desk.id)
    return desk.id
  })()`)
  await page.getByTestId('desk-canvas').waitFor()
  // Not by a condition that the page looks at itself: its security policy forbids that.
  while (!(await page.evaluate('__zvWidgets.getState().widgets.length === 60'))) await page.waitForTimeout(20)
  return deskId
}

export async function openShareDialog(page: Page): Promise<void> {
  await page.getByTestId('desk-context-trigger').click()
  await page.getByTestId('desk-context-share').click()
  await page.getByRole('button', { name: 'Create link & copy' }).waitFor()
}
/** Shown without the "http://" in front. */
export async function addressOf(page: Page, kind: 'share' | 'use' | 'live'): Promise<string> {
  const field = page.locator(`[role=dialog] input[value*="/${kind}/"]`)
  return `http://${(await field.inputValue()).replace(/^https?:\/\//, '')}`
}
