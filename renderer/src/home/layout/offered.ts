// Which cards can stand on a dashboard now. Each has its file in `tiles`, named after its id; a card without one is not built yet.
import type { ComponentType } from 'react'
import { hasScreen } from '../../lib/view/screen.ts'
import type { HomeSurface, HomeWidgetDef, TileProps } from '../types.ts'
import { HOME_WIDGETS } from './catalogue.ts'

type TileFile = { default: ComponentType<TileProps> }
const files = import.meta.glob<TileFile>('../tiles/*.tsx')

const fileOf = (id: string) => `../tiles/${id.replace(/-(\w)/g, (_, letter: string) => letter.toUpperCase())}.tsx`
export const tileLoader = (id: string): (() => Promise<TileFile>) | null => files[fileOf(id)] ?? null

export const isReady = ({ id, screen }: HomeWidgetDef): boolean => tileLoader(id) !== null && (!screen || hasScreen(screen))

export const offeredWidgets = (surface?: HomeSurface): HomeWidgetDef[] =>
  HOME_WIDGETS.filter((entry) => !entry.retired && isReady(entry) && (!entry.surfaces || (surface && entry.surfaces.includes(surface))))
