// How much of the workspace the knowledge on this device can see.
import { useCallback, useEffect, useRef, useState } from 'react'
import { counted } from '../../../../shared/counted.ts'
import { isObject } from '../../../../shared/records/common.ts'
import { useLocalAiStatusStore } from '../../aiRuntime/index.ts'
import { api } from '../../lib/api/index.ts'
import { Button } from '../../lib/kit/Button.tsx'
import { Buttons, Note } from '../panel/pieces.tsx'
import styles from './Ai.module.css'
import { errorText } from './words.ts'

/** Counting is slow and changes come in bursts. */
const PAUSE = 2000
const count = (part: unknown, name: string) => (isObject(part) && typeof part[name] === 'number' ? part[name] : 0)

const Of = ({ n, m }: { n: number; m: number }) => (
  <span className={m !== 0 && n < m ? styles.incomplete : undefined}>
    {n} of {m}
  </span>
)

function useCoverage() {
  const [coverage, setCoverage] = useState<Record<string, unknown> | null>(null)
  const read = useCallback(() => {
    api.localAi.coverage().then(
      (found) => setCoverage(isObject(found) ? found : null),
      () => setCoverage(null),
    )
  }, [])
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => {
    read()
    const end = api.localAi.onCoverageChanged(() => {
      timer.current ??= setTimeout(() => {
        timer.current = undefined
        read()
      }, PAUSE)
    })
    return () => {
      end()
      clearTimeout(timer.current)
      timer.current = undefined
    }
  }, [read])
  return [coverage, read] as const
}

export function describedText(answer: unknown): string {
  if (isObject(answer) && answer.reason === 'no_local_model') return 'No on-device model is installed, so nothing was described.'
  const [described, skipped, failed] = ['enriched', 'skipped', 'failed'].map((name) => count(answer, name)) as [number, number, number]
  const parts = [
    `Described ${counted(described, 'document')}`,
    skipped ? `, ${skipped} already done` : '',
    failed ? `, ${failed} skipped` : '',
  ]
  return `${parts.join('')}. OmbrixAssist now has richer context to answer from.`
}

/** A model server on this computer describes documents as well. */
function useDescriber(): [boolean, () => void] {
  const [isThere, setThere] = useState(false)
  const read = useCallback(() => {
    api.localAi.status().then(
      (found) => setThere(isObject(found) && found.available === true),
      () => setThere(false),
    )
  }, [])
  useEffect(() => {
    read()
    return api.localAi.onChanged(read)
  }, [read])
  return [isThere, read]
}

export function Coverage({ embeddings }: { embeddings: { installed: boolean; name: string } }) {
  const [canDescribe, lookAgain] = useDescriber()
  const [coverage, read] = useCoverage()
  const [busy, setBusy] = useState(false)
  const [note, setNote] = useState('')
  const refresh = () => {
    read()
    lookAgain()
    void useLocalAiStatusStore.getState().sync()
  }
  async function describe() {
    setBusy(true)
    setNote('')
    try {
      setNote(describedText(await api.documents.enrichAll()))
    } catch (error) {
      setNote(`Describing documents failed: ${errorText(error, 'unknown error')}`)
    } finally {
      setBusy(false)
      refresh()
    }
  }
  const { documents, files, conversations, passages } = coverage ?? {}
  const [total, withText, stale] = [count(documents, 'total'), count(documents, 'withText'), count(documents, 'meaningStale')]
  const byMeaning =
    isObject(documents) && typeof documents.meaningUsable === 'number' ? documents.meaningUsable : count(documents, 'embedded')
  return (
    <div className={styles.folded}>
      <h4>OmbrixBrain on this device</h4>
      <Note>
        {embeddings.installed
          ? `Search by meaning uses ${embeddings.name}, which runs on this computer. Document descriptions are written by the on-device model.`
          : 'Search by meaning needs the small search model that downloads with the on-device model. Until then, OmbrixBrain searches by keyword.'}
      </Note>
      {coverage && (
        <div className={styles.small}>
          <p>
            Searchable: <Of n={count(documents, 'indexed')} m={withText} /> documents{total > withText && ` (${total - withText} empty)`},{' '}
            <Of n={count(files, 'indexed')} m={count(files, 'total')} /> files, and{' '}
            <Of n={count(conversations, 'indexed')} m={count(conversations, 'total')} /> conversations.
          </p>
          <p>
            Described: <Of n={count(documents, 'enriched')} m={withText} /> · Ranked by meaning: <Of n={byMeaning} m={withText} />
            {coverage.meaningModel && stale > 0 ? ` (${stale} from an earlier search model, re-indexing)` : ''} · Read for memory:{' '}
            <Of n={count(documents, 'memoryScanned')} m={withText} />
          </p>
          {isObject(passages) && (
            <p>
              Passages ranked by meaning: <Of n={count(passages, 'usable')} m={count(passages, 'total')} />
            </p>
          )}
        </div>
      )}
      <Buttons>
        <Button disabled={busy || !canDescribe} onClick={() => void describe()}>
          {busy ? 'Working…' : 'Describe my documents'}
        </Button>
        <Button tone="plain" disabled={busy} onClick={refresh}>
          Refresh status
        </Button>
      </Buttons>
      {note && <Note>{note}</Note>}
    </div>
  )
}
