// Small pictures of desks, and of rooms as the desks that are in them.
import { useDeferredValue } from 'react'
import type { Widget } from '../../../shared/records/widget.ts'
import type { WidgetSize } from '../../../shared/widgetSizes.ts'
import { looseWidgets } from '../lib/deskGeometry/sections.ts'
import { SymbolIcon } from '../lib/icons/SymbolIcon.tsx'
import { DeskMiniPreview } from '../lib/widgetPreview/DeskMiniPreview.tsx'
import { useDeskWidgets } from './deskWidgets.ts'
import styles from './rooms.module.css'

const MOST = 4
const iconSize = ({ width, height }: WidgetSize) => Math.round(Math.min(width, height) * 0.4)

export function RoomThumbnail({ lists, width, height }: WidgetSize & { lists: readonly (readonly Widget[])[] }) {
  const shown = lists.filter((widgets) => looseWidgets(widgets).length > 0).slice(0, MOST)
  const [only] = shown
  if (!only) return <SymbolIcon name="folder" filled size={iconSize({ width, height })} />
  if (shown.length === 1) return <DeskMiniPreview widgets={only} width={width} height={height} padding={4} />
  const rows = shown.length === 2 ? 1 : 2
  const cell = { width: Math.max(1, (width - 2) / 2), height: Math.max(1, (height - 2 * (rows - 1)) / rows) }
  return (
    <div className={styles.quarters}>
      {shown.map((widgets, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: the pictures have no other identity
        <DeskMiniPreview key={index} widgets={widgets} {...cell} padding={3} />
      ))}
    </div>
  )
}

/** The page stands before its pictures: all of them together take longer than the rest. */
const useAfterPage = () => useDeferredValue(true, false)

/** `deskIds`: the first desks of the room. */
export function RoomPicture({ deskIds, size }: { deskIds: readonly string[]; size: WidgetSize }) {
  const lists = useDeskWidgets(deskIds.slice(0, MOST))
  if (!useAfterPage()) return null
  return <RoomThumbnail lists={lists.filter((list) => list !== undefined)} {...size} />
}

/** `icon`: what stands there while nothing lies on it. */
export function DeskPicture({ deskId, size, icon = 'desk' }: { deskId: string; size: WidgetSize; icon?: string }) {
  const [widgets] = useDeskWidgets([deskId])
  if (!useAfterPage()) return null
  if (!widgets || !looseWidgets(widgets).length) return <SymbolIcon name={icon} size={iconSize(size)} />
  return <DeskMiniPreview widgets={widgets} {...size} />
}
