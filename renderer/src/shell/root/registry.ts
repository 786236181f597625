// Picks up what the areas add to the window: screens, overlays and pieces of the frame. Adding one adds a file, never a line here.
import { type ComponentType, lazy } from 'react'
import { loadOnce } from '../../lib/loadOnce.ts'
import { layers, type Overlay } from '../../lib/view/overlay.ts'
import type { Screen } from '../../lib/view/screen.ts'
import type { Slot, SlotPlace } from '../../lib/view/slot.ts'

type Exported = Record<string, unknown>
const listed = <T>(files: Record<string, Exported>, name: string): T[] =>
  Object.entries(files).flatMap(([path, file]) => {
    const list = file[name]
    if (Array.isArray(list)) return list as T[]
    console.error(`[window] ${path} exports no list named "${name}"`)
    return []
  })

export interface LoadedScreen extends Screen {
  component: ComponentType<object>
}
type Load = Parameters<typeof lazy<ComponentType<object>>>[0]

export const screens = new Map<string, LoadedScreen>(
  listed<Screen>(import.meta.glob('../../**/screens.tsx', { eager: true }), 'screens').map((screen) => {
    const { load, loadForPicture } = loadOnce(screen.load)
    return [screen.kind, { ...screen, load, component: lazy(loadForPicture as Load) }]
  }),
)

export interface LoadedOverlay extends Overlay {
  component: ComponentType
}

/** From the lowest layer to the highest. Nothing lies over the first picture, so their files need not be there for it. */
export async function loadOverlays(): Promise<LoadedOverlay[]> {
  const files = Object.entries(import.meta.glob<Exported>('../../**/overlays.tsx'))
  const loaded = await Promise.all(files.map(async ([path, load]) => [path, await load()] as const))
  return listed<Overlay>(Object.fromEntries(loaded), 'overlays')
    .map((overlay) => ({ ...overlay, component: lazy(overlay.load) }))
    .sort((a, b) => layers[a.layer] - layers[b.layer])
}

const slots = listed<Slot>(import.meta.glob('../../**/slots.tsx', { eager: true }), 'slots').sort((a, b) => a.order - b.order)

export const slotsAt = (place: SlotPlace) => slots.filter((slot) => slot.place === place)
