// One agreement: its text, who has signed, and what has happened to it.
import { type FormEvent, useEffect, useState } from 'react'
import {
  newSigner,
  nextSigner,
  type Signer,
  type SignRequest,
  type SignRequestStatus,
  signersInOrder,
  splitNames,
} from '../../../../shared/automation/sign.ts'
import { api } from '../../lib/api/index.ts'
import { formatFullMoment } from '../../lib/dates.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip, type ChipProps } from '../../lib/kit/Chip.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { useKeptWords } from '../../lib/kit/keptWords.ts'
import { sendLine } from '../../lib/kit/sendLine.ts'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { recordUndoWithToast } from '../../lib/undo/undo.ts'
import { messageOf } from '../lib/recordStore.ts'
import { Trouble, WorkHead } from '../lib/WorkHead.tsx'
import { useWorkingCopy } from '../lib/workingCopy.ts'
import styles from './Sign.module.css'
import { SigningPanel } from './SigningPanel.tsx'
import { useSignRequestStore } from './signStore.ts'

const STATES: Readonly<Record<SignRequestStatus, { label: string; tone?: ChipProps['tone'] }>> = {
  draft: { label: 'Draft' },
  out_for_signature: { label: 'Out for signature', tone: 'info' },
  completed: { label: 'Completed', tone: 'good' },
  declined: { label: 'Declined', tone: 'bad' },
  voided: { label: 'Voided' },
}
export const StatusChip = ({ status }: Pick<SignRequest, 'status'>) => <Chip tone={STATES[status].tone}>{STATES[status].label}</Chip>
export const signedCount = ({ signers }: Pick<SignRequest, 'signers'>) =>
  `${signers.filter(({ status }) => status === 'signed').length}/${signers.length} signed`

export const turnOf = (request: SignRequest): Signer | null => (request.status === 'out_for_signature' ? nextSigner(request) : null)

function Signature({ signer }: { signer: Signer }) {
  const { signatureKind, signatureData, name } = signer
  if (!signatureData) return null
  if (signatureKind !== 'drawn') return <span className={styles.signature}>{signatureData}</span>
  // As a mask it takes the colour of the text, in every theme.
  const mask = /^data:image\/png;base64,[\w+/=]+$/.test(signatureData) ? `url("${signatureData}")` : 'none'
  return <span role="img" aria-label={`Signature of ${name}`} className={styles.drawn} style={{ maskImage: mask }} />
}

function SignerLine({ signer, isNext, onRemove }: { signer: Signer; isNext: boolean; onRemove: (() => void) | false }) {
  const { order, name, status, signedAt } = signer
  return (
    <li className={styles.signer}>
      <i>{order + 1}</i>
      <span className={styles.who}>
        {name}
        {signedAt && <small>{formatFullMoment(signedAt)}</small>}
      </span>
      <Signature signer={signer} />
      {status === 'signed' && <Chip tone="good">Signed</Chip>}
      {status === 'declined' && <Chip tone="bad">Declined</Chip>}
      {status === 'pending' && (isNext ? <Chip tone="info">Their turn</Chip> : <Chip>Pending</Chip>)}
      {onRemove && <IconButton small icon="close" label={`Remove ${name}`} onClick={onRemove} />}
    </li>
  )
}

function AddSigners({ id, onAdd }: { id: string; onAdd: (names: string[]) => Promise<unknown> }) {
  const [typed, setTyped] = useKeptWords(`signers ${id}`, '')
  const names = splitNames(typed)
  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (!names.length) return
    // What could not be added comes back, and the reason stands below.
    const add = () =>
      onAdd(names).then(
        () => true,
        () => false,
      )
    void sendLine(typed, setTyped, add)
  }
  return (
    <form className={styles.add} onSubmit={submit}>
      <input
        className="zv-field"
        aria-label="Add signers"
        placeholder="Add signers, comma-separated"
        value={typed}
        onChange={(event) => setTyped(event.target.value)}
      />
      <Button type="submit" disabled={!names.length}>
        Add
      </Button>
    </form>
  )
}

/** The certificate, and whether it still fits what stands above it. */
function Certificate({ id, certificate }: { id: string; certificate: string }) {
  const [isSound, setIsSound] = useState<boolean | null>(null)
  useEffect(() => {
    api.sign.check(id).then(setIsSound, (error) => console.error('[sign] the certificate could not be checked:', error))
  }, [id])
  return (
    <section className={styles.certificate}>
      <h3>
        <SymbolIcon name="check_circle" size={18} />
        Completed & certified
      </h3>
      <p>Tamper-evident certificate (sha256 over the agreement + every signature). Signatures are self-attested, not identity-verified.</p>
      <code>{certificate}</code>
      {isSound === true && (
        <p className={styles.sound}>
          <SymbolIcon name="check" size={14} /> Checked just now: text and signatures are unchanged.
        </p>
      )}
      {isSound === false && (
        <p className={styles.broken} role="alert">
          <SymbolIcon name="error" size={14} /> Text or signatures were changed after the last signature. Do not rely on this agreement.
        </p>
      )}
    </section>
  )
}

