// Links to a desk or a room: one to look at, or one that opens the whole desk in a browser and can be taken along.
import { useCallback, useEffect, useState } from 'react'
import type { Node } from '../../../../shared/records/node.ts'
import type { KeptBack, ShareSnapshot } from '../../../../shared/sharing/snapshot.ts'
import { useDeskViewModeStore } from '../../desk/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { SelectField } from '../../lib/kit/Field.tsx'
import { Segmented } from '../../lib/kit/Tabs.tsx'
import { openAddress } from '../../lib/services/openAddress.ts'
import { useAccountStore } from '../../lib/stores/account.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { EXPIRY_CHOICES, type Expiry, endOf, remainingTime } from '../links/expiry.ts'
import { describeLeftOut, describePrivateKept } from '../links/notes.ts'
import { useShareLinkStore } from '../links/shareLinksStore.ts'
import { publicAddress } from '../links/shareServiceClient.ts'
import { captureDeskShareSnapshot, captureFolderShareSnapshot } from '../links/snapshots.ts'
import { createDeskLinkShare, type EphemeralShare, listDeskLinkShares } from '../links/usableDesks.ts'
import { describePresentationChoices } from '../presentation/choices.ts'
import { SharePresentationSection } from '../presentation/SharePresentationSection.tsx'
import { useSharePresentation } from '../presentation/useSharePresentation.ts'
import { EarlierLinks } from './EarlierLinks.tsx'
import { LinkBox } from './LinkBox.tsx'
import { MailRow } from './MailRow.tsx'
import { MakeLink } from './MakeLink.tsx'
import styles from './ShareDialog.module.css'
import { isGone, NOT_PUBLISHED, nounOf, senderHandle } from './subject.ts'
import { UsableDeskRow } from './UsableDeskRow.tsx'
import { useCopied } from './useCopied.ts'

type Mode = 'read' | 'use'
const MODES = [
  { value: 'read', label: 'Can look' },
  { value: 'use', label: 'Can use a copy' },
] as const
interface Made {
  mode: Mode
  address: string
  token: string
  /** Of the choices about views and websites. */
  revision: number
  note: string
  warning: string
}

const tellEnd = (expiry: Expiry, expiresAt: number | null) =>
  expiry === 'never' && expiresAt !== null
    ? `The server gave this link an end date anyway (${remainingTime(expiresAt).replace(/ left$/, '')} from now): it does not support links that never expire yet.`
    : ''

function useUsableDesks(rootId: string) {
  const isSignedIn = useAccountStore((state) => state.sessionToken !== null)
  const [shares, setShares] = useState<readonly EphemeralShare[]>([])
  const [fault, setFault] = useState('')
  const reload = useCallback(async () => {
    try {
      setShares(await listDeskLinkShares(rootId))
      setFault('')
    } catch (error) {
      setFault(error instanceof Error ? error.message : String(error))
    }
  }, [rootId])
  useEffect(() => {
    if (isSignedIn) void reload()
  }, [isSignedIn, reload])
  return { shares, fault, reload }
}

