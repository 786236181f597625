// "Where should it go?", for what needs a desk while none is open.
import { useEffect, useRef, useState } from 'react'
import { mayGoToFiles, needsDesk } from '../../../../shared/assistant/kinds.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { FindField, findNamed } from '../../lib/page/FindField.tsx'
import { listOpenDesks } from '../../lib/services/deskNodes.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import styles from './cards.module.css'
import { describeProposal } from './describe.ts'
import type { ProposalList } from './useProposalList.ts'

const MOST = 8

export function PlacementOffer({ list, activeTaskId }: { list: ProposalList; activeTaskId: string | null }) {
  const [name, setName] = useState('')
  const [words, setWords] = useState('')
  const place = useRef<HTMLElement>(null)
  useEffect(() => {
    // A conversation that follows its end has moved by then.
    const timer = setTimeout(() => place.current?.scrollIntoView({ block: 'nearest' }), 60)
    return () => clearTimeout(timer)
  }, [])
  const nodes = useNodeStore((state) => state.nodes)
  const offer = list.offer ?? []
  const [first] = offer
  if (!first) return null
  const wantsDesk = offer.some(needsDesk)
  const desks = listOpenDesks(nodes)
  const found = findNamed(desks, words, ({ title }) => title).slice(0, MOST)
  const subject = offer.length === 1 ? describeProposal(first).subject.split(' · ')[0] || 'this' : `these ${offer.length}`
  return (
    <section ref={place} className={styles.offer} aria-label="Choose a place">
      <strong>Where should {subject} go?</strong>
      <div className={styles.row}>
        {wantsDesk && activeTaskId && (
          <Button small tone="soft" icon="desk" onClick={() => list.place(activeTaskId)}>
            This desk
          </Button>
        )}
        {offer.every(mayGoToFiles) && (
          <Button small icon="folder" onClick={() => list.place(null)}>
            Add to Files
          </Button>
        )}
      </div>
      {wantsDesk && (
        <form
          className={styles.row}
          onSubmit={(event) => {
            event.preventDefault()
            void list.placeOnNewDesk(name)
          }}
        >
          <input
            type="text"
            className="zv-field"
            value={name}
            placeholder="New desk name"
            aria-label="New desk name"
            onChange={(event) => setName(event.target.value)}
          />
          <Button small type="submit">
            New desk
          </Button>
        </form>
      )}
      {wantsDesk && desks.length > 0 && (
        <>
          <small>Or another desk</small>
          <FindField among={desks.length} label="Search desks" value={words} onChange={setWords} />
          <div className={styles.desks}>
            {found.map(({ id, title }) => (
              <Button key={id} small tone="plain" icon="desk" onClick={() => list.place(id)}>
                <span>{title || 'Untitled desk'}</span>
              </Button>
            ))}
          </div>
        </>
      )}
      <div className={styles.row}>
        <Button small tone="plain" onClick={() => list.setOffer(null)}>
          Cancel
        </Button>
      </div>
    </section>
  )
}
