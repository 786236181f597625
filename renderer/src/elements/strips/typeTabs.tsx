// The tabs that come and go with the selected element.
import type { ReactNode } from 'react'
import type { RibbonTab } from '../../editorKit/index.ts'
import type { ElementHost } from '../host.ts'
import { ChartTab, ImageTab, LineTab, ShapeTab, TableTab } from './elementTabs.tsx'

/** `afterImage`: what an editor adds to that of pictures. */
export function typeTabs<Context extends { session: ElementHost }>(afterImage?: ReactNode): readonly RibbonTab<Context>[] {
  const tabs = [
    ['shape', 'Shape', <ShapeTab key="shape" />],
    ['line', 'Line', <LineTab key="line" />],
    [
      'image',
      'Image',
      <>
        <ImageTab />
        {afterImage}
      </>,
    ],
    ['table', 'Table', <TableTab key="table" />],
    ['chart', 'Chart', <ChartTab key="chart" />],
  ] as const
  return tabs.map(([id, label, strip]) => ({
    id,
    label,
    contextual: true,
    visible: ({ session }) => session.single?.type === id,
    render: () => strip,
  }))
}
