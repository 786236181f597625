// The one place where anything is shared: with people, by a link, or as a page that follows the desk.
import { useEffect } from 'react'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import type { ShareSubject } from '../../lib/services/shareDialog.ts'
import { useShareLinkStore } from '../links/shareLinksStore.ts'
import { LiveWebViewPanel } from '../webView/LiveWebViewPanel.tsx'
import { DeskLinkSection } from './DeskLinkSection.tsx'
import { PlainLinkSection } from './PlainLinkSection.tsx'
import styles from './ShareDialog.module.css'
import { sectionsFor } from './sections.ts'
import { closeShareDialog, useShareDialogStore } from './shareDialogStore.ts'
import { nounOf } from './subject.ts'

const ABOVE_SCREENS = 260

export function ShareDialog({
  kind,
  entityId,
  label,
  onClose,
}: {
  kind: ShareSubject['kind']
  entityId: string
  label: string
  onClose: () => void
}) {
  useEffect(() => {
    useShareLinkStore
      .getState()
      .refresh()
      .catch((error: unknown) => console.error('[sharing] the links could not be read:', error))
  }, [])
  const subject: ShareSubject = { kind, id: entityId, title: label }
  const title = `Share this ${nounOf(kind)}`
  return (
    <ModalDialog label={title} onClose={onClose} z={ABOVE_SCREENS} testId="share-dialog">
      <section className={styles.dialog}>
        <header>
          <div className={styles.heading}>
            <h2>{title}</h2>
            <span>{label || '(untitled)'}</span>
          </div>
          <IconButton icon="close" label="Close" onClick={onClose} />
        </header>
        <div className={styles.body}>
          {sectionsFor(kind).map(([name, { Section }]) => (
            <Section key={name} subject={subject} />
          ))}
          {kind === 'folder' || kind === 'task' ? (
            <DeskLinkSection kind={kind} id={entityId} title={label} />
          ) : (
            <PlainLinkSection subject={subject} />
          )}
          {kind === 'task' && <LiveWebViewPanel deskId={entityId} />}
        </div>
      </section>
    </ModalDialog>
  )
}

export default function OpenShareDialog() {
  const subject = useShareDialogStore((state) => state.subject)
  if (!subject) return null
  const { kind, id, title } = subject
  return <ShareDialog key={`${kind} ${id}`} kind={kind} entityId={id} label={title} onClose={closeShareDialog} />
}
