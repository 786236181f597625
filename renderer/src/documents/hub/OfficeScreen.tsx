// The office applications by their key. Those that make documents begin at the documents hub; the others have screens of their own.
import { useEffect } from 'react'
import type { DocType } from '../../../../shared/records/document.ts'
import { findSectionEntry } from '../../lib/catalogue/navSections.ts'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { hasScreen } from '../../lib/view/screen.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import type { ViewKind } from '../../lib/view/views.ts'
import DocumentOpen from './DocumentOpen.tsx'
import DocumentsView from './DocumentsView.tsx'

const MAKES: Partial<Record<string, DocType>> = { home: 'doc', docs: 'doc', sheets: 'sheet', slides: 'slides', diagrams: 'map' }
const SCREENS = {
  mail: 'mail',
  inbox: 'inbox',
  chat: 'messages',
  meet: 'meetings',
  sign: 'sign',
  calendar: 'calendar',
  files: 'files',
  vault: 'vault',
  browser: 'browser',
  design: 'design',
  draw: 'draw',
} as const satisfies Partial<Record<string, ViewKind>>

export default function OfficeScreen({ app = 'home', doc }: { app?: string; doc?: string }) {
  const docType = MAKES[app]
  const screen: ViewKind | undefined = Object.hasOwn(SCREENS, app) ? SCREENS[app as keyof typeof SCREENS] : undefined
  const leadsOn = !doc && !docType && !!screen && hasScreen(screen)
  useEffect(() => {
    // In place of this view, or the way back would lead here and on again.
    if (leadsOn && screen) useViewStore.setState({ view: { kind: screen } as ReturnType<typeof useViewStore.getState>['view'] })
  }, [leadsOn, screen])
  if (doc) return <DocumentOpen documentId={doc} />
  if (docType) return <DocumentsView kind={docType} isOneApp={app !== 'home'} />
  if (leadsOn) return null
  const entry = findSectionEntry('office', app)
  return (
    <EmptyState icon={entry?.icon ?? 'apps'} title={`${entry?.label ?? 'This application'} is not here yet`}>
      Everything else goes on as usual.
    </EmptyState>
  )
}
