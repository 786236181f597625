// One link that opens the whole desk in a browser: how long it works, who came, and the desk as it is now put behind it.
import { useState } from 'react'
import { formatTimeAgo } from '../../../../shared/timeAgo.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { remainingTime } from '../links/expiry.ts'
import { describeLeftOut } from '../links/notes.ts'
import { publicAddress } from '../links/shareServiceClient.ts'
import { type EphemeralShare, stopDeskLinkShare, updateDeskLinkShare } from '../links/usableDesks.ts'
import type { SharePresentationState } from '../presentation/useSharePresentation.ts'
import styles from './ShareDialog.module.css'

interface Props {
  share: EphemeralShare
  noun: string
  summary: string
  presentation: SharePresentationState
  /** Another row is at work. */
  isHeld: boolean
  setHeld: (held: boolean) => void
  copied: string | null
  copy: (id: string, text: string) => Promise<void>
  reload: () => Promise<void>
}

export function UsableDeskRow({ share, noun, summary, presentation, isHeld, setHeld, copied, copy, reload }: Props) {
  const { token, rootId, expiresAt, opens, createdAt, updatedAt } = share
  const [phase, setPhase] = useState<'asking' | 'updating' | null>(null)
  const [result, setResult] = useState<{ text: string; isBad?: true } | null>(null)
  const update = async () => {
    setPhase('updating')
    setHeld(true)
    setResult(null)
    const sent = await updateDeskLinkShare(token, rootId, presentation.request())
    if (sent.ok) {
      const text = `Updated ${formatTimeAgo(sent.share.updatedAt)}. Everyone with this link now gets this version. ${describeLeftOut(sent)}`
      setResult({ text: text.trim() })
      await reload()
    } else setResult({ text: sent.error || 'Could not update the link.', isBad: true })
    setPhase(null)
    setHeld(false)
  }
  const stop = async () => {
    setHeld(true)
    setResult(null)
    try {
      await stopDeskLinkShare(token)
      await reload()
    } catch (error) {
      setResult({ text: error instanceof Error ? error.message : String(error), isBad: true })
    }
    setHeld(false)
  }
  const updated = updatedAt > createdAt ? ` · updated ${formatTimeAgo(updatedAt)}` : ''
  return (
    <li className={styles.usable}>
      <div className={styles.usableLine}>
        <SymbolIcon name="desk" size={16} />
        <span className={styles.address}>
          Usable desk · {remainingTime(expiresAt)} · {opens} {opens === 1 ? 'open' : 'opens'}
          {updated}
        </span>
        <Button
          small
          tone="plain"
          disabled={phase !== null || isHeld}
          data-tip={`Show the ${noun} as it is now behind this same link`}
          onClick={() => setPhase('asking')}
        >
          {phase === 'updating' && <SymbolIcon name="progress_activity" size={16} className={styles.turning} />}
          {phase === 'updating' ? 'Updating…' : 'Update link'}
        </Button>
        <IconButton
          small
          icon={copied === token ? 'check' : 'content_copy'}
          label="Copy this link"
          onClick={() => copy(token, publicAddress('use', token))}
        />
        <IconButton small icon="link_off" label="Stop this link working" disabled={phase !== null || isHeld} onClick={stop} />
      </div>
      {phase === 'asking' && (
        // biome-ignore lint/a11y/useSemanticElements: a fieldset would frame a question
        <div role="group" aria-label="Update this link" className={styles.question}>
          <p>
            Everyone with this link will see the {noun} as it is now. The link stays the same. Anyone who changed their own copy is asked
            before it is replaced.
          </p>
          {summary && <p>{summary}</p>}
          <div>
            <Button small onClick={() => setPhase(null)}>
              Cancel
            </Button>
            <Button small tone="soft" autoFocus onClick={update}>
              Update link
            </Button>
          </div>
        </div>
      )}
      {result && (
        <p role={result.isBad ? 'alert' : 'status'} className={result.isBad ? styles.bad : styles.note}>
          {result.text}
        </p>
      )}
    </li>
  )
}
