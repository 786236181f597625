// The application's own addresses: stored files, the documents of custom widgets, and media for development.
import { existsSync } from 'node:fs'
import { extname, join, resolve, sep } from 'node:path'
import { EMPTY_PAGE_HOST, widgetIdOfHost } from '../../shared/customWidgets/pageHost.ts'
import { fromWidgetFileRef } from '../../shared/widgetFiles.ts'
import { getFile } from '../db/files.ts'
import { getWidgetFile } from '../db/widgetFiles.ts'
import { getWidget } from '../db/widgets.ts'
import type { AddressReply, AddressRequest } from '../platform/contract.ts'
import { arrivalOf } from '../sync/sharedFiles.ts'
import { composeCustomWidgetDocument, cspFor, EMPTY_PAGE } from '../web/customWidget/document.ts'

export const LOCAL_FILE_PARTITION = 'zv-local-files'
export const LOCAL_FILE_SESSION_REFUSED = ['http', 'https'] as const

const say = (status: number, body: string): AddressReply => ({ status, headers: { 'Content-Type': 'text/plain; charset=utf-8' }, body })

export async function refuseWeb(): Promise<AddressReply> {
  return say(403, 'This view opens files from this computer only.')
}

/** A picture in place of the one that is still to come: text, slides and designs show it where that one will stand. */
function sayWhereItIs(id: string): AddressReply {
  const arrival = arrivalOf(id)
  if (arrival === 'gone' || arrival === 'here') return say(404, 'Not found')
  const words = arrival === 'stays' ? 'Stays with whoever added it' : 'On its way'
  const body = `<svg xmlns="http://www.w3.org/2000/svg" width="320" height="180" viewBox="0 0 320 180">
<rect x="1" y="1" width="318" height="178" rx="8" fill="#8888" fill-opacity=".12" stroke="#888" stroke-opacity=".5" stroke-dasharray="4 4"/>
<text x="160" y="95" text-anchor="middle" font-family="system-ui, sans-serif" font-size="15" fill="#888">${words}</text></svg>`
  return { status: 200, headers: { 'Content-Type': 'image/svg+xml', 'Cache-Control': 'no-store' }, body }
}

export async function serveStoredFile({ host }: AddressRequest): Promise<AddressReply> {
  try {
    const file = getFile(host)
    if (!file || !existsSync(file.storedPath)) return sayWhereItIs(host)
    return {
      status: 200,
      headers: { 'Content-Type': file.mimeType ?? 'application/octet-stream', 'Cache-Control': 'no-cache' },
      body: { file: file.storedPath },
    }
  } catch (error) {
    return say(500, `zv-file error: ${error}`)
  }
}

type Inputs = (widgetId: string) => Promise<readonly unknown[]>
let resolveInputs: Inputs = async () => []
/** The knowledge service reads what is wired into a widget. */
export function setWidgetInputs(resolve: Inputs): void {
  resolveInputs = resolve
}

const widgetPage = (body: string, net: boolean): AddressReply => ({
  status: 200,
  headers: {
    'Content-Type': 'text/html; charset=utf-8',
    'Content-Security-Policy': cspFor(net),
    'Cache-Control': 'no-store',
    // Without these two the window's page shows an empty frame.
    'Cross-Origin-Embedder-Policy': 'credentialless',
    'Cross-Origin-Resource-Policy': 'cross-origin',
  },
  body,
})

export async function serveWidgetDocument({ host, query }: AddressRequest): Promise<AddressReply> {
  try {
    if (!host) return say(400, 'No work widget id.')
    if (host === EMPTY_PAGE_HOST) return widgetPage(EMPTY_PAGE, false)
    // One that is looked at in Files stands on no desk.
    const widgetId = widgetIdOfHost(host)
    const fileId = fromWidgetFileRef(widgetId)
    const widget = fileId ? getWidgetFile(fileId) : getWidget(widgetId)
    if (!widget) return say(404, 'That work widget no longer exists.')
    if (widget.kind !== 'custom') return say(403, 'Not a custom work widget.')
    let content: Record<string, unknown>
    try {
      content = JSON.parse(widget.content || '{}') ?? {}
    } catch {
      return say(422, 'This work widget could not be read.')
    }
    const { code, state } = content
    if (typeof code !== 'string' || !code.trim()) return say(404, 'This work widget has not been built yet.')
    const net = content.net === true
    const known = typeof state === 'object' && state !== null && !Array.isArray(state) ? (state as Record<string, unknown>) : {}
    // With them the first picture shows real data. Without them it still shows the widget.
    const inputs = await resolveInputs(widgetId).catch((error: unknown) => {
      console.warn('[zv-widget] the inputs could not be read:', error)
      return []
    })
    const document = composeCustomWidgetDocument({
      code,
      state: known,
      net,
      dark: query.get('dark') === '1',
      ground: `#${query.get('ground') ?? ''}`,
      inputs,
    })
    return widgetPage(document, net)
  } catch (error) {
    return say(500, `Could not build this work widget: ${error}`)
  }
}

/** The same for a frame that is there already. What its address would say in plain text stands in the page. */
export async function readWidgetPage(host: string, query: string): Promise<string> {
  const { status, body } = await serveWidgetDocument({
    scheme: 'zv-widget',
    host,
    path: '/',
    query: new URLSearchParams(query),
    range: null,
  })
  return status === 200 ? String(body) : `<!doctype html><p>${String(body).replaceAll('<', '&lt;')}</p>`
}

const MEDIA = new Map([['mock-videos', 'Mock Videos']])
const MEDIA_TYPES = new Map([
  ['.mp4', 'video/mp4'],
  ['.webm', 'video/webm'],
])

export function serveDevFile(folder: string) {
  return async ({ host, path }: AddressRequest): Promise<AddressReply> => {
    try {
      const name = MEDIA.get(host)
      if (!name) {
        console.log('[zv-dev] forbidden subdir:', host)
        return say(403, 'Forbidden')
      }
      const root = join(folder, name)
      const file = resolve(root, decodeURIComponent(path).replace(/^\/+/, ''))
      if (file !== root && !file.startsWith(root + sep)) return say(403, 'Forbidden')
      if (!existsSync(file)) {
        console.log('[zv-dev] file does not exist on disk:', file)
        return say(404, 'Not found')
      }
      const type = MEDIA_TYPES.get(extname(file).toLowerCase()) ?? 'application/octet-stream'
      console.log(`[zv-dev] served ${host}${path} → ${file}`)
      return { status: 200, headers: { 'Content-Type': type, 'Cache-Control': 'no-cache' }, body: { file } }
    } catch (error) {
      console.error('[zv-dev] handler threw:', error)
      return say(500, `zv-dev error: ${error}`)
    }
  }
}
