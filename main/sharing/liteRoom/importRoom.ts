// Copies the files of a room and makes its desk. The folder itself is only read.
import { readFile } from 'node:fs/promises'
import type { LiteCell, LiteRoomResult } from '../../../bridge/families/liteRoom.ts'
import type { Widget } from '../../../shared/records/widget.ts'
import { startSizeFor } from '../../../shared/widgetSizes.ts'
import { reportNodeCreated, reportWidget } from '../../calls/objectEvents.ts'
import { importOmbrixFileText } from '../../db/envelope.ts'
import { createFolder } from '../../db/fileManager.ts'
import { createNode } from '../../db/nodes.ts'
import { placeWidgetFile } from '../../db/widgetFiles.ts'
import { createWidget } from '../../db/widgets.ts'
import { ingestFromPath } from '../../files/ingest.ts'
import { OMBRIX_FILE_MAX_BYTES } from '../../links/openedFiles.ts'
import { checkRoomFile, checkRoomFolder, whyFor } from './folder.ts'
import type { LitePage, LiteTile } from './handoffFile.ts'
import { type LaidObject, mapLiteRoomLayout } from './layout.ts'
import { type Left, LITE_ROOM_MAX_TOTAL_BYTES, type LiteRoomPlan } from './plan.ts'
import { liteRoomNothing, liteRoomSummary, shortFolder } from './words.ts'

type Place = { taskId: string; x: number; y: number; width: number; height: number }
interface Brought {
  tile: LiteTile
  kind?: string
  isLive: boolean
  put: (place: Place) => Widget | null
}

async function takeOwnFile(path: string, tile: LiteTile, folderId: string): Promise<Brought | null> {
  const taken = await importOmbrixFileText(await readFile(path, 'utf8'), folderId)
  if (!taken.ok) return null
  if (taken.kind === 'widget') {
    const { id, kind } = taken.file
    return { tile, kind, isLive: true, put: (place) => placeWidgetFile(id, place) }
  }
  const { id, docType, title } = taken.document
  return { tile, kind: docType, isLive: true, put: (place) => createWidget({ ...place, kind: docType, title, content: id, color: null }) }
}
async function takePlainFile(path: string, tile: LiteTile, folderId: string): Promise<Brought> {
  const { name } = tile
  const { id } = await ingestFromPath(path, { originalName: name, parentId: folderId })
  return { tile, isLive: false, put: (place) => createWidget({ ...place, kind: 'file', title: name, content: id, color: null }) }
}

interface Limits {
  home: string
  maxBytes?: number
  ombrixFileMaxBytes?: number
}
async function copyFiles(
  plan: LiteRoomPlan,
  real: string,
  { maxBytes = LITE_ROOM_MAX_TOTAL_BYTES, ombrixFileMaxBytes = OMBRIX_FILE_MAX_BYTES }: Limits,
) {
  const brought: Brought[] = []
  const leftOut: Left[] = [...plan.leftOut]
  const asPlain: string[] = []
  let total = 0
  let folderId: string | null = null
  for (const tile of plan.bring) {
    const { name } = tile
    const found = await checkRoomFile(real, name)
    if (!found.ok || total + found.size > maxBytes) {
      leftOut.push({ name, why: found.ok ? 'size' : found.why })
      continue
    }
    try {
      folderId ??= createFolder(null, plan.room.name).id
      const own = tile.ombrixFile && found.size <= ombrixFileMaxBytes ? await takeOwnFile(found.path, tile, folderId) : null
      brought.push(own ?? (await takePlainFile(found.path, tile, folderId)))
      if (tile.ombrixFile && !own) asPlain.push(name)
      total += found.size
    } catch (error) {
      leftOut.push({ name, why: whyFor(error) })
    }
  }
  return { brought, leftOut, asPlain }
}

const hostOf = (url: string) => URL.parse(url)?.host ?? url
const putPage = (page: LitePage) => (place: Place) =>
  createWidget({ ...place, kind: 'webview', title: page.title || hostOf(page.url), content: page.url, color: null })

export async function importLiteRoom(plan: LiteRoomPlan, limits: Limits): Promise<LiteRoomResult> {
  const { room, pages } = plan
  const folder = await checkRoomFolder(room.folder)
  if (!folder.ok) {
    const shown = shortFolder(room.folder, limits.home)
    const message =
      folder.why === 'denied'
        ? `Ombrix wasn’t allowed to read ${shown}, so nothing was brought in. Allow Ombrix in System Settings › Privacy & Security › Files and Folders, then send the room again from OmbrixLite.`
        : `${shown} isn’t there any more, so nothing was brought in.`
    return { ok: false, stop: 'folder', message }
  }
  const { brought, leftOut, asPlain } = await copyFiles(plan, folder.real, limits)
  if (!brought.length && !pages.length) return { ok: false, stop: 'empty', message: liteRoomNothing({ room, leftOut }) }
  const live = brought.filter(({ isLive }) => isLive).length
  if (live) (await import('../../knowledge/answers/index.ts')).bumpAnswerCacheVersion()

  const node = createNode({ parentId: null, kind: 'task', title: room.name })
  reportNodeCreated(node)
  const puts = new Map<string, (place: Place) => Widget | null>()
  const objects: LaidObject[] = [
    ...brought.map(({ tile, kind, put }): LaidObject => {
      puts.set(tile.name, put)
      const size = kind ? startSizeFor(kind) : null
      return { key: tile.name, kind: 'file', desk: tile.desk, cell: tile.workcentre, ...(size && { size }) }
    }),
    ...pages.map((page, at): LaidObject => {
      puts.set(`page/${at}`, putPage(page))
      return { key: `page/${at}`, kind: 'page', desk: page.desk, cell: page.workcentre }
    }),
  ]
  const layout = mapLiteRoomLayout(objects, room.cols, room.view)
  const widgets: Widget[] = []
  const items: Record<string, LiteCell> = {}
  for (const key of layout.order) {
    const place = layout.canvas.get(key)
    const widget = place && puts.get(key)?.({ taskId: node.id, ...place })
    if (!widget) continue
    widgets.push(widget)
    reportWidget('WidgetCreated', widget)
    const cell = layout.workcentre?.items[key]
    if (cell) items[widget.id] = cell
  }
  return {
    ok: true,
    title: room.name,
    node,
    widgets,
    workcentre: layout.workcentre && { cols: layout.workcentre.cols, items },
    view: layout.view,
    files: brought.length,
    pages: pages.length,
    leftOut,
    live,
    summary: liteRoomSummary({ name: room.name, files: brought.length, pages: pages.length, leftOut, live, asPlain }),
  }
}
