// Which other desks the assistant reads when it answers about one desk.
import { useEffect, useMemo, useState } from 'react'
import { api } from '../../lib/api/index.ts'
import { SymbolIcon } from '../../lib/icons/SymbolIcon.tsx'
import { Check } from '../../lib/kit/Check.tsx'
import { DialogSurface } from '../../lib/kit/Dialog.tsx'
import { TextField } from '../../lib/kit/Field.tsx'
import { IconButton } from '../../lib/kit/IconButton.tsx'
import { ModalDialog } from '../../lib/kit/ModalDialog.tsx'
import { findWords } from '../../lib/page/FindField.tsx'
import { listDesks } from '../../lib/services/deskNodes.ts'
import { useNodeStore } from '../../lib/stores/nodes.ts'
import { useRelatedDesksStore } from '../../lib/stores/relatedDesks.ts'
import styles from './RelatedDesksDialog.module.css'

export default function RelatedDesksDialog() {
  const { taskId, hide } = useRelatedDesksStore()
  return taskId && <RelatedDesks key={taskId} deskId={taskId} onClose={hide} />
}

const idsOf = (value: unknown) => (Array.isArray(value) ? value.filter((id): id is string => typeof id === 'string') : [])

function RelatedDesks({ deskId, onClose }: { deskId: string; onClose: () => void }) {
  const nodes = useNodeStore((state) => state.nodes)
  const [related, setRelated] = useState<string[]>([])
  const [filter, setFilter] = useState('')
  const [busy, setBusy] = useState(false)
  const [fault, setFault] = useState('')
  const desk = nodes.find((node) => node.id === deskId)

  useEffect(() => {
    let wanted = true
    api.nodes.listRelated(deskId).then(
      (ids) => wanted && setRelated(idsOf(ids)),
      (error) => {
        console.warn('[related desks] could not be read', error)
        if (wanted) setFault('Which desks are related could not be read. Please open this again.')
      },
    )
    return () => {
      wanted = false
    }
  }, [deskId])

  const desks = useMemo(() => {
    const isSought = findWords(filter)
    return listDesks(nodes)
      .filter(({ id, title }) => id !== deskId && isSought(title))
      .sort((a, b) => a.title.localeCompare(b.title))
  }, [nodes, filter, deskId])

  // One call at a time: two answers that cross would show a state that never was.
  const toggle = async (id: string) => {
    if (busy) return
    setBusy(true)
    setFault('')
    try {
      setRelated(idsOf(await (related.includes(id) ? api.nodes.unrelate(deskId, id) : api.nodes.relate(deskId, id))))
    } catch (error) {
      console.error('[related desks] could not be changed', error)
      setFault('That could not be saved. Please try again.')
    }
    setBusy(false)
  }
  return (
    <ModalDialog onClose={onClose} label="Related desks" testId="related-desks-modal">
      <DialogSurface
        width={440}
        title={
          <span className={styles.title}>
            <SymbolIcon name="hub" size={18} />
            Related desks
          </span>
        }
        corner={<IconButton icon="close" label="Close" onClick={onClose} />}
      >
        <p className={styles.about}>What the brain reads alongside {desk?.title || 'this desk'}</p>
        <p>
          The brain answers about this desk using this desk plus the desks you tick here. Desks are not related just because they share your
          account, only because you say they are.
        </p>
        <TextField
          className={styles.filter}
          autoFocus
          value={filter}
          onChange={setFilter}
          placeholder="Filter desks"
          aria-label="Filter desks"
          data-testid="related-desks-filter"
        />
        {fault && (
          <p role="alert" className={styles.fault}>
            {fault}
          </p>
        )}
        {desks.length === 0 && <p className={styles.about}>No other desks yet.</p>}
        <ul className={styles.desks}>
          {desks.map((node) => (
            <li key={node.id} data-testid={`related-desk-${node.id}`}>
              <Check
                className={styles.desk}
                checked={related.includes(node.id)}
                disabled={busy}
                onChange={() => void toggle(node.id)}
                label={node.title || 'Untitled desk'}
              />
            </li>
          ))}
        </ul>
      </DialogSurface>
    </ModalDialog>
  )
}
