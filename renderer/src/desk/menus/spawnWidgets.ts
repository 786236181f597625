// New widgets that come out of others: placed beside them and wired to them, as one step.
import { findFreeSpot } from '../../../../shared/placement/overlaps.ts'
import type { Spot } from '../../../../shared/placement/types.ts'
import type { Widget, WireType } from '../../../../shared/records/widget.ts'
import type { WidgetSize } from '../../../../shared/widgetSizes.ts'
import { looseObstacles } from '../../lib/deskGeometry/sections.ts'
import { showNotice } from '../../lib/notice/notices.ts'
import { useWidgetStore, widgetById } from '../../lib/stores/widgets.ts'
import { useWidgetLinkStore } from '../../lib/stores/wires.ts'
import { useUndoStore } from '../../lib/undo/undo.ts'
import { findWidgetKind } from '../../lib/widgetKinds.ts'
import { uncoverNew } from '../canvas/addObject.ts'
import { typeIntoNew } from '../canvas/earlyTyping.ts'
import { SPAWN_GAP } from '../constants.ts'
import { placeOf } from '../frame/places.ts'

type Failure = { ok: false; error: string }
export type Spawned = { ok: true; newWidgetId: string } | Failure
const failure = (error: unknown, fallback: string): Failure => ({ ok: false, error: (error instanceof Error && error.message) || fallback })

export interface LinkedWidget {
  sourceWidgetId: string
  kind: string
  title?: string
  content?: string
  width?: number
  height?: number
  wireType?: WireType
  /** The user stays where they are, and is told of it. */
  inBackground?: boolean
}

const connect = (source: Widget, target: string, type?: WireType) =>
  useWidgetLinkStore.getState().create(source.id, target, source.taskId, type)

async function inOneStep<T>(label: string, run: () => Promise<T>): Promise<T> {
  const { beginBatch, endBatch } = useUndoStore.getState()
  beginBatch()
  try {
    return await run()
  } finally {
    endBatch(label)
  }
}

const addLabel = (kind: string) => `Add ${findWidgetKind(kind)?.label ?? 'a'} work widget`

/** The wanted place, or the nearest where it covers nothing. Inside a section places are relative and shown as they are. */
function freeBeside(wanted: Spot & WidgetSize, sectionId: string | null): Spot {
  const spot = sectionId ? wanted : findFreeSpot(wanted, looseObstacles(useWidgetStore.getState().widgets))
  return { x: Math.round(spot.x), y: Math.round(spot.y) }
}

export async function spawnLinkedWidget({ sourceWidgetId, kind, wireType, inBackground, ...given }: LinkedWidget): Promise<Spawned> {
  const source = widgetById(sourceWidgetId)
  if (!source) return { ok: false, error: 'Source tool not found.' }
  const { taskId, color, parentSectionId } = source
  if (!taskId) return { ok: false, error: 'Source tool has no active task.' }
  const entry = findWidgetKind(kind)
  const size = { width: given.width ?? entry?.defaultWidth ?? 280, height: given.height ?? entry?.defaultHeight ?? 200 }
  try {
    return await inOneStep(addLabel(kind), async () => {
      const spot = freeBeside({ x: source.x + source.width + SPAWN_GAP, y: source.y, ...size }, parentSectionId)
      const title = given.title ?? ''
      const content = given.content ?? entry?.defaultContent ?? ''
      const { create, setActive, focusedWidgetId } = useWidgetStore.getState()
      const add = () => create({ taskId, kind, title, content, color, ...spot, ...size, parentSectionId })
      // What comes empty is asked for in order to write in it.
      const widget = await (given.content === undefined && !inBackground ? typeIntoNew(kind, add, true) : add())
      if (!widget?.id) return { ok: false, error: 'Tool create returned no id.' }
      await connect(source, widget.id, wireType)
      if (inBackground) {
        const show = () => {
          uncoverNew(widget)
          useWidgetStore.getState().focusOn(widget.id)
        }
        const action = { label: 'Show', run: show }
        showNotice({ text: 'Opened beside it', icon: 'add_to_queue', action }, 6000)
      } else {
        setActive(widget.id)
        if (given.content === undefined || focusedWidgetId) uncoverNew(widget)
      }
      return { ok: true, newWidgetId: widget.id }
    })
  } catch (error) {
    return failure(error, 'Spawn failed.')
  }
}

export async function spawnAgentFromSources(
  ids: readonly string[],
): Promise<{ ok: true; newWidgetId: string; linkedCount: number } | Failure> {
  const sources = ids.flatMap((id) => widgetById(id) ?? [])
  const [first] = sources
  if (!first) return { ok: false, error: 'No source tools found.' }
  if (!first.taskId) return { ok: false, error: 'Source tools have no active task.' }
  const entry = findWidgetKind('agent')
  const size = { width: entry?.defaultWidth ?? 320, height: entry?.defaultHeight ?? 300 }
  const sectionId = sources.every((one) => one.parentSectionId === first.parentSectionId) ? first.parentSectionId : null
  // Widgets of different sections have only the desk in common.
  const rects = sources.map((one) => (sectionId ? one : (placeOf(one.id) ?? one)))
  const top = Math.min(...rects.map(({ y }) => y))
  const bottom = Math.max(...rects.map(({ y, height }) => y + height))
  const x = Math.max(...rects.map((rect) => rect.x + rect.width)) + SPAWN_GAP
  try {
    return await inOneStep(addLabel('agent'), async () => {
      const spot = freeBeside({ x, y: (top + bottom) / 2 - size.height / 2, ...size }, sectionId)
      const { create, setActive } = useWidgetStore.getState()
      const widget = await create({
        taskId: first.taskId,
        kind: 'agent',
        title: entry?.label ?? 'Agent',
        content: entry?.defaultContent ?? '',
        ...spot,
        ...size,
        parentSectionId: sectionId,
      })
      if (!widget?.id) return { ok: false, error: 'Agent create returned no id.' }
      let linkedCount = 0
      for (const source of sources) if (await connect(source, widget.id).catch(() => null)) linkedCount++
      setActive(widget.id)
      uncoverNew(widget)
      return { ok: true, newWidgetId: widget.id, linkedCount }
    })
  } catch (error) {
    return failure(error, 'Agent spawn failed.')
  }
}

const tellFailure = (result: { ok: true } | Failure) => {
  if (!result.ok) showNotice({ text: `The work widget could not be added: ${result.error}`, icon: 'warning' }, 8000)
}
export const spawnAndTell = async (spec: LinkedWidget) => tellFailure(await spawnLinkedWidget(spec))
export const automateAndTell = async (ids: readonly string[]) => tellFailure(await spawnAgentFromSources(ids))
