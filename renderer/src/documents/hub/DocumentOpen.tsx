// Decides which editor opens a document: that of a widget file, the live one, or the plain one.
import { lazy, Suspense, useEffect, useState } from 'react'
import { PERSONAL_ORG_ID } from '../../../../shared/records/common.ts'
import { api } from '../../lib/api/index.ts'
import { settleDocument } from '../../lib/documentSaver/documentSaver.ts'
import { liveDocuments, useLiveDocuments } from '../../lib/documents/live.ts'
import { liveTwinOf, useLiveTwin } from '../../lib/documents/liveTwins.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useDocumentsStore } from '../../lib/stores/documents.ts'
import { DocumentView, WidgetFileView } from '../index.ts'

/** A line that hardly answers keeps nobody from their own document. */
const LONGEST_ASK_MS = 1500

type Way = 'widget' | 'plain' | { liveId: string }

const LiveEditor = lazy(async () => (await liveDocuments()?.loadEditor()) ?? { default: () => null })

/** Without live documents its type alone decides, which the window mostly knows. */
function knownWay(documentId: string): Way | null {
  if (liveDocuments() && useAccountStore.getState().sessionToken) return null
  const known = useDocumentsStore.getState().list.find(({ id }) => id === documentId)
  return known ? (known.docType === 'widget' ? 'widget' : 'plain') : null
}

async function chooseWay(documentId: string): Promise<Way> {
  const known = knownWay(documentId)
  if (known) return known
  // The token of this moment: a renewed one must not take the editor away while somebody types.
  const token = useAccountStore.getState().sessionToken
  const live = liveDocuments()
  if (token && live) {
    await settleDocument(documentId)
    // What is written into a shared one as if it were private, the others never see.
    if (!liveTwinOf(documentId)) await Promise.race([live.findShared(token), new Promise((done) => setTimeout(done, LONGEST_ASK_MS))])
  }
  const shared = liveTwinOf(documentId)
  // Without a connection it is written in here; the others get it as soon as there is one.
  if (token && live && shared) return (await live.isStillShared(token, documentId, shared)) ? { liveId: shared } : 'plain'
  const document = await api.documents.get(documentId)
  if (document?.docType === 'widget') return 'widget'
  if (!document?.orgId || document.orgId === PERSONAL_ORG_ID || !token || !live) return 'plain'
  const { docType, title, body, orgId } = document
  const draft = { docType, title, body: JSON.stringify(body) }
  return (await live.ensureForOrganisation(token, documentId, orgId, draft).catch(() => false)) ? { liveId: documentId } : 'plain'
}

export default function DocumentOpen({ documentId }: { documentId: string }) {
  const [chosen, setChosen] = useState(() => {
    const way = knownWay(documentId)
    return way && { id: documentId, way }
  })
  const sharedAs = useLiveTwin(documentId)
  const services = useLiveDocuments()
  const isSignedIn = useAccountStore((state) => !!state.sessionToken)
  // biome-ignore lint/correctness/useExhaustiveDependencies: signing in or sharing it may lead to the live editor
  useEffect(() => {
    let isCurrent = true
    chooseWay(documentId).then(
      (way) => isCurrent && setChosen({ id: documentId, way }),
      () => isCurrent && setChosen({ id: documentId, way: 'plain' }),
    )
    return () => {
      isCurrent = false
    }
  }, [documentId, isSignedIn, sharedAs, services])

  if (chosen?.id !== documentId) return null
  if (chosen.way === 'widget') return <WidgetFileView key={documentId} fileId={documentId} />
  if (chosen.way === 'plain') return <DocumentView key={documentId} documentId={documentId} />
  return (
    <Suspense>
      <LiveEditor liveDocId={chosen.way.liveId} />
    </Suspense>
  )
}
