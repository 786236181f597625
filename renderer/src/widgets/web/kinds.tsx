// Live sites on a desk.
import type { WidgetKindBody } from '../../lib/widgetBodies.ts'
import { siteRows } from './siteRows.ts'

export const kinds: WidgetKindBody[] = [
  {
    kind: ['webview', 'pdf', 'gdoc', 'gsheet', 'gslide', 'email'],
    load: () => import('./BrowserWidget.tsx'),
    // Its header holds the address and the way back.
    inline: 'full',
    menuRows: siteRows,
    // A site keeps its page, its place in it and its sound wherever the desk goes.
    keepMounted: ({ content }) => content.trim() !== '',
  },
]
