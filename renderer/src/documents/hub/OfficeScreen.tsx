// The office applications by their key. Those that make documents begin at the documents hub; the others have screens of their own.
import { useEffect } from 'react'
import type { DocType } from '../../../../shared/records/document.ts'
import { findSectionEntry } from '../../lib/catalogue/navSections.ts'
import { hasScreen } from '../../lib/view/screen.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import OfficeHome from '../office/OfficeHome.tsx'
import DocumentOpen from './DocumentOpen.tsx'
import DocumentsView from './DocumentsView.tsx'

const MAKES: Partial<Record<string, DocType>> = { docs: 'doc', sheets: 'sheet', slides: 'slides', diagrams: 'map' }

export default function OfficeScreen({ app = 'home', doc }: { app?: string; doc?: string }) {
  const docType = MAKES[app]
  const screen = findSectionEntry('office', app)?.screen
  const leadsOn = !doc && !docType && !!screen && hasScreen(screen)
  useEffect(() => {
    // In place of this view, or the way back would lead here and on again.
    if (leadsOn && screen) useViewStore.setState({ view: { kind: screen } as ReturnType<typeof useViewStore.getState>['view'] })
  }, [leadsOn, screen])
  if (doc) return <DocumentOpen documentId={doc} />
  if (docType) return <DocumentsView kind={docType} app={app} />
  return leadsOn ? null : <OfficeHome />
}
