// Proposes which widgets of the desk belong together. Each proposal becomes a section only when the user says so.
import { useEffect, useRef, useState } from 'react'
import type { AppliedProposal, ProposalOf } from '../../../../shared/assistant/types.ts'
import type { SmartStackGroup } from '../../../../shared/records/smartStack.ts'
import { ProposalCardList } from '../../assistant/index.ts'
import { api } from '../../lib/api/index.ts'
import { openSettings } from '../../lib/catalogue/settingsSections.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useWidgetStore } from '../../lib/stores/widgets.ts'
import { layers } from '../../lib/view/overlay.ts'
import styles from './SmartStackDialog.module.css'
import { closeSmartStack, fingerprintOf, proposedFor, useSmartStackStore } from './smartStackStore.ts'

type Stage =
  | { state: 'loading' }
  | { state: 'error'; message: string; needsApiKey: boolean }
  | { state: 'ready'; groups: readonly SmartStackGroup[]; isCached: boolean }

export default function OpenSmartStack() {
  const open = useSmartStackStore((state) => state.open)
  return open && <SmartStackDialog onClose={closeSmartStack} />
}

/**
 * What is shown stays while the dialog is open: applying a group changes the widgets, and a new question to the model after each press
 * would take the other groups away.
 */
function useProposal(deskId: string | null) {
  const [stage, setStage] = useState<Stage>({ state: 'loading' })
  const latest = useRef(0)
  const load = async (isFresh: boolean) => {
    const own = ++latest.current
    if (!deskId) return setStage({ state: 'error', message: 'Pick a task first.', needsApiKey: false })
    const fingerprint = fingerprintOf(useWidgetStore.getState().widgets)
    if (isFresh) proposedFor.delete(deskId)
    const known = proposedFor.get(deskId)
    if (known?.fingerprint === fingerprint) return setStage({ state: 'ready', groups: known.groups, isCached: true })
    setStage({ state: 'loading' })
    const answer = await api.smartStack.propose(deskId).catch((fault: unknown) => ({ ok: false as const, error: String(fault) }))
    const groups = answer.ok ? answer.groups : []
    if (groups.length) proposedFor.set(deskId, { fingerprint, groups })
    if (own !== latest.current) return
    if (groups.length) return setStage({ state: 'ready', groups, isCached: false })
    const message = (!answer.ok && answer.error) || 'No groups found.'
    setStage({ state: 'error', message, needsApiKey: !isFresh && 'needsApiKey' in answer && answer.needsApiKey === true })
  }
  // biome-ignore lint/correctness/useExhaustiveDependencies: another desk has other groups
  useEffect(() => {
    void load(false)
    return () => {
      latest.current++
    }
  }, [deskId])
  return { stage, refresh: () => load(true) }
}

function openAiKeys(close: () => void) {
  close()
  openSettings('ai')
}

function SmartStackDialog({ onClose }: { onClose: () => void }) {
  const deskId = useNodeStore((state) => state.activeTaskId)
  const { stage, refresh } = useProposal(deskId)
  const [applied, setApplied] = useState<Record<string, AppliedProposal>>({})
  const [dismissed, setDismissed] = useState<ReadonlySet<string>>(new Set())
  const proposals =
    stage.state === 'ready'
      ? stage.groups
          .map((group, at): ProposalOf<'create-section'> => ({ id: `smartstack-${at}`, kind: 'create-section', ...group }))
          .filter(({ id }) => !dismissed.has(id))
      : []
  const again = () => {
    setApplied({})
    setDismissed(new Set())
    void refresh()
  }
  return (
    <ModalDialog onClose={onClose} label="Smart Stack" z={layers['smart-stack']} className={styles.card} testId="smart-stack">
      <header>
        <SymbolIcon name="hub" size={18} />
        <h2>Smart Stack</h2>
        {stage.state === 'ready' && stage.isCached && <Chip>cached</Chip>}
        <span className={styles.grow} />
        {stage.state === 'ready' && <IconButton icon="refresh" label="Generate a fresh proposal" onClick={again} />}
        <IconButton icon="close" label="Close" onClick={onClose} />
      </header>
      <div className={styles.body}>
        {stage.state === 'loading' && (
          <p className={styles.loading} role="status">
            <SymbolIcon name="hub" size={28} />
            Finding groups in your work widgets…
          </p>
        )}
        {stage.state === 'error' && (
          <div className={styles.fault} role="alert">
            <SymbolIcon name="warning" size={20} />
            <p>
              {stage.needsApiKey ? 'No Anthropic API key set. ' : stage.message}
              {stage.needsApiKey && (
                <span>
                  Open{' '}
                  <button type="button" onClick={() => openAiKeys(onClose)}>
                    Settings → AI · API keys
                  </button>{' '}
                  to paste your Anthropic key.
                </span>
              )}
            </p>
          </div>
        )}
        {stage.state === 'ready' && (
          <>
            <p>Here's what I'd group together. Create the ones you want, or dismiss the rest.</p>
            {proposals.length > 0 ? (
              <ProposalCardList
                proposals={proposals}
                activeTaskId={deskId}
                appliedProposals={applied}
                onApplied={(id, report) => setApplied((before) => ({ ...before, [id]: report }))}
                onConsume={(id) => setDismissed((before) => new Set([...before, id]))}
              />
            ) : (
              <p>No groups left.</p>
            )}
          </>
        )}
      </div>
      <footer>
        <Button onClick={onClose}>Done</Button>
      </footer>
    </ModalDialog>
  )
}
