// Links to a widget, a document, a folder of Files or a file.
import { useState } from 'react'
import type { ShareScope } from '../../../../shared/records/desk.ts'
import type { KeptBack, ShareSnapshot } from '../../../../shared/sharing/snapshot.ts'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Radio } from '../../lib/kit/Check.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import type { ShareSubject } from '../../lib/services/shareDialog.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { describePrivateKept } from '../links/notes.ts'
import { type MadeLink, useShareLinkStore } from '../links/shareLinksStore.ts'
import { type FileBlob, publicAddress } from '../links/shareServiceClient.ts'
import {
  captureDocFolderShareSnapshot,
  captureDocumentShareSnapshot,
  captureFileShare,
  captureWidgetShareSnapshot,
} from '../links/snapshots.ts'
import { EarlierLinks } from './EarlierLinks.tsx'
import { LinkBox } from './LinkBox.tsx'
import { MailRow } from './MailRow.tsx'
import { MakeLink } from './MakeLink.tsx'
import styles from './ShareDialog.module.css'
import { isGone, NOT_PUBLISHED, nounOf, senderHandle } from './subject.ts'
import { useCopied } from './useCopied.ts'
import { useInviteDomain } from './useInviteDomain.ts'

interface Captured {
  snapshot: ShareSnapshot
  fileBlob?: FileBlob | null
}
async function capture({ kind, id, title }: ShareSubject, fromHandle: string, kept: KeptBack): Promise<Captured | null> {
  if (kind === 'file') return captureFileShare(id, fromHandle)
  if (kind === 'widget') {
    const widget = useWidgetStore.getState().widgets.find((one) => one.id === id) ?? (await api.widgets.get(id))
    return widget && { snapshot: await captureWidgetShareSnapshot(widget, fromHandle, kept) }
  }
  const snapshot = await (kind === 'document'
    ? captureDocumentShareSnapshot(id, fromHandle)
    : captureDocFolderShareSnapshot(id, title, fromHandle))
  return snapshot && { snapshot }
}

export function PlainLinkSection({ subject }: { subject: ShareSubject }) {
  const { kind, id, title } = subject
  const noun = nounOf(kind)
  const [scope, setScope] = useState<ShareScope>('view')
  const [isBusy, setBusy] = useState(false)
  const [made, setMade] = useState<MadeLink | null>(null)
  const [note, setNote] = useState('')
  const [fault, setFault] = useState('')
  const [copied, copy] = useCopied()
  const domain = useInviteDomain()
  const links = useShareLinkStore((state) => state.outgoing).filter((link) => link.kind === kind && link.entityId === id)
  const recipients = useShareLinkStore((state) => state.recipientsByEntity[id])
  const isSignedIn = useAccountStore((state) => state.sessionToken !== null)
  const live = (made && links.find((link) => link.id === made.id && !link.revoked)) ?? links.find(({ revoked }) => !revoked)
  const shown = live && made?.id === live.id ? live : null

  const make = async () => {
    if (isBusy) return
    setBusy(true)
    setFault('')
    try {
      const kept: KeptBack = []
      const fromHandle = senderHandle()
      const captured = await capture(subject, fromHandle ?? 'anonymous', kept)
      if (!captured) throw new Error(isGone(kind))
      const link = await useShareLinkStore.getState().createFor({
        kind,
        entityId: id,
        label: title,
        scope,
        fromHandle,
        createdBy: useAccountStore.getState().account?.handle ?? null,
        ...captured,
      })
      if (!link.published) throw new Error(kind === 'file' && !isSignedIn ? 'Sign in to share a file.' : (link.reason ?? NOT_PUBLISHED))
      setMade(link)
      setNote(describePrivateKept(kept))
      await copy(link.id, publicAddress('share', link.token))
    } catch (error) {
      setFault(error instanceof Error ? error.message : String(error))
    } finally {
      setBusy(false)
    }
  }
  const invite = async (email: string) => {
    if (!live) return null
    const isOutside = domain && email.split('@').pop() !== domain.toLowerCase()
    const question = { title: 'Share outside the organisation?', body: `${email} is outside ${domain}.`, confirmLabel: 'Send share' }
    if (isOutside && !(await askToConfirm(question))) return null
    const { emailDelivered } = await useShareLinkStore.getState().invite(live.token, email)
    return emailDelivered ? `Invite sent to ${email}.` : `${email} added — email will send once the mail provider is configured.`
  }

  return (
    <section className={styles.linkPart}>
      <h3>Anyone with the link</h3>
      <div role="radiogroup" aria-label="What the link allows" className={styles.cards}>
        <Radio
          name="share-scope"
          checked={scope === 'view'}
          onChange={() => setScope('view')}
          label={
            <>
              <b>View only</b>
              <span>Anyone with the link can see this {noun}. No sign-up needed to view.</span>
            </>
          }
        />
        <Radio
          name="share-scope"
          checked={scope === 'copy'}
          onChange={() => setScope('copy')}
          label={
            <>
              <b>View + add to their workspace</b>
              <span>
                Recipient can sign up and it appears in their <strong>Shared with me</strong> sidebar — they can copy it into their own
                workspace.
              </span>
            </>
          }
        />
      </div>
      {shown ? (
        <>
          <p role="status">Link ready{copied === shown.id && ' — copied!'}</p>
          <LinkBox
            address={publicAddress('share', shown.token)}
            isCopied={copied === shown.id}
            copy={() => copy(shown.id, publicAddress('share', shown.token))}
          />
          {note && (
            <p className={styles.kept}>
              <SymbolIcon name="lock" size={16} />
              {note}
            </p>
          )}
        </>
      ) : (
        <MakeLink isBusy={isBusy} make={make} />
      )}
      {fault && (
        <p role="alert" className={styles.bad}>
          {fault}
        </p>
      )}
      {live && isSignedIn && (
        <>
          <h3>Invite by email</h3>
          <MailRow label="Invite" send={invite}>
            {recipients?.map(({ email, handle, status }) => (
              <p key={email} className={styles.row}>
                <span>{handle?.trim() || email}</span>
                <span className={styles.quiet}>{status === 'accepted' ? 'joined' : 'invited'}</span>
              </p>
            ))}
          </MailRow>
        </>
      )}
      <EarlierLinks links={links.filter((link) => link.id !== shown?.id)} copied={copied} copy={copy} />
    </section>
  )
}
