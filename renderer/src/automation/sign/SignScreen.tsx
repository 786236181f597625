// Agreements that people sign one after another on this computer.
import { useEffect, useMemo } from 'react'
import type { SignRequest } from '../../../../shared/automation/sign.ts'
import { isPersonalOrg } from '../../../../shared/organisation.ts'
import { formatMoment } from '../../lib/dates.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { EmptyState } from '../../lib/kit/EmptyState.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { join } from '../../lib/kit/join.ts'
import { hasKeptWords } from '../../lib/kit/keptWords.ts'
import { Skeleton } from '../../lib/kit/Skeleton.tsx'
import { MetricTile } from '../../lib/page/MetricTile.tsx'
import { PageHeader } from '../../lib/page/PageHeader.tsx'
import { askToConfirm } from '../../lib/prompt/prompts.ts'
import { useOrgStore } from '../../lib/stores/organisations.ts'
import { useViewStore } from '../../lib/view/viewStore.ts'
import { useRemembered } from '../lib/remembered.ts'
import { useIntent } from '../lib/useIntent.ts'
import { Trouble } from '../lib/WorkHead.tsx'
import { Agreement, StatusChip, signedCount } from './Agreement.tsx'
import { Composer } from './Composer.tsx'
import styles from './Sign.module.css'
import { useSignRequestStore } from './signStore.ts'

async function askToDelete({ id, title, signers }: SignRequest): Promise<boolean> {
  const isSigned = signers.some(({ status }) => status === 'signed')
  const body = isSigned ? 'Its signatures and its certificate are gone for good.' : 'Its text is gone for good.'
  if (!(await askToConfirm({ title: `Delete “${title}”?`, body, confirmLabel: 'Delete agreement', danger: true }))) return false
  await useSignRequestStore.getState().remove(id)
  return true
}

export default function SignScreen() {
  const { requests, loaded, error } = useSignRequestStore()
  const [selected, setSelected] = useRemembered<string | null>('open sign', null)
  const organisation = useOrgStore((state) => state.activeOrgId)
  // What was begun in one organisation is not to be signed in another.
  const words = isPersonalOrg(organisation) ? 'new agreement' : `new agreement ${organisation}`
  const isBegun = useMemo(() => hasKeptWords(words), [words])
  const [isComposing, setIsComposing] = useRemembered(words, isBegun)
  useEffect(() => void useSignRequestStore.getState().load(), [])
  const view = useViewStore((state) => state.view)
  useEffect(() => {
    if (view.kind === 'sign' && view.requestId) setSelected(view.requestId)
  }, [view, setSelected])
  const compose = () => {
    setSelected(null)
    setIsComposing(true)
  }
  useIntent('sign', compose)

  const count = (status: SignRequest['status']) => requests.filter((request) => request.status === status).length
  const request = requests.find(({ id }) => id === selected)
  return (
    <div className={styles.page} data-testid="sign-screen">
      <PageHeader
        title="OmbrixSign"
        subtitle="Send a document for signature, collect approvals in order, keep a tamper-evident trail."
        actions={
          <Button tone={requests.length || isComposing ? 'normal' : 'primary'} icon="add" onClick={compose}>
            New agreement
          </Button>
        }
      />
      {requests.length > 0 && (
        <div className={styles.tiles}>
          <MetricTile small icon="description" label="Agreements" value={requests.length} />
          <MetricTile small icon="ombrix:sign" label="Out for signature" tone="sky" value={count('out_for_signature')} />
          <MetricTile small icon="check_circle" label="Completed" tone="emerald" value={count('completed')} />
          <MetricTile small icon="edit" label="Drafts" tone="stone" value={count('draft')} />
        </div>
      )}
      {!request && <Trouble>{error}</Trouble>}
      {loaded && !requests.length && !isComposing && (
        <EmptyState icon="ombrix:sign" title="No agreements yet" className={styles.empty}>
          Create one, add signers, and send it for signature.
        </EmptyState>
      )}
      {!loaded && !error && <Skeleton lines={3} />}
      {/* Not before the figures above it. */}
      {(loaded || error || isComposing) && (
        <div className={join(styles.columns, isComposing && !request && styles.writing)}>
          <div className={styles.list}>
            {isComposing && (
              <Composer
                key={words}
                keptAs={words}
                onDone={(id) => {
                  setIsComposing(false)
                  if (id) setSelected(id)
                }}
              />
            )}
            <ul>
              {requests.map((one) => (
                <li key={one.id} className={join(styles.entry, one.id === selected && styles.on)}>
                  <button
                    type="button"
                    className={styles.open}
                    aria-current={one.id === selected || undefined}
                    onClick={() => setSelected(one.id)}
                  >
                    <b>{one.title}</b>
                    <StatusChip status={one.status} />
                    <small>
                      {signedCount(one)} · {formatMoment(one.updatedAt)}
                    </small>
                  </button>
                  <IconButton
                    small
                    className={styles.delete}
                    icon="delete"
                    label="Delete agreement"
                    onClick={() => void askToDelete(one).then((isGone) => isGone && one.id === selected && setSelected(null))}
                  />
                </li>
              ))}
            </ul>
          </div>
          {request && <Agreement key={request.id} request={request} />}
          {!request && !isComposing && requests.length > 0 && (
            <EmptyState icon="ombrix:sign" title="No agreement open" className={styles.choose}>
              Select an agreement, or create a new one to get started.
            </EmptyState>
          )}
        </div>
      )}
    </div>
  )
}
