// The panes beside a document: its own, then those that come with it.
import { lazy, Suspense, useMemo } from 'react'
import { type SidePane, SidePaneTabs } from '../../editorKit/index.ts'
import { CommentsPane, type DocCommenting } from '../panes/CommentsPane.tsx'
import { OutlinePane } from '../panes/OutlinePane.tsx'

// The cards of the assistant come with it, and most documents are written without.
const AssistPane = lazy(() => import('../panes/AssistPane.tsx'))

/** Its four tabs fit side by side, with a count of comments. */
const WIDTH = 348

interface DocSidePaneProps {
  active: string | null
  onChange: (id: string | null) => void
  commenting: DocCommenting | undefined
  more: readonly SidePane[] | undefined
}

export function DocSidePane({ active, onChange, commenting, more }: DocSidePaneProps) {
  const open = commenting?.threads.filter(({ resolved }) => !resolved).length ?? 0
  const panes = useMemo<SidePane[]>(
    () => [
      {
        id: 'ai',
        title: 'OmbrixAssist',
        icon: 'auto_awesome',
        render: () => (
          <Suspense>
            <AssistPane />
          </Suspense>
        ),
      },
      {
        id: 'comments',
        title: 'Comments',
        icon: 'comment',
        ...(open && { badge: String(open) }),
        render: () => <CommentsPane commenting={commenting} />,
      },
      { id: 'outline', title: 'Outline', icon: 'format_list_bulleted', render: () => <OutlinePane /> },
      ...(more ?? []),
    ],
    [commenting, open, more],
  )
  return <SidePaneTabs panes={panes} activeId={active} onChange={onChange} width={WIDTH} testid="doc-side" />
}