export function Agreement({ request }: { request: SignRequest }) {
  const { id, title, body, status, signers, audit, certificate } = request
  const error = useSignRequestStore((state) => state.error)
  const { update, send, voidRequest, clearError } = useSignRequestStore.getState()
  const copy = useWorkingCopy(`agreement ${id}`, { title, body }, (patch) => update(id, patch))
  const { value, change, flush } = copy
  const isDraft = status === 'draft'
  const turn = turnOf(request)

  const [signersFault, setSignersFault] = useState<string | null>(null)
  // As the agreement is by the time a step is undone.
  const now = () => useSignRequestStore.getState().requests.find((one) => one.id === id) ?? request
  const putSigners = async (next: Signer[]) => {
    setSignersFault(null)
    try {
      if (now().status !== 'draft') throw new Error('the agreement was sent with those who stand here.')
      await update(id, { signers: next })
    } catch (fault) {
      setSignersFault(`The signers could not be saved: ${messageOf(fault)}`)
      throw fault
    }
  }
  const addSigners = (names: string[]) =>
    putSigners([...signersInOrder(request), ...names.map((name, at) => newSigner(name, signers.length + at))])

  const removeSigner = async (signer: Signer) => {
    const takeOff = () => putSigners(signersInOrder(now()).filter((one) => one.id !== signer.id))
    const bringBack = () =>
      putSigners(
        signersInOrder(now())
          .toSpliced(signer.order, 0, signer)
          .map((one, order) => ({ ...one, order })),
      )
    await takeOff()
    recordUndoWithToast({ label: `Remove ${signer.name}`, undo: bringBack, redo: takeOff })
  }

  const open = async () => {
    // The last words belong to what will be signed.
    if (await flush()) await send(id)
  }
  const end = async () => {
    const question = { title: `Void “${title}”?`, body: 'Nobody can sign it any more.', confirmLabel: 'Void agreement', danger: true }
    if (await askToConfirm(question)) await voidRequest(id)
  }
  return (
    <article className={styles.agreement} data-testid="agreement">
      {error && (
        <div className={styles.error} role="alert">
          <span>{error}</span>
          <IconButton small icon="close" label="Dismiss error" onClick={clearError} />
        </div>
      )}
      <WorkHead
        label="Agreement title"
        value={isDraft ? value.title : title}
        readOnly={!isDraft}
        onChange={(text) => change({ title: text })}
        onLeave={flush}
      >
        {isDraft && signers.length > 0 && (
          <Button tone="primary" icon="send" onClick={() => void open()}>
            Send
          </Button>
        )}
        {status === 'out_for_signature' && <Button onClick={() => void end()}>Void</Button>}
      </WorkHead>
      <p className={styles.state}>
        <StatusChip status={status} />
        {signedCount(request)}
      </p>
      <Trouble>{copy.error && `Could not save the agreement: ${copy.error}`}</Trouble>
      {isDraft ? (
        <textarea
          className={styles.text}
          aria-label="Agreement text"
          placeholder="Paste or write the agreement to be signed…"
          value={value.body}
          onChange={(event) => change({ body: event.target.value })}
          onBlur={() => void flush()}
        />
      ) : (
        <p className={styles.text}>{body || 'No agreement text.'}</p>
      )}
      <h3>Signers (in order)</h3>
      {signers.length ? (
        <ol className={styles.signers}>
          {signersInOrder(request).map((signer) => (
            <SignerLine
              key={signer.id}
              signer={signer}
              isNext={signer.id === turn?.id}
              onRemove={isDraft && (() => void removeSigner(signer).catch(() => {}))}
            />
          ))}
        </ol>
      ) : (
        <p className={styles.quiet}>No signers yet — add some while this is a draft.</p>
      )}
      {isDraft && <AddSigners key={id} id={id} onAdd={addSigners} />}
      {isDraft && <p className={styles.quiet}>Everybody signs on this computer, one after the other.</p>}
      <Trouble>{signersFault}</Trouble>
      {turn && <SigningPanel key={turn.id} requestId={id} signer={turn} />}
      {status === 'completed' && certificate && <Certificate id={id} certificate={certificate} />}
      <h3>Audit trail</h3>
      <ul className={styles.audit}>
        {audit.map(({ at, event, detail }, place) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: entries are only ever added at the end
          <li key={place} className={styles.event}>
            <span>
              {event.charAt(0).toUpperCase() + event.slice(1)}
              {detail && ` · ${detail}`}
            </span>
            <small>{formatFullMoment(at)}</small>
          </li>
        ))}
      </ul>
    </article>
  )
}