interface Props {
  kind: 'folder' | 'task'
  id: string
  title: string
}
export function DeskLinkSection({ kind, id, title }: Props) {
  const noun = nounOf(kind)
  const [mode, setMode] = useState<Mode>('read')
  const [expiry, setExpiry] = useState<Expiry>('7')
  const [mayCopy, setMayCopy] = useState(false)
  const [made, setMade] = useState<Made | null>(null)
  const [isBusy, setBusy] = useState(false)
  const [isHeld, setHeld] = useState(false)
  const [fault, setFault] = useState('')
  const [copied, copy] = useCopied()
  const { shares, fault: listFault, reload } = useUsableDesks(id)
  const links = useShareLinkStore((state) => state.outgoing).filter((link) => link.kind === kind && link.entityId === id)
  const hasUsable = made?.mode === 'use' || shares.length > 0
  const viewMode = useDeskViewModeStore.getState().get(id)
  const presentation = useSharePresentation({ kind, id, viewMode }, mode === 'use' && hasUsable)
  const shown = made?.mode === mode ? made : null

  const makeReadLink = async (): Promise<Made> => {
    const node = useNodeStore.getState().nodes.find((one) => one.id === id)
    if (!node) throw new Error(isGone(kind))
    const kept: KeptBack = []
    const fromHandle = senderHandle()
    const snapshot = await capture(node, fromHandle ?? 'anonymous', kept)
    const link = await useShareLinkStore.getState().createFor({
      kind,
      entityId: id,
      label: title,
      scope: mayCopy ? 'copy' : 'view',
      expiresAt: endOf(expiry),
      snapshot,
      fromHandle,
      createdBy: useAccountStore.getState().account?.handle ?? null,
    })
    if (!link.published) throw new Error(link.reason ?? NOT_PUBLISHED)
    const note = describePrivateKept(kept)
    return {
      mode: 'read',
      address: publicAddress('share', link.token),
      token: link.token,
      revision: presentation.revision,
      note,
      warning: '',
    }
  }
  const makeUsableDesk = async (): Promise<Made> => {
    const sent = await createDeskLinkShare(id, expiry, presentation.request(), (settled) => {
      if (settled.ok) setMade((link) => (link?.token === settled.share.token ? { ...link, note: describeLeftOut(settled) } : link))
    })
    if (!sent.ok || !sent.url) throw new Error((!sent.ok && sent.error) || 'Could not create the link.')
    void reload()
    const warning = tellEnd(expiry, sent.share.expiresAt)
    return {
      mode: 'use',
      address: sent.url,
      token: sent.share.token,
      revision: presentation.revision,
      note: describeLeftOut(sent),
      warning,
    }
  }
  const make = async () => {
    if (isBusy) return
    setBusy(true)
    setFault('')
    try {
      const link = await (mode === 'use' ? makeUsableDesk() : makeReadLink())
      setMade(link)
      await copy(link.token, link.address)
    } catch (error) {
      setFault(error instanceof Error ? error.message : String(error))
    } finally {
      setBusy(false)
    }
  }
  const mail = async (email: string) => {
    if (!shown) return null
    if (shown.mode === 'read' && useAccountStore.getState().sessionToken) {
      const { emailDelivered } = await useShareLinkStore.getState().invite(shown.token, email)
      return emailDelivered
        ? `Sent to ${email}. It is also in their Shared with me.`
        : `${email} was added — the email sends once mail is configured.`
    }
    const subject = encodeURIComponent(`A Ombrix ${noun}: ${title}`)
    const body = encodeURIComponent(`Open this in your browser — no account or install needed:\n\n${shown.address}\n`)
    await openAddress(`mailto:${encodeURIComponent(email)}?subject=${subject}&body=${body}`)
    return 'Your mail app has it, ready to send.'
  }
  const isChanged = shown?.mode === 'use' && shown.revision !== presentation.revision
  const summary = describePresentationChoices(
    kind,
    presentation.choices,
    presentation.sites.map(({ widgetId, result }) => ({ widgetId, options: result?.options })),
  )

  return (
    <section className={styles.linkPart}>
      <div className={styles.row}>
        <h3>Anyone with the link</h3>
        <Segmented label="What the link allows" value={mode} options={MODES} onChange={setMode} />
      </div>
      {shown ? (
        <LinkBox address={shown.address} isCopied={copied === shown.token} copy={() => copy(shown.token, shown.address)} />
      ) : (
        <MakeLink isBusy={isBusy} make={make} />
      )}
      {fault && (
        <p role="alert" className={styles.bad}>
          {fault}
        </p>
      )}
      {!shown && (
        <>
          <div className={styles.row}>
            <span>Works for</span>
            <SelectField
              aria-label="How long the link works"
              className={styles.pick}
              value={expiry}
              options={EXPIRY_CHOICES}
              onChange={setExpiry}
            />
          </div>
          {mode === 'read' && (
            <Check className={styles.choice} checked={mayCopy} onChange={setMayCopy} label="Let them add it to their own workspace" />
          )}
          {mode === 'read' && mayCopy && (
            <p className={styles.note}>Files on it go along as pictures. “Can use a copy” sends the files themselves.</p>
          )}
        </>
      )}
      {mode === 'use' && hasUsable && <SharePresentationSection kind={kind} presentation={presentation} />}
      {isChanged && <p className={styles.note}>The link opens as before until you choose “Update link” below.</p>}
      {shown?.note && (
        <p className={styles.kept}>
          <SymbolIcon name="lock" size={16} />
          {shown.note}
        </p>
      )}
      {shown?.warning && <p className={styles.note}>{shown.warning}</p>}
      {shown && <MailRow label="Send" send={mail} />}
      {mode === 'use' && shares.length > 0 && (
        <ul className={styles.links}>
          {shares.map((share) => (
            <UsableDeskRow key={share.token} {...{ share, noun, summary, presentation, isHeld, setHeld, copied, copy, reload }} />
          ))}
        </ul>
      )}
      {mode === 'use' && listFault && <p className={styles.note}>{listFault}</p>}
      {mode === 'read' && <EarlierLinks links={links.filter(({ token }) => token !== shown?.token)} copied={copied} copy={copy} />}
    </section>
  )
}

const capture = (node: Node, fromHandle: string, kept: KeptBack): Promise<ShareSnapshot> =>
  node.kind === 'folder'
    ? captureFolderShareSnapshot(node, useNodeStore.getState().nodes, fromHandle, kept)
    : captureDeskShareSnapshot(node, fromHandle, kept)
