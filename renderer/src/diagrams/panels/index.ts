// The floating panels of a diagram.
import type { ComponentType } from 'react'
import type { DiagramContext } from '../editor/context.ts'
import { BindingPanel, DataFieldsPanel, LinkPanel } from './DataPanel.tsx'
import { IconPanel } from './IconPanel.tsx'
import { LayersPanel } from './LayersPanel.tsx'
import { LibraryPanel } from './LibraryPanel.tsx'

export interface DiagramPanel {
  id: string
  title: string
  icon: string
  width?: number
  Body: ComponentType<{ context: DiagramContext }>
}

export const DIAGRAM_PANELS: readonly DiagramPanel[] = [
  { id: 'library', title: 'Shape library', icon: 'category', width: 272, Body: LibraryPanel },
  { id: 'layers', title: 'Layers', icon: 'layers', width: 300, Body: LayersPanel },
  { id: 'icon', title: 'Icon', icon: 'emoji_symbols', width: 272, Body: IconPanel },
  { id: 'link', title: 'Link and notes', icon: 'link', width: 280, Body: LinkPanel },
  { id: 'data-fields', title: 'Custom data', icon: 'data_object', width: 300, Body: DataFieldsPanel },
  { id: 'binding', title: 'Data source', icon: 'table_chart', width: 300, Body: BindingPanel },
]
