// A button or folder that the assistant proposes, with what it does and what it would collide with.
import { useState } from 'react'
import { shortSummary, summary } from '../../../../shared/tapBoard/actions.ts'
import type { TapBoardButton, TapBoardConfig } from '../../../../shared/tapBoard/deck.ts'
import type { MacroProposal } from '../../../../shared/tapBoard/proposals.ts'
import { shortcutConflicts } from '../../../../shared/tapBoard/shortcuts.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Button } from '../../lib/kit/Button.tsx'
import { Chip } from '../../lib/kit/Chip.tsx'
import { SlotTile } from './SlotTile.tsx'
import styles from './tapBoard.module.css'

const SHOWN = 8

export function ProposalCard({ proposal, deck, onApply }: { proposal: MacroProposal; deck: TapBoardConfig; onApply: () => void }) {
  const [isOpen, setOpen] = useState(false)
  const { kind, label, icon, color, reason, howItWorks } = proposal
  const children = kind === 'folder' ? proposal.children : []
  const found = (kind === 'folder' ? children.map(({ action }) => action) : [proposal.action]).map((action) =>
    shortcutConflicts(action, deck),
  )
  const reserved = found.filter((one) => one.reserved?.tier === 'reserved').length
  const standard = found.filter((one) => one.reserved?.tier === 'standard').length
  const doubled = found.filter((one) => one.duplicate).length
  const look = { id: '', label, style: { icon, color } }
  const button: TapBoardButton = kind === 'folder' ? { ...look, kind, pageId: '' } : { ...look, kind: 'action', action: proposal.action }
  return (
    <article className={styles.proposal}>
      <div className={styles.smallTile}>
        <SlotTile isStill slot={0} button={button} />
      </div>
      <div className={styles.words}>
        <p className={styles.chips}>
          <strong>{label || '(unnamed)'}</strong>
          <Chip>{kind === 'folder' ? `Folder · ${children.length} buttons` : 'Single button'}</Chip>
          {reserved > 0 && (
            <span title="At least one keystroke in this proposal overlaps a reserved macOS shortcut">
              <Chip tone="warn">⚠ {reserved} reserved</Chip>
            </span>
          )}
          {doubled > 0 && (
            <span title="Already used by another button on this deck">
              <Chip>· {doubled} dupe</Chip>
            </span>
          )}
          {standard > 0 && (
            <span title="Recognised standard shortcut — common, OK to put on the deck">
              <Chip tone="good">✓ {standard} std</Chip>
            </span>
          )}
        </p>
        {reason && <p>{reason}</p>}
        {kind === 'button' ? (
          <code>{summary(proposal.action)}</code>
        ) : (
          <p className={styles.chips}>
            {children.slice(0, SHOWN).map((child, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: proposals have no ids
              <Chip key={index} icon={child.icon}>
                {child.label}
              </Chip>
            ))}
            {children.length > SHOWN && <small>+ {children.length - SHOWN} more</small>}
          </p>
        )}
        {howItWorks && isOpen && (
          <div className={styles.details}>
            <p>{howItWorks}</p>
            {kind === 'folder' && (
              <>
                <small>All {children.length} buttons in this folder</small>
                <ul>
                  {children.map((child, index) => (
                    // biome-ignore lint/suspicious/noArrayIndexKey: proposals have no ids
                    <li key={index}>
                      <SymbolIcon name={child.icon} size={14} /> {child.label} <small>{shortSummary(child.action)}</small>
                    </li>
                  ))}
                </ul>
              </>
            )}
          </div>
        )}
        <div className={styles.choices}>
          <Button small tone="soft" icon="add" onClick={onApply}>
            Add
          </Button>
          {howItWorks && (
            <Button small tone="plain" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
              {isOpen ? 'Hide details' : 'How it works'}
            </Button>
          )}
        </div>
      </div>
    </article>
  )
}
